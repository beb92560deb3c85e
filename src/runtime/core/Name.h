#pragma once

#include <cstdint>
#include <string_view>

// The type of an event. It is written as text but compares as fast as a number.
class Name {
 public:
  template <std::size_t N>
  consteval Name(const char (&text)[N]) : text_(text), hash_(hash({text, N - 1})) {}

  // Creates a numbered variant of a name.
  constexpr Name(Name series, int number)
      : text_(series.text_), hash_(series.hash_ + static_cast<std::uint64_t>(number)) {}

  constexpr bool operator==(const Name& other) const { return hash_ == other.hash_; }
  constexpr std::uint64_t value() const { return hash_; }
  const char* text() const { return text_; }

 private:
  // FNV-1a
  static constexpr std::uint64_t hash(std::string_view text) {
    constexpr std::uint64_t start = 14695981039346656037ull, prime = 1099511628211ull;
    std::uint64_t value = start;
    for (char c : text) {
      value ^= static_cast<unsigned char>(c);
      value *= prime;
    }
    return value;
  }

  const char* text_;
  std::uint64_t hash_;
};
