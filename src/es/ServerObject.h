#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// The typed keys and values of one message. Numbers read as any kind of number that holds them
// exactly enough; reading a key that is not there, or that holds something else, throws.
class ServerObject {
 public:
  using Bytes = std::vector<std::uint8_t>;

  bool has(std::string_view key) const;
  bool isString(std::string_view key) const;  // for the few keys that may be text or number
  bool empty() const;
  void remove(std::string_view key);

  int getInteger(std::string_view key) const;
  std::int64_t getLong(std::string_view key) const;
  double getNumber(std::string_view key) const;
  bool getBoolean(std::string_view key) const;
  const std::string& getString(std::string_view key) const;
  const Bytes& getBytes(std::string_view key) const;
  const ServerObject& getObject(std::string_view key) const;
  std::vector<int> getIntegers(std::string_view key) const;
  std::vector<double> getNumbers(std::string_view key) const;
  std::vector<bool> getBooleans(std::string_view key) const;
  const std::vector<std::string>& getStrings(std::string_view key) const;
  const std::vector<ServerObject>& getObjects(std::string_view key) const;

  // For optional keys: the fallback stands for an absent one.
  int getInteger(std::string_view key, int fallback) const;
  double getNumber(std::string_view key, double fallback) const;
  bool getBoolean(std::string_view key, bool fallback) const;
  std::string getString(std::string_view key, std::string_view fallback) const;

  // Each gives the object itself, so that calls can be chained.
  ServerObject& setInteger(std::string_view key, std::int32_t value);
  ServerObject& setShort(std::string_view key, std::int16_t value);
  ServerObject& setLong(std::string_view key, std::int64_t value);
  ServerObject& setNumber(std::string_view key, double value);
  ServerObject& setFloat(std::string_view key, float value);
  ServerObject& setBoolean(std::string_view key, bool value);
  ServerObject& setString(std::string_view key, std::string_view value);
  ServerObject& setBytes(std::string_view key, Bytes value);
  ServerObject& setObject(std::string_view key, ServerObject value);
  ServerObject& setIntegers(std::string_view key, std::vector<std::int32_t> value);
  ServerObject& setNumbers(std::string_view key, std::vector<double> value);
  ServerObject& setBooleans(std::string_view key, std::vector<bool> value);
  ServerObject& setStrings(std::string_view key, std::vector<std::string> value);
  ServerObject& setObjects(std::string_view key, std::vector<ServerObject> value);

  // The compact binary form.
  void write(Bytes& to) const;
  // Throws std::runtime_error for bytes that are no object.
  static ServerObject read(std::span<const std::uint8_t> bytes);

  // Readable, with passwords and tokens left out.
  std::string dump() const;

 private:
  struct Entry;
  std::vector<Entry> entries_;
};
