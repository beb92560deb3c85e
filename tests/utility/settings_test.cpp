/*
 * Checks that settings and passwords survive a restart, and what happens if the file or the
 * credential service misbehaves. A restart is simulated by creating a new SaveState for the same
 * file. Passwords go to Credentials::service, which works in the background, so tests wait for it
 * before they look at its results or change what it depends on. The fixture starts without a file,
 * and its destructor removes the folder and detaches the service. Derived fixtures add the default
 * file of a host, the real service or a recording one.
 */
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <memory>
#include <thread>
#include <unistd.h>

#include "model/app/AppInfo.h"
#include "model/utility/SaveState.h"
#include "runtime/core/Errors.h"
#include "runtime/device/Credentials.h"
#include "runtime/storage/Files.h"

// The library of the credential service leaks a few bytes with each write, and Fontconfig never
// frees its settings.
extern "C" const char* __lsan_default_suppressions();
// LeakSanitizer looks for this function by its name, hence the C linkage. Each line of the result
// names a function or library whose leaks it ignores.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:g_malloc\nleak:libfontconfig\n";
}

namespace {

class Settings : public ::testing::Test {
 protected:
  // Members are initialized before this body runs, so the folder is already known.
  Settings() { std::filesystem::remove_all(folder); }
  ~Settings() override {
    catchErrors({});
    // A background task may still use the service, so wait before detaching it and deleting the
    // files.
    awaitService();
    Credentials::service = nullptr;
    std::filesystem::remove_all(folder);
  }

  static void awaitService() {
    while (Credentials::busy()) std::this_thread::yield();
  }

  // Reads the settings again, as after a restart of the game.
  SaveState& restart() {
    // The previous object is destroyed here, so references from an earlier restart must not be
    // used any more.
    state = std::make_unique<SaveState>(file);
    // Stored passwords arrive in the background; without the wait, a test could read them too
    // early.
    awaitService();
    return *state;
  }
  SaveState& restartWith(const std::string& content) {
    std::filesystem::create_directories(folder + "/zembo");
    // The temporary stream is closed at the end of this statement, so the content is in the file
    // before the restart reads it.
    std::ofstream(file) << content;
    return restart();
  }

  // The process ID keeps test processes that run at the same time out of each other's files.
  const std::string folder = ::testing::TempDir() + "settings" + std::to_string(getpid()),
                    file = folder + "/zembo/local";
  std::unique_ptr<SaveState> state;
};

}  // namespace

TEST_F(Settings, HaveDefaultsWithoutFile) {
  restart();

  EXPECT_EQ(state->musicVolume(), 25);
  EXPECT_TRUE(state->battleMessages());
  EXPECT_TRUE(state->persistentChat());
  EXPECT_FALSE(state->autoPlay());
  EXPECT_EQ(state->graphics(), "medium");
  EXPECT_EQ(state->email(), "");
  EXPECT_EQ(state->getChallengeDifficulty(7), 1);
  EXPECT_EQ(state->getGuildZoneDifficulty(7), 0);
  // NaN stands for a time that was never set.
  EXPECT_TRUE(std::isnan(state->checkRated7Days()));
}

TEST_F(Settings, AreMissingUntilTheyAreSaved) {
  EXPECT_FALSE(restart().has("AUTO_PLAY"));

  state->setAutoPlay(true);

  EXPECT_TRUE(state->has("AUTO_PLAY"));
}

TEST_F(Settings, SurviveRestart) {
  // Zero differs from the default of 25, so this also shows that a stored zero isn't taken for a
  // missing value.
  restart().setMusicVolume(0);
  state->setBattleMessages(false);
  state->setGraphics("best");

  restart();

  EXPECT_EQ(state->musicVolume(), 0);
  EXPECT_FALSE(state->battleMessages());
  EXPECT_EQ(state->graphics(), "best");
}

TEST_F(Settings, OfEachZoneAndChallengeSurviveRestart) {
  constexpr int zone = 3, challenge = 2, difficulty = 3;
  restart();
  state->setGuildZoneDifficulty(zone, difficulty);
  state->setChallengeDifficulty(challenge, difficulty);

  restart();

  EXPECT_EQ(state->getGuildZoneDifficulty(zone), difficulty);
  EXPECT_EQ(state->getChallengeDifficulty(challenge), difficulty);
}

TEST_F(Settings, RememberSeenBundlesAfterRestart) {
  constexpr int bundle = 7;
  restart().addSeenBundles(bundle);

  EXPECT_EQ(restart().getSeenBundles(), std::vector{bundle});
}

TEST_F(Settings, DisableSingleSlots) {
  restart().setDisabledSlot(2, true);

  // Slots 0 and 1 were never set; they are filled with false so that slot 2 gets its place.
  EXPECT_EQ(restart().disabledSlots(), (std::vector{false, false, true}));
}

TEST_F(Settings, KeepSpecialCharacters) {
  // Quotes, backslashes and line breaks must be escaped in the file, or it couldn't be read again.
  const std::string special = "\"a\\b\"\n\u00e4@c,";
  restart().setEmail(special);

  EXPECT_EQ(restart().email(), special);
}

TEST_F(Settings, KeepNumbersExactly) {
  // This fraction has no short decimal form, so it is only restored if enough digits are written.
  constexpr double manyDigits = 1e9 / 3;
  restart().setCheckRated7Days(manyDigits);

  EXPECT_EQ(restart().checkRated7Days(), manyDigits);
}

TEST_F(Settings, ReplaceInvalidCharacters) {
  // The byte ff can't occur in UTF-8. It is replaced, while the characters around it are kept.
  restart().setEmail("a\xff@c");

  EXPECT_EQ(restart().email(), "a\uFFFD@c");
}

TEST_F(Settings, FillSkippedEntriesOfListsWithDefaults) {
  restart().setGuildZoneDifficulty(3, 2);
  state->setChallengeDifficulty(2, 3);

  // The gaps get the default of their own list: 0 for zones, but 1 for challenges.
  EXPECT_EQ(state->loadIntegers("GUIlD_ZONE_DIFFICULTIES"), (std::vector{0, 0, 0, 2}));
  EXPECT_EQ(state->loadIntegers("CHALLENGE_DIFFICULTIES"), (std::vector{1, 1, 3}));
}

TEST_F(Settings, ReturnDefaultsOutsideOfLists) {
  restart().setChallengeDifficulty(2, 3);
  state->setDisabledSlot(2, true);

  EXPECT_EQ(state->getChallengeDifficulty(5), 1);
  EXPECT_FALSE(state->slotIsDisabled(-1));
  EXPECT_FALSE(state->slotIsDisabled(10));
}

TEST_F(Settings, RememberEachSeenBundleOnce) {
  restart().addSeenBundles(7);
  state->addSeenBundles(7);

  EXPECT_EQ(state->getSeenBundles(), std::vector{7});
}

TEST_F(Settings, IgnoreCaseOfGraphicsQuality) {
  restart().setGraphics("best");
  state->setGraphics("Best");

  EXPECT_EQ(state->graphics(), "best");
}

TEST_F(Settings, AreNotWrittenWithoutChange) {
  restart().setMusicVolume(0);
  // If the same value were written again, the file would reappear.
  std::filesystem::remove(file);

  state->setMusicVolume(0);

  EXPECT_FALSE(std::filesystem::exists(file));
}

// Stores the settings in the default file, which depends on the content host.
class SettingsOfHosts : public Settings {
 protected:
  // Moves the default file into the test's folder, so that the player's real settings aren't
  // touched.
  SettingsOfHosts() { setenv("XDG_DATA_HOME", folder.c_str(), 1); }
  ~SettingsOfHosts() override {
    AppInfo::init({});
    unsetenv("XDG_DATA_HOME");
  }
  // The host must be set first, because the default file is chosen by it when the SaveState is
  // created.
  static SaveState settingsOf(const char* host) {
    AppInfo::init({.contentUrl = host});
    return SaveState();
  }
};

TEST_F(SettingsOfHosts, AreSeparate) {
  settingsOf("http://127.0.0.1:40123/").setEmail("me@isles.example");

  EXPECT_EQ(settingsOf("https://isles.example/").email(), "");
}

TEST_F(SettingsOfHosts, AreSharedByAllPortsOfThisMachine) {
  settingsOf("http://127.0.0.1:40123/").setEmail("me@isles.example");

  EXPECT_EQ(settingsOf("http://localhost:40124/").email(), "me@isles.example");
}

TEST_F(Settings, HaveDefaultsIfFileIsDamaged) {
  // The text breaks off within a string, so it isn't valid JSON.
  restartWith(R"({"EMAIL": "me@isles.exam)");

  EXPECT_EQ(state->email(), "");
}

TEST_F(Settings, KeepCopyOfDamagedFile) {
  const std::string damaged = R"({"EMAIL": "me@isles.exam)";
  restartWith(damaged);

  // This change writes a new file in place of the damaged one, whose content must remain in the
  // copy.
  state->setMusicVolume(70);

  EXPECT_EQ(restart().musicVolume(), 70);
  EXPECT_EQ(Files::read(file + ".damaged"), damaged);
}

TEST_F(Settings, AreReadFromJsonWithOtherLayout) {
  restartWith(R"({"EMAIL": "me@isles.example", "MUSIC_VOLUME": 70})");

  EXPECT_EQ(state->email(), "me@isles.example");
  EXPECT_EQ(state->musicVolume(), 70);
}

// Makes a file unreadable, even for root, until it is destroyed.
class Unreadable {
 public:
  explicit Unreadable(const std::filesystem::path& file) : file_(file) {
    // Permissions come first, while this user still owns the file. Changing the owner needs root,
    // so switching the user comes last.
    std::filesystem::permissions(file_, std::filesystem::perms::none);
    if (user_ != 0) return;
    // Root can read any file, so continue as another user, who owns it.
    constexpr uid_t nobody = 65534;
    // The folder changes hands too. Otherwise its permissions alone could prevent a write, and the
    // test would prove nothing.
    for (const std::filesystem::path& path : {file_.parent_path(), file_})
      EXPECT_EQ(chown(path.c_str(), nobody, 0), 0);
    EXPECT_EQ(seteuid(nobody), 0);
  }
  ~Unreadable() {
    // Becomes the first user again before touching the file, as the fixture must also be able to
    // delete it.
    EXPECT_EQ(seteuid(user_), 0);
    std::filesystem::permissions(file_, std::filesystem::perms::owner_read);
  }

 private:
  const std::filesystem::path file_;
  // Initialized before the constructor's body, so it holds the user from before the switch.
  const uid_t user_ = geteuid();
};

TEST_F(Settings, DoNotOverwriteUnreadableFile) {
  restart().setEmail("me@isles.example");
  {
    // The guard lasts until the end of this block; the restart after it can read the file again.
    const Unreadable guard(file);
    restart();
    state->setMusicVolume(70);
  }

  restart();

  EXPECT_EQ(state->email(), "me@isles.example");
}

TEST_F(Settings, ConvertNumbersOfOtherTypes) {
  // Fractions are cut off, a list counts as 0, and numbers that are too large become the largest
  // int.
  const std::pair<std::string, int> cases[] = {
      {R"("70")", 70}, {"4.7", 4}, {"true", 1}, {"[1]", 0}, {"1e300", 2147483647}};
  for (const auto& [json, number] : cases)
    EXPECT_EQ(restartWith(R"({"MUSIC_VOLUME": )" + json + "}").musicVolume(), number) << json;
}

TEST_F(Settings, ConvertBooleansOfOtherTypes) {
  // Text is true unless it is empty, whatever it says, and null is false.
  const std::pair<std::string, bool> cases[] = {
      {"1", true}, {"0", false}, {R"("x")", true}, {R"("")", false}, {"null", false}};
  for (const auto& [json, flag] : cases)
    EXPECT_EQ(restartWith(R"({"AUTO_PLAY": )" + json + "}").autoPlay(), flag) << json;
}

TEST_F(Settings, ConvertTextsOfOtherTypes) {
  // Only the number becomes text; false and lists give an empty one instead of their JSON form.
  const std::pair<std::string, std::string> cases[] = {{"5", "5"}, {"false", ""}, {"[1]", ""}};
  for (const auto& [json, text] : cases)
    EXPECT_EQ(restartWith(R"({"EMAIL": )" + json + "}").email(), text) << json;
}

TEST_F(Settings, ConvertEntriesOfLists) {
  // An entry that can't be converted still keeps its place: null becomes bundle 0.
  restartWith(R"({"BUNDLES": ["3", 4.7, null], "DISABLED_SLOTS": [0, 2, "x"]})");

  EXPECT_EQ(state->getSeenBundles(), (std::vector{3, 4, 0}));
  EXPECT_EQ(state->disabledSlots(), (std::vector{false, true, true}));
}

TEST_F(Settings, UseDefaultsIfListIsNoList) {
  restartWith(R"({"CHALLENGE_DIFFICULTIES": 3})");

  EXPECT_EQ(state->getChallengeDifficulty(0), 1);
}

TEST_F(Settings, IgnoreAbsurdIdsInLists) {
  // Filling the gaps up to this entry would take two billion entries.
  constexpr int absurd = 2'000'000'000;
  restart().setGuildZoneDifficulty(-1, 2);
  state->setChallengeDifficulty(absurd, 2);

  EXPECT_EQ(state->getChallengeDifficulty(absurd), 1);
}

TEST_F(Settings, ApplyEvenIfFileCannotBeWritten) {
  bool errorWasReported = false;
  catchErrors([&](const std::exception&) { errorWasReported = true; });
  // The path leads through a device, not a folder, so no file can be created there.
  const std::string impossiblePath = "/dev/null/settings";
  // Hides the member of the same name, so this test works on its own object.
  SaveState state(impossiblePath);

  // The failed write is reported to the handler and not thrown here; the new value stays in
  // memory.
  state.setMusicVolume(70);

  EXPECT_EQ(state.musicVolume(), 70);
  EXPECT_TRUE(errorWasReported);
}

// Uses the real credential service. The SECRET_ variables make it store its passwords in an
// encrypted file, which is the same for all tests because it is only opened once.
class StoredPasswords : public Settings {
 protected:
  StoredPasswords() {
    static const std::string keyring = ::testing::TempDir() + "keyring" + std::to_string(getpid());
    setenv("SECRET_BACKEND", "file", 1);
    setenv("SECRET_FILE_TEST_PATH", keyring.c_str(), 1);
    setenv("SECRET_FILE_TEST_PASSWORD", "test", 1);
    // The service must be attached before the restart, which loads the passwords.
    Credentials::service = &Credentials::SYSTEM;
    restart();
  }
  // Goes back to the first window and the default host before deleting, because each window and
  // host has its own passwords. The base class detaches the service only after this.
  ~StoredPasswords() override {
    AppInfo::init({});
    unsetenv("DROSKANS_WINDOW");
    restart().setPassword("");
    state->setAdminPassword("");
    awaitService();
  }

  // Stores a password. The service does this in the background.
  void store(const std::string& password) {
    state->setPassword(password);
    // Tests change the window or host next, so the password must be stored before that.
    awaitService();
  }
};

TEST_F(StoredPasswords, SurviveRestartUntilTheyAreDeleted) {
  state->setPassword("s3cret");
  // There is no wait before the restart, so the password may still be on its way to the service.
  // The new object must get it nonetheless.
  EXPECT_EQ(restart().password(), "s3cret");

  state->setPassword("");
  EXPECT_EQ(state->password(), "");
  EXPECT_EQ(restart().password(), "");
}

TEST_F(StoredPasswords, OfPlayerAndStaffAreSeparate) {
  state->setPassword("s3cret");

  EXPECT_EQ(restart().adminPassword(), "");
}

TEST_F(StoredPasswords, AreSeparateForEachWindow) {
  store("s3cret");

  setenv("DROSKANS_WINDOW", "2", 1);  // the game in the second window
  EXPECT_EQ(restart().password(), "");
  store("0ther");
  store("");  // deletes only the password of this window

  unsetenv("DROSKANS_WINDOW");  // the game in the first window again
  EXPECT_EQ(restart().password(), "s3cret");
}

TEST_F(StoredPasswords, AreSeparateForEachHost) {
  store("s3cret");

  AppInfo::init({.contentUrl = "https://isles.example/"});
  EXPECT_EQ(restart().password(), "");
  store("0ther");
  store("");  // deletes only the password for this host

  AppInfo::init({});
  EXPECT_EQ(restart().password(), "s3cret");
}

TEST_F(StoredPasswords, ReplacePlainTextInOldSettings) {
  restartWith(R"({"ADMIN_PASSWORD": "0ld", "LOGINS": 4})");

  EXPECT_EQ(state->adminPassword(), "0ld");
  // The password has moved to the service and must be gone from the file, while other settings
  // such as the logins stay.
  EXPECT_EQ(Files::read(file).find("0ld"), std::string::npos);
  EXPECT_EQ(restart().adminPassword(), "0ld");
  EXPECT_EQ(state->logins(), 4);
}

TEST_F(Settings, ForgetPasswordAtRestartWithoutService) {
  // The fixture attaches no service, so the password is only kept in memory.
  restart().setPassword("s3cret");
  EXPECT_EQ(state->password(), "s3cret");

  EXPECT_EQ(restart().password(), "");
}

// A credential service that returns "old" for each password, but only once it is allowed to answer.
struct SlowService {
  static std::string load(const std::string&) {
    // Blocks the calling thread while the flag is false, and returns at once when it is already
    // true.
    mayAnswer.wait(false);
    return "old";
  }
  static void save(const std::string&, const std::string&) {}
  static void answer() {
    // The flag must change before the waiting threads are woken, or they would go on waiting. It
    // isn't reset afterwards, so this service can be slow only once.
    mayAnswer = true;
    mayAnswer.notify_all();
  }
  static inline std::atomic<bool> mayAnswer = false;
  static constexpr Credentials::Service service{load, save};
};

TEST_F(Settings, KeepNewPasswordWhenSlowServiceReturnsOldOne) {
  Credentials::service = &SlowService::service;
  // Not created by restart, which would wait for an answer that is only allowed further below.
  SaveState settings(file);
  settings.setPassword("new");

  SlowService::answer();
  awaitService();

  // Both passwords are loaded from the service. The old one for the staff proves that the answers
  // have arrived; without this check, the next one could pass too early.
  ASSERT_EQ(settings.adminPassword(), "old") << "the service hasn't answered";
  EXPECT_EQ(settings.password(), "new");
}

// Records the passwords that are stored. It already contains "s3cret".
struct RecordingService {
  static std::string load(const std::string&) { return "s3cret"; }
  static void save(const std::string&, const std::string& password) { stored.push_back(password); }
  static inline std::vector<std::string> stored;
  static constexpr Credentials::Service service{load, save};
};

struct RecordedPasswords : Settings {
  RecordedPasswords() {
    // The list is static and would still contain the passwords of an earlier test.
    RecordingService::stored.clear();
    Credentials::service = &RecordingService::service;
    restart();
  }
  // Sets these passwords, and returns those that the game has stored.
  std::vector<std::string> storedOf(std::initializer_list<const char*> passwords) {
    for (const char* password : passwords) state->setPassword(password);
    // The list is filled in the background, so it is complete only after the wait.
    awaitService();
    return RecordingService::stored;
  }
};

// Some players must allow each access to the credential service.
TEST_F(RecordedPasswords, AreOnlyStoredWhenTheyChange) {
  // The first password equals the loaded one and the third repeats the second, so only one is
  // stored.
  EXPECT_EQ(storedOf({"s3cret", "other", "other"}), std::vector<std::string>{"other"});
}

TEST_F(RecordedPasswords, AreDeletedByEachEmptyOne) {
  // Deleting isn't skipped as a repetition: the second empty password reaches the service as well.
  EXPECT_EQ(storedOf({"", ""}), (std::vector<std::string>{"", ""}));
}

TEST_F(Settings, KeepIdOfThisDevice) {
  // The first call creates the ID and keeps it in the settings, so after a restart the same one
  // must come back.
  const std::string id = AppInfo::getLocalID(restart());

  EXPECT_NE(id.find('-'), std::string::npos);
  EXPECT_NE(id.front(), '-');
  EXPECT_EQ(AppInfo::getLocalID(restart()), id);
}
