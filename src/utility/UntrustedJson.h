#pragma once

#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>
#include <vector>

// JSON received from devices, web pages and web services. Reading it never fails. Missing or
// malformed values, and those of another type, are read as empty, 0 or false.
class UntrustedJson {
 public:
  explicit UntrustedJson(const nlohmann::json& value);
  static UntrustedJson parse(std::string_view text);

  UntrustedJson operator[](std::string_view key) const;
  bool exists() const;
  bool isList() const;

  std::string text() const;  // also converts numbers and booleans
  double number() const;     // also converts strings
  int integer() const;
  bool boolean() const;  // true only for the JSON value true
  std::vector<UntrustedJson> list() const;

 private:
  using Value = std::shared_ptr<const nlohmann::json>;
  explicit UntrustedJson(Value value) : value_(std::move(value)) {}
  UntrustedJson inner(const nlohmann::json& value) const;

  Value value_;
};
