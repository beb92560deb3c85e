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
  static constexpr std::uint64_t hash(std::string_view text) {
    std::uint64_t value = 14695981039346656037ull;
    for (char c : text) value = (value ^ static_cast<unsigned char>(c)) * 1099511628211ull;
    return value;
  }

  const char* text_;
  std::uint64_t hash_;
};
