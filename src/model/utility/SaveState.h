/*
 * Offers the settings of this device as pairs of getters and setters. Two macros generate most
 * pairs, each forwarding to load() or loadString() and to save() with a fixed key, so nothing is
 * cached in the object itself. Passwords, the graphics quality and lists with one entry per slot,
 * zone or event have handwritten methods, because they need checks, another storage place or a
 * change to a single entry.
 */
#pragma once

#include <cmath>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// The declaration is enough for the pointer below, so users of this header don't depend on the
// store's own header.
class KeyValueStore;

// Settings and other data stored on this device. Changes are saved immediately.
class SaveState {
 public:
  // The default argument is evaluated at each call and in the scope of the class, so it may use
  // the private defaultFile().
  explicit SaveState(const std::string& file = defaultFile());
  // Defined in the source file, where KeyValueStore and Credentials are complete types. An
  // implicit destructor would have to delete them here, where they are only declared, and wouldn't
  // compile.
  ~SaveState();

  // Tells a missing value from one that happens to equal the fallback, which load() can't do.
  bool has(std::string_view key) const;
  // These functions return the fallback if the value is missing, and convert values of other types.
  bool load(std::string_view key, bool fallback) const;
  int load(std::string_view key, int fallback) const;
  double load(std::string_view key, double fallback) const;
  // Text has a function of its own because a string literal passed to load() as fallback would
  // convert to bool and pick that overload.
  std::string loadString(std::string_view key) const;  // empty if missing, false or 0
  std::vector<int> loadIntegers(std::string_view key) const;

  void save(std::string_view key, bool value);
  void save(std::string_view key, int value);
  void save(std::string_view key, double value);
  void save(std::string_view key, const std::string& value);
  // Without this overload, a string literal would be saved as a boolean, because C++ prefers
  // converting a pointer to bool over constructing a std::string.
  void save(std::string_view key, const char* value) { save(key, std::string(value)); }
  // Replaces the whole list. Use saveAt() to change one entry.
  void save(std::string_view key, const std::vector<int>& value);

// The type of `fallback`, not `type`, decides which load() is called, so the two must agree. A
// double with the fallback 0 would be read as an int and lose its fraction; write 0.0 instead.
#define SETTING(type, getter, setter, key, fallback)  \
  type getter() const { return load(key, fallback); } \
  void setter(type value) { save(key, value); }
// Needs no fallback, since loadString() returns an empty text for a missing value.
#define TEXT_SETTING(getter, setter, key)                \
  std::string getter() const { return loadString(key); } \
  void setter(const std::string& value) { save(key, value); }

  // Expands to logins(), which returns 0 if nothing is stored, and setLogins(int).
  SETTING(int, logins, setLogins, "LOGINS", 0)

  void forgetPlayer();  // called when the player logs out

  // Account and login
  TEXT_SETTING(uid, setUid, "UID")
  TEXT_SETTING(userName, setUserName, "USERNAME")
  TEXT_SETTING(email, setEmail, "EMAIL")
  TEXT_SETTING(replyAddress, setReplyAddress, "SUPPORT_EMAIL")
  // Passwords are kept in the system's credential service. Setting an empty password deletes it.
  std::string password() { return loadPassword("PASSWORD"); }
  void setPassword(const std::string& password) { savePassword("PASSWORD", password); }
  // Not const, because reading may move an old plain-text password to the credential service.
  std::string adminPassword() { return loadPassword("ADMIN_PASSWORD"); }
  // forgetPlayer() doesn't touch this password, so it outlasts a logout.
  void setAdminPassword(const std::string& password) { savePassword("ADMIN_PASSWORD", password); }
  // This and the last character and player also stay after forgetPlayer().
  SETTING(int, serverID, setServerID, "SERVER_ID", 0)
  SETTING(int, lastCharID, setLastCharID, "LAST_CHARID", 0)
  TEXT_SETTING(lastPlayerID, setLastPlayerID, "LAST_PLAYERID")
  TEXT_SETTING(lastPlayerName, setLastPlayerName, "LAST_PLAYERNAME")
  SETTING(bool, gcLoggedIn, setGcLoggedIn, "GC_LOGGED_IN", true)

  // Options
  SETTING(int, musicVolume, setMusicVolume, "MUSIC_VOLUME", 25)  // in per cent
  SETTING(int, soundVolume, setSoundVolume, "SOUND_VOLUME", 25)
  SETTING(bool, fullscreen, setFullscreen, "FULLSCREEN", false)
  SETTING(bool, reducedAnimations, setReducedAnimations, "REDUCED_ANIMATIONS", false)
  SETTING(bool, reducedNotifications, setReducedNotifications, "REDUCED_NOTIFICATIONS", false)
  SETTING(bool, battleMessages, setBattleMessages, "BATTLE_MESSAGES", true)
  SETTING(bool, persistentChat, setPersistentChat, "PERSISTENT_CHAT", true)
  SETTING(bool, notificationEnergy, setNotificationEnergy, "NOTIFICATION_ENERGY", true)
  SETTING(bool, notificationFreeBag, setNotificationFreeBag, "NOTIFICATION_FREEBAG", true)
  std::string graphics() const;                  // "low", "medium" or "best"
  // After an ignored value, graphics() keeps returning what it returned before.
  void setGraphics(const std::string& quality);  // ignores other values

  // Battles
  SETTING(bool, autoPlay, setAutoPlay, "AUTO_PLAY", false)
  std::vector<bool> disabledSlots() const;
  void setDisabledSlots(const std::vector<bool>& slots);
  // Reads and rewrites the whole list, so prefer setDisabledSlots() for changing several slots at
  // once.
  void setDisabledSlot(int slot, bool disabled);
  bool slotIsDisabled(int slot) const;
  int getGuildZoneDifficulty(int zone) const;
  void setGuildZoneDifficulty(int zone, int difficulty);
  // The filler is 1 here, but 0 for guild zones.
  int getChallengeDifficulty(int event) const;
  void setChallengeDifficulty(int event, int difficulty);

  // Filters and sort orders of lists, by index
  SETTING(int, serverSelectFilter, setServerSelectFilter, "SERVER_SELECT_FILTER", 0)
  SETTING(int, petSelectFilter, setPetSelectFilter, "PET_SELECT_FILTER", 0)
  SETTING(int, petSelectSort, setPetSelectSort, "PET_SELECT_SORT", 0)
  SETTING(bool, petSelectAsc, setPetSelectAsc, "PET_SELECT_ASC", false)
  SETTING(int, inventorySelectFilter, setInventorySelectFilter, "INVENTORY_SELECT_FILTER", 0)
  SETTING(int, equipment_select_window_sort_preferences,
          setEquipment_select_window_sort_preferences, "EQUIPMENT_SELECT_WINDOW_SORT_PREFERENCES",
          0)
  SETTING(int, equipment_upgrade_window_sort_preferences,
          setEquipment_upgrade_window_sort_preferences, "EQUIPMENT_UPGRADE_WINDOW_SORT_PREFERENCES",
          0)
  SETTING(int, gem_select_window_sort_preferences, setGem_select_window_sort_preferences,
          "GEM_SELECT_WINDOW_SORT_PREFERENCES", 0)

  // Chat
  SETTING(bool, globalChatAutoscroll, setGlobalChatAutoscroll, "GLOBAL_CHAT_AUTOSCROLL", false)
  SETTING(bool, ageVerified, setAgeVerified, "AGE_VERIFIED", false)
  SETTING(bool, chatTosVerified, setChatTosVerified, "CHAT_TOS_VERIFIED", false)
  SETTING(bool, tooYoungToChat, setTooYoungToChat, "TOO_YOUNG_TO_CHAT", false)
  SETTING(bool, vornChat, setVornChat, "VORNCHAT", false)

  // Things the player has already seen or done
  SETTING(bool, jobsOpen, setJobsOpen, "JOBS_OPEN", false)
  SETTING(bool, rated, setRated, "RATED", false)
  SETTING(bool, checkRated, setCheckRated, "CHECK_RATED", false)
  SETTING(double, checkRated7Days, setCheckRated7Days, "CHECK_RATED_7_DAYS", std::nan(""))
  std::vector<int> getSeenBundles() const { return loadIntegers("BUNDLES"); }
  void addSeenBundles(int bundle);

#undef SETTING
#undef TEXT_SETTING

 private:
  static std::string defaultFile();
  std::string loadPassword(const std::string& key);
  void savePassword(const std::string& key, const std::string& password);
  int loadAt(std::string_view key, int index, int filler) const;
  void saveAt(std::string_view key, int index, int value, int filler);

  // Sole owner of the store. This member and the declared destructor make a SaveState impossible
  // to copy or move.
  std::unique_ptr<KeyValueStore> store_;
  // The word `class` also declares Credentials in the global namespace, so it needs no separate
  // declaration above.
  std::unique_ptr<class Credentials> credentials_;
};
