#pragma once

#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>
#include <vector>

// JSON as devices, pages and web services send it. Reading never fails: what is absent, of another
// kind or no JSON at all reads as empty, 0 or false.
class UntrustedJson {
 public:
  explicit UntrustedJson(const nlohmann::json& value);
  static UntrustedJson parse(std::string_view text);

  UntrustedJson operator[](std::string_view key) const;
  bool exists() const;
  bool isList() const;

  std::string text() const;  // also that of a number or a boolean
  double number() const;     // also that of a text
  int integer() const;
  bool boolean() const;  // true for the boolean alone
  std::vector<UntrustedJson> list() const;

 private:
  using Value = std::shared_ptr<const nlohmann::json>;
  explicit UntrustedJson(Value value) : value_(std::move(value)) {}

  Value value_;
};
