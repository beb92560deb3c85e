#include "runtime/net/ServerObject.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <stdexcept>

#include "runtime/core/Numbers.h"
#include "runtime/net/ObjectJson.h"

namespace {

// What a message from outside may hold at most.
constexpr int MAX_DEPTH = 16;
constexpr std::size_t MAX_KEYS = 1000;         // of one object
constexpr std::size_t MAX_VALUES = 1'000'000;  // of one message, everything nested included

// Passwords, platform tokens and purchase receipts.
constexpr std::string_view SECRET_KEYS[] = {"cha2", "adm0",  "use1", "use4",
                                            "lin3", "pur01", "pur02"};

[[noreturn]] void refuse(std::string_view key, const char* what) {
  throw std::runtime_error("key \"" + std::string(key) + "\" " + what);
}

}  // namespace

const ServerObject::Value* ServerObject::find(std::string_view key) const {
  for (const Entry& entry : entries_) {
    if (entry.key == key) return &entry.value;
  }
  return nullptr;
}

const ServerObject::Value& ServerObject::need(std::string_view key) const {
  const Value* value = find(key);
  if (!value) refuse(key, "is missing");
  return *value;
}

template <class T>
const T& ServerObject::get(std::string_view key) const {
  const T* value = std::get_if<T>(&need(key));
  if (!value) refuse(key, "holds something else");
  return *value;
}

// An empty list fits every kind of list.
template <class T>
const std::vector<T>& ServerObject::getList(std::string_view key) const {
  static const std::vector<T> none;
  const Value& value = need(key);
  if (auto* list = std::get_if<Shared<std::vector<T>>>(&value)) return **list;
  const bool emptyList = std::visit(
      [](const auto& content) {
        if constexpr (requires { content->size(); })
          return content->size() == 0;
        else
          return false;
      },
      value);
  if (!emptyList) refuse(key, "holds something else");
  return none;
}

template <class T>
ServerObject& ServerObject::set(std::string_view key, T value) {
  if (key.empty() || key.size() > 255) refuse(key, "is no usable key");
  const auto old = std::ranges::find(entries_, key, &Entry::key);
  if (old != entries_.end())
    old->value = std::move(value);
  else
    entries_.push_back({std::string(key), std::move(value)});
  return *this;
}

bool ServerObject::has(std::string_view key) const { return find(key); }

bool ServerObject::isString(std::string_view key) const {
  const Value* value = find(key);
  return value && std::holds_alternative<std::string>(*value);
}

void ServerObject::remove(std::string_view key) {
  std::erase_if(entries_, [&](const Entry& entry) { return entry.key == key; });
}

std::int64_t ServerObject::getLong(std::string_view key) const {
  const Value& value = need(key);
  if (auto* number = std::get_if<double>(&value)) {
    if (std::trunc(*number) != *number || std::abs(*number) >= 0x1p63)
      refuse(key, "holds no whole number");
    return static_cast<std::int64_t>(*number);
  }
  return get<std::int64_t>(key);
}

int ServerObject::getInteger(std::string_view key) const {
  const std::int64_t value = getLong(key);
  if (value != static_cast<std::int32_t>(value)) refuse(key, "holds too large a number");
  return static_cast<int>(value);
}

double ServerObject::getNumber(std::string_view key) const {
  const Value& value = need(key);
  if (auto* whole = std::get_if<std::int64_t>(&value)) return static_cast<double>(*whole);
  return get<double>(key);
}

bool ServerObject::getBoolean(std::string_view key) const { return get<bool>(key); }
const std::string& ServerObject::getString(std::string_view key) const {
  return get<std::string>(key);
}
const ServerObject::Bytes& ServerObject::getBytes(std::string_view key) const {
  return getList<std::uint8_t>(key);
}
const ServerObject& ServerObject::getObject(std::string_view key) const {
  return *get<Shared<ServerObject>>(key);
}
std::vector<int> ServerObject::getIntegers(std::string_view key) const {
  return getList<std::int32_t>(key);
}
std::vector<double> ServerObject::getNumbers(std::string_view key) const {
  if (auto* whole = std::get_if<Shared<std::vector<std::int32_t>>>(&need(key)))
    return {(*whole)->begin(), (*whole)->end()};
  return getList<double>(key);
}
std::vector<bool> ServerObject::getBooleans(std::string_view key) const {
  return getList<bool>(key);
}
const std::vector<std::string>& ServerObject::getStrings(std::string_view key) const {
  return getList<std::string>(key);
}
const std::vector<ServerObject>& ServerObject::getObjects(std::string_view key) const {
  return getList<ServerObject>(key);
}

int ServerObject::getInteger(std::string_view key, int fallback) const {
  return has(key) ? getInteger(key) : fallback;
}
double ServerObject::getNumber(std::string_view key, double fallback) const {
  return has(key) ? getNumber(key) : fallback;
}
bool ServerObject::getBoolean(std::string_view key, bool fallback) const {
  return has(key) ? getBoolean(key) : fallback;
}
std::string ServerObject::getString(std::string_view key, std::string_view fallback) const {
  return has(key) ? getString(key) : std::string(fallback);
}

ServerObject& ServerObject::setLong(std::string_view key, std::int64_t value) {
  return set(key, value);
}
ServerObject& ServerObject::setNumber(std::string_view key, double value) {
  return set(key, value);
}
ServerObject& ServerObject::setBoolean(std::string_view key, bool value) { return set(key, value); }
ServerObject& ServerObject::setString(std::string_view key, std::string_view value) {
  return set(key, std::string(value));
}
ServerObject& ServerObject::setBytes(std::string_view key, Bytes value) {
  return set(key, std::make_shared<const Bytes>(std::move(value)));
}
ServerObject& ServerObject::setObject(std::string_view key, ServerObject value) {
  return set(key, std::make_shared<const ServerObject>(std::move(value)));
}
ServerObject& ServerObject::setIntegers(std::string_view key, std::vector<std::int32_t> value) {
  return set(key, std::make_shared<const std::vector<std::int32_t>>(std::move(value)));
}
ServerObject& ServerObject::setNumbers(std::string_view key, std::vector<double> value) {
  return set(key, std::make_shared<const std::vector<double>>(std::move(value)));
}
ServerObject& ServerObject::setBooleans(std::string_view key, std::vector<bool> value) {
  return set(key, std::make_shared<const std::vector<bool>>(std::move(value)));
}
ServerObject& ServerObject::setStrings(std::string_view key, std::vector<std::string> value) {
  return set(key, std::make_shared<const std::vector<std::string>>(std::move(value)));
}
ServerObject& ServerObject::setObjects(std::string_view key, std::vector<ServerObject> value) {
  return set(key, std::make_shared<const std::vector<ServerObject>>(std::move(value)));
}

// An object is its number of keys, then each key with its length in a byte, a type code and the
// value. Counts and whole numbers take seven bits a byte, lowest first; whole numbers have their
// sign in the lowest bit.
class ObjectWriter {
 public:
  explicit ObjectWriter(ServerObject::Bytes& to) : to_(to) {}

  void put(const ServerObject& object) {
    count(object.entries_.size());
    for (const auto& [key, value] : object.entries_) {
      byte(key.size());
      raw(key.data(), key.size());
      byte(value.index());
      std::visit([this](const auto& content) { put(content); }, value);
    }
  }

 private:
  void byte(std::size_t value) { to_.push_back(static_cast<std::uint8_t>(value)); }
  void raw(const void* data, std::size_t size) {
    auto* bytes = static_cast<const std::uint8_t*>(data);
    to_.insert(to_.end(), bytes, bytes + size);
  }
  void count(std::uint64_t value) {
    for (; value >= 0x80; value >>= 7) byte((value & 0x7f) | 0x80);
    byte(value);
  }

  void put(bool value) { byte(value); }
  void put(std::int64_t value) {
    count((static_cast<std::uint64_t>(value) << 1) ^ static_cast<std::uint64_t>(value >> 63));
  }
  void put(std::int32_t value) { put(std::int64_t{value}); }
  void put(double value) {
    const auto bits = std::bit_cast<std::uint64_t>(value);
    for (int shift = 0; shift < 64; shift += 8) byte(bits >> shift & 0xff);
  }
  void put(const std::string& value) {
    count(value.size());
    raw(value.data(), value.size());
  }
  void put(const ServerObject::Bytes& value) {
    count(value.size());
    raw(value.data(), value.size());
  }
  template <class T>
  void put(const std::vector<T>& values) {
    count(values.size());
    for (const auto& value : values) put(value);
  }
  template <class T>
  void put(const std::shared_ptr<const T>& value) {
    put(*value);
  }

  ServerObject::Bytes& to_;
};

class ObjectReader {
 public:
  explicit ObjectReader(std::span<const std::uint8_t> from) : from_(from) {}

  ServerObject whole() {
    ServerObject object;
    take(object);
    if (!from_.empty()) fail("bytes after the end");
    return object;
  }

 private:
  [[noreturn]] static void fail(const char* what) {
    throw std::runtime_error(std::string("no message object: ") + what);
  }

  std::span<const std::uint8_t> raw(std::size_t size) {
    if (size > from_.size()) fail("cut short");
    auto bytes = from_.first(size);
    from_ = from_.subspan(size);
    return bytes;
  }
  std::uint8_t byte() { return raw(1)[0]; }

  std::uint64_t number() {
    std::uint64_t value = 0;
    for (int shift = 0; shift < 64; shift += 7) {
      const std::uint8_t next = byte();
      value |= std::uint64_t{next & 0x7fu} << shift;
      if (next < 0x80) return value;
    }
    fail("endless number");
  }

  // Every value takes at least a byte, so a count beyond the bytes left is a lie, and nothing is
  // set aside for it.
  std::size_t count() {
    const std::uint64_t value = number();
    if (value > from_.size()) fail("cut short");
    return static_cast<std::size_t>(value);
  }
  std::size_t valueCount() {
    const std::size_t value = count();
    values_ += value;
    if (values_ > MAX_VALUES) fail("too many values");
    return value;
  }

  void take(ServerObject& object) {
    const std::size_t keys = valueCount();
    if (keys > MAX_KEYS) fail("too many keys");
    if (++depth_ > MAX_DEPTH) fail("too deep");
    object.entries_.resize(keys);
    for (auto& [key, value] : object.entries_) {
      const auto text = raw(byte());
      if (text.empty()) fail("empty key");
      key.assign(text.begin(), text.end());
      takeValue(value, byte());
    }
    --depth_;
  }

  template <std::size_t I = 0>
  void takeValue(ServerObject::Value& value, std::size_t type) {
    if constexpr (I == std::variant_size_v<ServerObject::Value>) {
      fail("unknown type");
    } else if (type == I) {
      take(value.emplace<I>());
    } else {
      takeValue<I + 1>(value, type);
    }
  }

  void take(bool& value) { value = byte() != 0; }
  void take(std::int64_t& value) {
    const std::uint64_t bits = number();
    value = static_cast<std::int64_t>((bits >> 1) ^ (~(bits & 1) + 1));
  }
  void take(std::int32_t& value) {
    std::int64_t wide;
    take(wide);
    value = static_cast<std::int32_t>(wide);
    if (value != wide) fail("too large a number");
  }
  void take(double& value) {
    std::uint64_t bits = 0;
    const auto bytes = raw(8);
    for (int i = 0; i < 8; ++i) bits |= std::uint64_t{bytes[i]} << (8 * i);
    value = std::bit_cast<double>(bits);
  }
  void take(std::string& value) {
    const auto text = raw(count());
    value.assign(text.begin(), text.end());
  }
  void take(ServerObject::Bytes& value) {
    const auto bytes = raw(count());
    value.assign(bytes.begin(), bytes.end());
  }
  void take(std::vector<bool>& values) {
    values.resize(valueCount());
    for (auto&& value : values) value = byte() != 0;
  }
  template <class T>
  void take(std::vector<T>& values) {
    values.resize(valueCount());
    for (T& value : values) take(value);
  }
  template <class T>
  void take(std::shared_ptr<const T>& value) {
    auto content = std::make_shared<T>();
    take(*content);
    value = std::move(content);
  }

  std::span<const std::uint8_t> from_;
  std::size_t values_ = 0;
  int depth_ = 0;
};

void ServerObject::write(Bytes& to) const { ObjectWriter(to).put(*this); }

ServerObject ServerObject::read(std::span<const std::uint8_t> bytes) {
  return ObjectReader(bytes).whole();
}

class ObjectPrinter {
 public:
  std::string text;

  void put(const ServerObject& object) {
    text += '{';
    for (const auto& [key, value] : object.entries_) {
      if (&key != &object.entries_.front().key) text += ", ";
      putText(key);
      text += ": ";
      if (std::ranges::find(SECRET_KEYS, key) != std::end(SECRET_KEYS))
        text += "***";
      else
        std::visit([this](const auto& content) { put(content); }, value);
    }
    text += '}';
  }

  static nlohmann::json json(const ServerObject& object) {
    auto all = nlohmann::json::object();
    for (const auto& [key, value] : object.entries_)
      all[key] = std::visit([](const auto& content) { return json(content); }, value);
    return all;
  }

 private:
  static nlohmann::json json(const auto& value) { return value; }
  static nlohmann::json json(const ServerObject::Bytes& bytes) {
    return nlohmann::json::binary(bytes);
  }
  static nlohmann::json json(const std::vector<ServerObject>& objects) {
    auto all = nlohmann::json::array();
    for (const ServerObject& object : objects) all.push_back(json(object));
    return all;
  }
  template <class T>
  static nlohmann::json json(const std::shared_ptr<const T>& value) {
    return json(*value);
  }

  void put(bool value) { text += value ? "true" : "false"; }
  void put(std::int64_t value) { text += std::to_string(value); }
  void put(std::int32_t value) { text += std::to_string(value); }
  void put(double value) { text += decimal(value); }
  void put(const std::string& value) {
    text += '"';
    putText(value);
    text += '"';
  }
  // Others write these: all on one line, and nothing that steers a terminal.
  void putText(const std::string& value) {
    for (char c : value) text += static_cast<unsigned char>(c) < ' ' || c == 0x7f ? ' ' : c;
  }
  void put(const ServerObject::Bytes& value) {
    text += '<' + std::to_string(value.size()) + " bytes>";
  }
  template <class T>
  void put(const std::vector<T>& values) {
    text += '[';
    for (std::size_t i = 0; i < values.size(); ++i) {
      if (i) text += ", ";
      put(values[i]);
    }
    text += ']';
  }
  template <class T>
  void put(const std::shared_ptr<const T>& value) {
    put(*value);
  }
};

std::string ServerObject::dump() const {
  ObjectPrinter printer;
  printer.put(*this);
  return printer.text;
}

nlohmann::json toJson(const ServerObject& object) { return ObjectPrinter::json(object); }
