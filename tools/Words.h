/*
 * Splits a command line from left to right over one shared stream, so each read starts where the
 * previous one stopped and the order of calls matters.
 */
#pragma once

#include <cctype>
#include <charconv>
#include <sstream>

#include "tools/Driver.h"

// Reads the rest of a command line word by word.
class Words {
 public:
  explicit Words(const std::string& line) : line_(line) {}

  // Also skips spaces, so that peek() in atNumber() and get() in word() start at the next word.
  bool ended() { return (line_ >> std::ws).eof(); }
  bool atNumber() { return !ended() && (std::isdigit(line_.peek()) || line_.peek() == '-'); }

  // Reads a word. Spaces within quotes belong to it.
  std::string word() {
    if (ended()) throw std::runtime_error("something is missing in this line");
    std::string word;
    bool quoted = false;
    for (char c; line_.get(c);) {
      // The quotes stay in the word: `"Sell now"#2` comes back unchanged.
      if (c == '"') quoted = !quoted;
      if (c == ' ' && !quoted) break;
      word += c;
    }
    return word;
  }
  template <class T = double>
  T number() {
    const std::string text = word();
    const char* const end = text.data() + text.size();
    T number{};
    const auto [rest, error] = std::from_chars(text.data(), end, number);
    // `12x` leaves `x` unread, and `1.5` read as an int leaves `.5`, so both throw.
    if (error != std::errc() || rest != end) throw std::runtime_error(text + " is not a number");
    return number;
  }
  int integer() { return number<int>(); }
  // Braces evaluate from left to right, so x is read before y.
  Point point() { return {number(), number()}; }
  std::string rest() {
    std::string text;
    std::getline(line_ >> std::ws, text);
    return text;
  }
  // Reads the rest of the line, without the quotes that may surround it.
  std::string text() {
    const std::string text = rest();
    const bool quoted = text.size() > 1 && text.front() == '"' && text.back() == '"';
    return quoted ? text.substr(1, text.size() - 2) : text;
  }
  Driver::Parameters parameters() {
    Driver::Parameters all;
    while (!ended()) {
      const std::string pair = word();
      // Without a `=`, find() returns npos and npos + 1 wraps to 0, so `a` becomes both key and
      // value.
      all[pair.substr(0, pair.find('='))] = pair.substr(pair.find('=') + 1);
    }
    return all;
  }

 private:
  std::istringstream line_;
};
