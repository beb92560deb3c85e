#pragma once

#include <cstdint>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The keys and values of a message. A number can be read as any type that can represent it. Reading
// a key that is missing, null or of another type throws an exception. Copies are cheap, because
// they share their data until one of them is changed.
class ServerObject {
 public:
  using Bytes = std::vector<std::uint8_t>;

  ServerObject() = default;
  explicit ServerObject(nlohmann::json values);  // null creates an empty object

  bool has(std::string_view key) const { return find(key); }
  bool isString(std::string_view key) const;  // for the few keys that can be text or a number
  bool empty() const;
  void remove(std::string_view key);

  int getInteger(std::string_view key) const;
  std::int64_t getLong(std::string_view key) const;
  double getNumber(std::string_view key) const;
  bool getBoolean(std::string_view key) const;
  const std::string& getString(std::string_view key) const;
  const Bytes& getBytes(std::string_view key) const;
  ServerObject getObject(std::string_view key) const;
  std::vector<int> getIntegers(std::string_view key) const;
  std::vector<bool> getBooleans(std::string_view key) const;
  std::vector<std::string> getStrings(std::string_view key) const;
  std::vector<ServerObject> getObjects(std::string_view key) const;

  // Return the fallback if the key is missing.
  int getInteger(std::string_view key, int fallback) const;
  double getNumber(std::string_view key, double fallback) const;
  bool getBoolean(std::string_view key, bool fallback) const;
  std::string getString(std::string_view key, std::string_view fallback) const;

  // The setters return the object itself, so that calls can be chained.
  ServerObject& setInteger(std::string_view key, std::int32_t value) { return setLong(key, value); }
  ServerObject& setLong(std::string_view key, std::int64_t value);
  ServerObject& setNumber(std::string_view key, double value);
  ServerObject& setBoolean(std::string_view key, bool value);
  ServerObject& setString(std::string_view key, std::string_view value);
  ServerObject& setBytes(std::string_view key, Bytes value);
  ServerObject& setObject(std::string_view key, ServerObject value);
  ServerObject& setIntegers(std::string_view key, const std::vector<std::int32_t>& value);
  ServerObject& setBooleans(std::string_view key, const std::vector<bool>& value);
  ServerObject& setStrings(std::string_view key, const std::vector<std::string>& value);
  ServerObject& setObjects(std::string_view key, std::vector<ServerObject> value);

  // Appends the object to the bytes, in the MessagePack format.
  void write(Bytes& to) const;
  // Throws std::runtime_error if the bytes aren't a valid object.
  static ServerObject read(std::span<const std::uint8_t> bytes);

  // Returns all data, including secrets. Use this for comparisons, never for a log.
  const nlohmann::json& json() const;
  // Returns the data as readable text, without passwords and tokens.
  std::string dump() const;

 private:
  const nlohmann::json* find(std::string_view key) const;
  const nlohmann::json& need(std::string_view key) const;
  ServerObject part(std::string_view key, const nlohmann::json& value) const;
  nlohmann::json& own();
  ServerObject& set(std::string_view key, nlohmann::json value);

  std::shared_ptr<nlohmann::json> json_;  // null if the object is empty
};
