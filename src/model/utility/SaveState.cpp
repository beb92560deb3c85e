/*
 * Reads and writes typed settings in a key-value store, converting whatever type a file contains
 * to the one asked for. Load methods fetch a raw value and pass it through toReal() or
 * toBoolean(), and the per-index methods read a whole list, change one entry and write the list
 * back. Passwords take another path: they go to the credential service under a name that includes
 * the content host.
 */
#include "model/utility/SaveState.h"

#include <algorithm>

#include "model/app/AppInfo.h"
#include "runtime/core/Lists.h"
#include "runtime/core/Numbers.h"
#include "runtime/device/Credentials.h"
#include "runtime/net/WebRequest.h"
#include "runtime/storage/Files.h"
#include "runtime/storage/KeyValueStore.h"

namespace {

using Value = KeyValueStore::Value;

// Don't correct this typo, because existing files contain it.
constexpr const char* GUILD_ZONE_DIFFICULTIES = "GUIlD_ZONE_DIFFICULTIES";

// Booleans become 1 or 0. Null, lists and objects become 0.
double toReal(const Value& value) {
  if (value.is_boolean()) return value.get<bool>();
  if (value.is_number()) return value.get<double>();
  return value.is_string() ? toNumber(value.get_ref<const std::string&>()) : 0;
}

// Text counts as true unless it is empty, so even "false" and "0" are true. Lists and objects are
// true even when empty, and null is false because toReal() turns it into 0.
bool toBoolean(const Value& value) {
  if (value.is_string()) return !value.get_ref<const std::string&>().empty();
  if (value.is_structured()) return true;

  const double number = toReal(value);
  return number != 0 && !std::isnan(number);
}

// Returns the name under which data for the current content host is stored. All names of this
// machine count as the same host.
std::string forCurrentHost(const std::string& name) {
  // An address without a host counts as local too. For any other host, "PASSWORD" becomes
  // "PASSWORD@" followed by the host.
  const std::string host = hostOf(AppInfo::contentUrl());
  const bool isLocal = host.empty() || isThisMachine(host) || host.ends_with(".localhost");
  if (isLocal) return name;
  return name + "@" + host;
}

// Anything but a list gives no flags at all. Otherwise each entry yields one flag, so positions
// are kept.
std::vector<bool> toBooleans(const Value& list) {
  std::vector<bool> flags;
  if (list.is_array())
    for (const Value& value : list) flags.push_back(toBoolean(value));
  return flags;
}

}  // namespace

// These credential names must match the ones that loadPassword() and savePassword() build from
// their keys.
SaveState::SaveState(const std::string& file)
    : store_(std::make_unique<KeyValueStore>(file)),
      credentials_(
          new Credentials({forCurrentHost("PASSWORD"), forCurrentHost("ADMIN_PASSWORD")})) {}
SaveState::~SaveState() = default;

// The file name depends on the host, which keeps the settings for different content hosts apart.
std::string SaveState::defaultFile() { return Files::storage(forCurrentHost("zembo/local")); }

bool SaveState::has(std::string_view key) const { return store_->has(key); }

// Only null brings the fallback into play. A stored empty text is converted to false even if the
// fallback is true.
bool SaveState::load(std::string_view key, bool fallback) const {
  const Value value = store_->get(key);
  return value.is_null() ? fallback : toBoolean(value);
}

int SaveState::load(std::string_view key, int fallback) const {
  // The cast selects the overload for double. Without it, this function would call itself forever.
  return toInt(load(key, static_cast<double>(fallback)));
}

double SaveState::load(std::string_view key, double fallback) const {
  const Value value = store_->get(key);
  return value.is_null() ? fallback : toReal(value);
}

std::string SaveState::loadString(std::string_view key) const {
  const Value value = store_->get(key);
  if (value.is_string()) return value;

  // Lists need their own check because toBoolean() considers them true, and toReal() would then
  // turn them into 0.
  const bool isList = value.is_structured();
  const bool isBlank = !toBoolean(value);  // missing, false or 0
  if (isList || isBlank) return "";
  if (value.is_boolean()) return "true";
  return decimal(toReal(value));
}

// Entries of other types are converted rather than skipped, so each keeps its index: [true, null]
// gives 1 and 0.
std::vector<int> SaveState::loadIntegers(std::string_view key) const {
  std::vector<int> numbers;
  const Value list = store_->get(key);
  if (list.is_array())
    for (const Value& value : list) numbers.push_back(toInt(toReal(value)));
  return numbers;
}

void SaveState::save(std::string_view key, bool value) { store_->set(key, value); }
void SaveState::save(std::string_view key, int value) { store_->set(key, value); }
void SaveState::save(std::string_view key, double value) { store_->set(key, value); }
void SaveState::save(std::string_view key, const std::string& value) { store_->set(key, value); }
void SaveState::save(std::string_view key, const std::vector<int>& value) {
  store_->set(key, value);
}

// Overwrites the values with blanks instead of removing their keys, except that setPassword() does
// remove its key from the store.
void SaveState::forgetPlayer() {
  setEmail("");
  setPassword("");
  setReplyAddress("");
  setUserName("");
  setAgeVerified(false);
  setChatTosVerified(false);
  setTooYoungToChat(false);
}

std::string SaveState::loadPassword(const std::string& key) {
  // Only old files contain passwords in plain text. Move them to the credential service.
  const std::string old = loadString(key);
  // Text in the store takes precedence over the credential service. Once savePassword() has moved
  // it, later calls end up here.
  if (old.empty()) return credentials_->load(forCurrentHost(key));
  savePassword(key, old);
  return old;
}

// The credential name includes the host, but the key in the store doesn't. The store's entry goes
// last, so it survives if saving the credential throws.
void SaveState::savePassword(const std::string& key, const std::string& password) {
  credentials_->save(forCurrentHost(key), password);
  store_->remove(key);
}

std::string SaveState::graphics() const {
  const std::string quality = loadString("GRAPHICS_NEW");
  // The default isn't saved, so it is chosen anew on each call until a quality has been set.
  if (!quality.empty()) return quality;
  return AppInfo::isWeb() ? "medium" : "low";
}

void SaveState::setGraphics(const std::string& quality) {
  if (quality == "low" || quality == "medium" || quality == "best") save("GRAPHICS_NEW", quality);
}

std::vector<bool> SaveState::disabledSlots() const {
  return toBooleans(store_->get("DISABLED_SLOTS"));
}

void SaveState::setDisabledSlots(const std::vector<bool>& slots) {
  store_->set("DISABLED_SLOTS", slots);
}

void SaveState::setDisabledSlot(int slot, bool disabled) {
  std::vector<bool> slots = disabledSlots();
  if (setValueAt(slots, slot, disabled)) setDisabledSlots(slots);
}

bool SaveState::slotIsDisabled(int slot) const { return valueAt(disabledSlots(), slot); }

// Callers must pass the same filler here and to saveAt() for a given key: 0 for guild zones, 1 for
// challenges.
int SaveState::loadAt(std::string_view key, int index, int filler) const {
  return valueAt(loadIntegers(key), index, filler);
}

void SaveState::saveAt(std::string_view key, int index, int value, int filler) {
  std::vector<int> list = loadIntegers(key);
  // The list is written back only if setValueAt() returns true.
  if (setValueAt(list, index, value, filler)) save(key, list);
}

int SaveState::getGuildZoneDifficulty(int zone) const {
  return loadAt(GUILD_ZONE_DIFFICULTIES, zone, 0);
}

void SaveState::setGuildZoneDifficulty(int zone, int difficulty) {
  saveAt(GUILD_ZONE_DIFFICULTIES, zone, difficulty, 0);
}

int SaveState::getChallengeDifficulty(int event) const {
  return loadAt("CHALLENGE_DIFFICULTIES", event, 1);
}

void SaveState::setChallengeDifficulty(int event, int difficulty) {
  saveAt("CHALLENGE_DIFFICULTIES", event, difficulty, 1);
}

void SaveState::addSeenBundles(int bundle) {
  std::vector<int> seen = getSeenBundles();
  // Keeps each bundle from being added twice: with [4, 9] stored, adding 9 changes nothing, and
  // adding 7 gives [4, 9, 7].
  const bool isNew = std::ranges::find(seen, bundle) == seen.end();
  if (isNew) seen.push_back(bundle);
  save("BUNDLES", seen);
}
