#include "runtime/net/ServerObject.h"

#include <algorithm>
#include <cmath>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <utility>

using Json = nlohmann::json;

namespace {

// Limits for untrusted messages.
constexpr int MAX_DEPTH = 16;
constexpr std::size_t MAX_VALUES = 1'000'000;

// Keys of passwords, platform tokens and purchase receipts.
constexpr std::string_view SECRET_KEYS[] = {"cha2", "adm0",  "use1", "use4",
                                            "lin3", "pur01", "pur02"};

[[noreturn]] void refuse(std::string_view key, const char* what) {
  throw std::runtime_error("key \"" + std::string(key) + "\" " + what);
}

template <class T>
const T& as(std::string_view key, const Json& value) {
  const T* typed = value.get_ptr<const T*>();  // null if the value has another type
  if (!typed) refuse(key, "has another type");
  return *typed;
}

double asNumber(std::string_view key, const Json& value) {
  if (!value.is_number()) refuse(key, "has another type");
  return value.get<double>();
}

std::int64_t asLong(std::string_view key, const Json& value) {
  if (value.is_number_unsigned()) {
    const auto whole = value.get<std::uint64_t>();
    if (!std::in_range<std::int64_t>(whole)) refuse(key, "is too large");
    return static_cast<std::int64_t>(whole);
  }
  if (value.is_number_integer()) return value.get<std::int64_t>();

  const double number = asNumber(key, value);
  const bool isWhole = std::trunc(number) == number;
  if (!isWhole) refuse(key, "isn't a whole number");
  const bool fits = std::abs(number) < 0x1p63;  // 2 to the power of 63
  if (!fits) refuse(key, "is too large");
  return static_cast<std::int64_t>(number);
}

int asInteger(std::string_view key, const Json& value) {
  const std::int64_t whole = asLong(key, value);
  if (!std::in_range<int>(whole)) refuse(key, "is too large");
  return static_cast<int>(whole);
}

// Converts each entry of a list with `read`, which receives the key and the entry.
template <class Read>
auto asList(std::string_view key, const Json& value, Read read) {
  using Entry = std::decay_t<std::invoke_result_t<Read, std::string_view, const Json&>>;
  std::vector<Entry> list;
  for (const Json& entry : as<Json::array_t>(key, value)) list.push_back(read(key, entry));
  return list;
}

// The parser of the JSON library. Since version 3.12, the type of the input is a template
// parameter.
#if NLOHMANN_JSON_VERSION_MINOR < 12
using Parser = nlohmann::detail::json_sax_dom_parser<Json>;
#else
using Parser = nlohmann::detail::json_sax_dom_parser<
    Json, nlohmann::detail::iterator_input_adapter<const std::uint8_t*>>;
#endif

// Rejects messages that are too large or too deeply nested, before memory is allocated for them.
class Reader : public Parser {
 public:
  explicit Reader(Json& to) : json_sax_dom_parser(to, allowExceptions) {}

  bool start_object(std::size_t size) {
    return enter(size) && json_sax_dom_parser::start_object(size);
  }
  bool start_array(std::size_t size) {
    return enter(size) && json_sax_dom_parser::start_array(size);
  }
  bool end_object() {
    --depth_;
    return json_sax_dom_parser::end_object();
  }
  bool end_array() {
    --depth_;
    return json_sax_dom_parser::end_array();
  }

 private:
  static constexpr bool allowExceptions = false;

  // Counts an object or list with this number of values. Returns false if a limit is exceeded.
  bool enter(std::size_t size) {
    ++depth_;
    values_ += size;
    return depth_ <= MAX_DEPTH && values_ <= MAX_VALUES;
  }

  int depth_ = 0;
  std::size_t values_ = 0;
};

bool isSecret(std::string_view key) {
  return std::ranges::find(SECRET_KEYS, key) != std::end(SECRET_KEYS);
}

// Hides secrets, and replaces binary data by its size.
void makeReadable(Json& value) {
  if (value.is_binary()) {
    value = std::to_string(value.get_binary().size()) + " bytes";
  } else if (value.is_array()) {
    for (Json& entry : value) makeReadable(entry);
  } else if (value.is_object()) {
    for (auto& [key, part] : value.get_ref<Json::object_t&>()) {
      if (isSecret(key))
        part = "***";
      else
        makeReadable(part);
    }
  }
}

}  // namespace

ServerObject::ServerObject(Json values) {
  if (!values.empty()) json_ = std::make_shared<Json>(std::move(values));
}

const Json& ServerObject::json() const {
  static const Json none = Json::object();
  return json_ ? *json_ : none;
}

// Returns the data so that it can be changed. If the data is shared, it is copied first.
Json& ServerObject::own() {
  const bool isOnlyOwner = json_.use_count() == 1;
  if (!isOnlyOwner) json_ = std::make_shared<Json>(json());
  return *json_;
}

const Json* ServerObject::find(std::string_view key) const {
  const auto found = json().find(key);
  if (found == json().end() || found->is_null()) return nullptr;
  return &*found;
}

const Json& ServerObject::need(std::string_view key) const {
  const Json* value = find(key);
  if (!value) refuse(key, "is missing");
  return *value;
}

// Returns an object inside this one without copying it. Changing one of them doesn't affect the
// other, because own() copies shared data.
ServerObject ServerObject::part(std::string_view key, const Json& value) const {
  if (value.is_null()) return {};  // an empty entry in a list
  if (!value.is_object()) refuse(key, "has another type");

  // This pointer refers to the value, but keeps the whole data alive. The value isn't changed
  // through it while it is shared, so the cast is safe.
  ServerObject part;
  part.json_ = std::shared_ptr<Json>(json_, const_cast<Json*>(&value));
  return part;
}

bool ServerObject::empty() const { return json().empty(); }

bool ServerObject::isString(std::string_view key) const {
  const Json* value = find(key);
  return value && value->is_string();
}

void ServerObject::remove(std::string_view key) { own().erase(std::string(key)); }

std::int64_t ServerObject::getLong(std::string_view key) const { return asLong(key, need(key)); }
int ServerObject::getInteger(std::string_view key) const { return asInteger(key, need(key)); }
double ServerObject::getNumber(std::string_view key) const { return asNumber(key, need(key)); }
bool ServerObject::getBoolean(std::string_view key) const { return as<bool>(key, need(key)); }
const std::string& ServerObject::getString(std::string_view key) const {
  return as<std::string>(key, need(key));
}
const ServerObject::Bytes& ServerObject::getBytes(std::string_view key) const {
  return as<Json::binary_t>(key, need(key));
}
ServerObject ServerObject::getObject(std::string_view key) const { return part(key, need(key)); }
std::vector<int> ServerObject::getIntegers(std::string_view key) const {
  return asList(key, need(key), asInteger);
}
std::vector<bool> ServerObject::getBooleans(std::string_view key) const {
  return asList(key, need(key), as<bool>);
}
std::vector<std::string> ServerObject::getStrings(std::string_view key) const {
  return asList(key, need(key), as<std::string>);
}
std::vector<ServerObject> ServerObject::getObjects(std::string_view key) const {
  return asList(key, need(key), std::bind_front(&ServerObject::part, this));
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

ServerObject& ServerObject::set(std::string_view key, Json value) {
  own()[std::string(key)] = std::move(value);
  return *this;
}

ServerObject& ServerObject::setLong(std::string_view key, std::int64_t value) {
  return set(key, value);
}
ServerObject& ServerObject::setNumber(std::string_view key, double value) {
  return set(key, value);
}
ServerObject& ServerObject::setBoolean(std::string_view key, bool value) { return set(key, value); }
ServerObject& ServerObject::setString(std::string_view key, std::string_view value) {
  return set(key, value);
}
ServerObject& ServerObject::setBytes(std::string_view key, Bytes value) {
  return set(key, Json::binary(std::move(value)));
}
ServerObject& ServerObject::setObject(std::string_view key, ServerObject value) {
  return set(key, std::move(value.own()));
}
ServerObject& ServerObject::setIntegers(std::string_view key,
                                        const std::vector<std::int32_t>& value) {
  return set(key, value);
}
ServerObject& ServerObject::setBooleans(std::string_view key, const std::vector<bool>& value) {
  return set(key, value);
}
ServerObject& ServerObject::setStrings(std::string_view key,
                                       const std::vector<std::string>& value) {
  return set(key, value);
}
ServerObject& ServerObject::setObjects(std::string_view key, std::vector<ServerObject> value) {
  Json list = Json::array();
  for (ServerObject& object : value) list.push_back(std::move(object.own()));
  return set(key, std::move(list));
}

void ServerObject::write(Bytes& to) const { Json::to_msgpack(json(), to); }

ServerObject ServerObject::read(std::span<const std::uint8_t> bytes) {
  Json values;
  Reader reader(values);
  const bool valid = Json::sax_parse(bytes.data(), bytes.data() + bytes.size(), &reader,
                                     Json::input_format_t::msgpack);
  if (!valid || !values.is_object()) throw std::runtime_error("not a message object");
  return ServerObject(std::move(values));
}

std::string ServerObject::dump() const {
  Json readable = json();
  makeReadable(readable);

  constexpr int singleLine = -1;
  constexpr bool onlyAscii = false;
  // Replace invalid UTF-8 instead of throwing an exception.
  return readable.dump(singleLine, ' ', onlyAscii, Json::error_handler_t::replace);
}
