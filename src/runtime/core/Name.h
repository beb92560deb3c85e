#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The type of an event: a text that compares as fast as a number.
class Name {
 public:
  template <std::size_t N>
  consteval Name(const char (&text)[N]) : text_(text), hash_(hash({text, N - 1})) {}

  // For texts made at run time; each different one is kept for the rest of the run.
  static Name of(std::string_view text);

  constexpr bool operator==(const Name& other) const { return hash_ == other.hash_; }
  constexpr std::uint64_t value() const { return hash_; }
  const char* text() const { return text_; }

 private:
  Name(const char* text, std::uint64_t hash) : text_(text), hash_(hash) {}

  static constexpr std::uint64_t hash(std::string_view text) {
    std::uint64_t value = 14695981039346656037ull;
    for (char c : text) value = (value ^ static_cast<unsigned char>(c)) * 1099511628211ull;
    return value;
  }

  const char* text_;
  std::uint64_t hash_;
};
