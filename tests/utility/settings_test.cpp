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
extern "C" const char* __lsan_default_suppressions() {
  return "leak:g_malloc\nleak:libfontconfig\n";
}

namespace {

class Settings : public ::testing::Test {
 protected:
  Settings() { std::filesystem::remove_all(folder); }
  ~Settings() override {
    awaitService();
    Credentials::service = nullptr;
    std::filesystem::remove_all(folder);
  }

  static void awaitService() {
    while (Credentials::busy()) std::this_thread::yield();
  }

  // Reads the settings again, as after a restart of the game.
  SaveState& restart() {
    state = std::make_unique<SaveState>(file);
    awaitService();
    return *state;
  }
  SaveState& restartWith(const std::string& content) {
    std::filesystem::create_directories(folder + "/zembo");
    std::ofstream(file) << content;
    return restart();
  }

  const std::string folder = ::testing::TempDir() + "settings" + std::to_string(getpid()),
                    file = folder + "/zembo/local";
  std::unique_ptr<SaveState> state;
};

}  // namespace

TEST_F(Settings, HaveDefaultsWithoutFile) {
  SaveState& fresh = restart();

  EXPECT_EQ(fresh.musicVolume(), 25);
  EXPECT_TRUE(fresh.battleMessages() && fresh.persistentChat() && fresh.notificationEnergy());
  EXPECT_FALSE(fresh.autoPlay() || fresh.has("AUTO_PLAY"));
  EXPECT_EQ(fresh.graphics(), "medium");
  EXPECT_EQ(fresh.email() + fresh.lastPlayerID(), "");
  EXPECT_EQ(fresh.getChallengeDifficulty(7), 1);
  EXPECT_EQ(fresh.getGuildZoneDifficulty(7), 0);
  EXPECT_TRUE(std::isnan(fresh.checkRated7Days()));
}

TEST_F(Settings, SurviveRestart) {
  restart().setMusicVolume(0);
  state->setBattleMessages(false);
  state->setEmail("\"a\\b\"\n\u00e4@c,");
  state->setCheckRated7Days(1e9 / 3);
  state->setGuildZoneDifficulty(3, 2);
  state->setChallengeDifficulty(2, 3);
  state->setDisabledSlot(2, true);
  state->addSeenBundles(7);
  state->setGraphics("best");

  restart();

  EXPECT_EQ(state->musicVolume(), 0);
  EXPECT_FALSE(state->battleMessages());
  EXPECT_EQ(state->email(), "\"a\\b\"\n\u00e4@c,");
  EXPECT_EQ(state->checkRated7Days(), 1e9 / 3);
  EXPECT_EQ(state->getGuildZoneDifficulty(3), 2);
  EXPECT_EQ(state->getChallengeDifficulty(2), 3);
  EXPECT_EQ(state->disabledSlots(), (std::vector{false, false, true}));
  EXPECT_EQ(state->getSeenBundles(), std::vector{7});
  EXPECT_EQ(state->graphics(), "best");
}

TEST_F(Settings, ReplaceInvalidCharacters) {
  restart().setEmail("a\xff@c");

  EXPECT_EQ(restart().email(), "a\uFFFD@c");
}

TEST_F(Settings, FillSkippedEntriesOfListsWithDefaults) {
  restart().setGuildZoneDifficulty(3, 2);
  state->setChallengeDifficulty(2, 3);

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
  std::filesystem::remove(file);

  state->setMusicVolume(0);

  EXPECT_FALSE(std::filesystem::exists(file));
}

// All ports of this machine count as the same host.
TEST_F(Settings, AreSeparateForEachHost) {
  setenv("XDG_DATA_HOME", folder.c_str(), 1);
  const auto emailOf = [](const char* host) {
    AppInfo::init({.contentUrl = host});
    return SaveState().email();
  };
  AppInfo::init({.contentUrl = "http://127.0.0.1:40123/"});
  SaveState().setEmail("me@isles.example");

  EXPECT_EQ(emailOf("http://localhost:40124/"), "me@isles.example");
  EXPECT_EQ(emailOf("https://isles.example/"), "");

  AppInfo::init({});
  unsetenv("XDG_DATA_HOME");
}

TEST_F(Settings, StartAgainNextToDamagedFile) {
  restart().setEmail("me@isles.example");
  const std::string half = Files::read(file).substr(0, 20);

  restartWith(half).setMusicVolume(70);

  EXPECT_EQ(state->email(), "");
  EXPECT_EQ(restart().musicVolume(), 70);
  EXPECT_EQ(Files::read(file + ".damaged"), half);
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
    std::filesystem::permissions(file_, std::filesystem::perms::none);
    if (user_ != 0) return;
    // Root can read any file, so continue as another user, who owns it.
    constexpr uid_t nobody = 65534;
    for (const std::filesystem::path& path : {file_.parent_path(), file_})
      EXPECT_EQ(chown(path.c_str(), nobody, 0), 0);
    EXPECT_EQ(seteuid(nobody), 0);
  }
  ~Unreadable() {
    EXPECT_EQ(seteuid(user_), 0);
    std::filesystem::permissions(file_, std::filesystem::perms::owner_read);
  }

 private:
  const std::filesystem::path file_;
  const uid_t user_ = geteuid();
};

TEST_F(Settings, DoNotOverwriteUnreadableFile) {
  restart().setEmail("me@isles.example");
  {
    const Unreadable guard(file);
    restart().setMusicVolume(70);
    EXPECT_EQ(state->musicVolume(), 70);
  }

  EXPECT_EQ(restart().email(), "me@isles.example");
}

TEST_F(Settings, ConvertValuesOfOtherTypes) {
  restartWith(R"({
      "MUSIC_VOLUME": "70", "SOUND_VOLUME": [1], "AUTO_PLAY": 1, "RATED": "", "EMAIL": 5,
      "USERNAME": false, "BUNDLES": ["3", 4.7, null, 1e300], "DISABLED_SLOTS": [0, 2, "x"],
      "CHALLENGE_DIFFICULTIES": 3, "FULLSCREEN": null})");

  EXPECT_EQ(state->musicVolume(), 70);
  EXPECT_EQ(state->soundVolume(), 0);
  EXPECT_TRUE(state->autoPlay());
  EXPECT_FALSE(state->rated());
  EXPECT_FALSE(state->fullscreen());
  EXPECT_EQ(state->email(), "5");
  EXPECT_EQ(state->userName(), "");
  EXPECT_EQ(state->getSeenBundles(), (std::vector{3, 4, 0, 2147483647}));
  EXPECT_EQ(state->disabledSlots(), (std::vector{false, true, true}));
  EXPECT_EQ(state->getChallengeDifficulty(0), 1);
}

TEST_F(Settings, IgnoreAbsurdIdsInLists) {
  constexpr int absurd = 2'000'000'000;
  restart().setGuildZoneDifficulty(-1, 2);
  state->setChallengeDifficulty(absurd, 2);

  EXPECT_EQ(state->getChallengeDifficulty(absurd), 1);
}

TEST_F(Settings, ApplyEvenIfFileCannotBeWritten) {
  std::string error;
  catchErrors([&error](const std::exception& e) { error = e.what(); });
  SaveState state("/dev/null/settings");

  state.setMusicVolume(70);

  catchErrors({});
  EXPECT_EQ(state.musicVolume(), 70);
  EXPECT_NE(error, "");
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
    Credentials::service = &Credentials::SYSTEM;
  }
  ~StoredPasswords() override {
    AppInfo::init({});
    unsetenv("DROSKANS_WINDOW");
    restart().setPassword("");
    state->setAdminPassword("");
    awaitService();
  }
};

TEST_F(StoredPasswords, SurviveRestartUntilTheyAreDeleted) {
  restart().setPassword("s3cret");
  EXPECT_EQ(restart().password(), "s3cret");
  EXPECT_EQ(state->adminPassword(), "");

  state->setPassword("");

  EXPECT_EQ(state->password(), "");
  EXPECT_EQ(restart().password(), "");
}

TEST_F(StoredPasswords, AreSeparateForEachWindow) {
  restart().setPassword("s3cret");
  awaitService();
  setenv("DROSKANS_WINDOW", "2", 1);
  EXPECT_EQ(restart().password(), "");

  state->setPassword("0ther");
  EXPECT_EQ(restart().password(), "0ther");
  state->setPassword("");
  awaitService();

  unsetenv("DROSKANS_WINDOW");
  EXPECT_EQ(restart().password(), "s3cret");
}

TEST_F(StoredPasswords, AreSeparateForEachHost) {
  restart().setPassword("s3cret");
  awaitService();
  AppInfo::init({.contentUrl = "https://isles.example/"});
  EXPECT_EQ(restart().password(), "");

  state->setPassword("0ther");
  state->setPassword("");
  awaitService();

  AppInfo::init({});
  EXPECT_EQ(restart().password(), "s3cret");
}

TEST_F(StoredPasswords, ReplacePlainTextInOldSettings) {
  restartWith(R"({"ADMIN_PASSWORD": "0ld", "LOGINS": 4})");

  EXPECT_EQ(state->adminPassword(), "0ld");
  EXPECT_EQ(Files::read(file).find("0ld"), std::string::npos);
  EXPECT_EQ(restart().adminPassword(), "0ld");
  EXPECT_EQ(state->logins(), 4);
}

TEST_F(Settings, ForgetPasswordAtRestartWithoutService) {
  restart().setPassword("s3cret");
  EXPECT_EQ(state->password(), "s3cret");

  EXPECT_EQ(restart().password(), "");
}

TEST_F(Settings, KeepNewPasswordWhenSlowServiceReturnsOldOne) {
  static std::atomic<bool> answers;
  static const Credentials::Service slow{[](const std::string&) {
                                           answers.wait(false);
                                           return std::string("old");
                                         },
                                         [](const std::string&, const std::string&) {}};
  Credentials::service = &slow;
  SaveState waiting(file);
  EXPECT_EQ(waiting.password(), "");
  waiting.setPassword("new");

  answers = true;
  answers.notify_all();
  awaitService();

  EXPECT_EQ(waiting.password(), "new");
  EXPECT_EQ(waiting.adminPassword(), "old");
}

// Some players must allow each access to the credential service.
TEST_F(Settings, StorePasswordOnlyWhenItChangesOrIsDeleted) {
  static std::vector<std::string> stored;
  stored.clear();
  static const Credentials::Service service{
      [](const std::string&) { return std::string("s3cret"); },
      [](const std::string&, const std::string& password) { stored.push_back(password); }};
  Credentials::service = &service;
  restart();

  for (const char* password : {"s3cret", "other", "other", "", ""}) state->setPassword(password);
  awaitService();

  EXPECT_EQ(stored, (std::vector<std::string>{"other", "", ""}));
}

TEST_F(Settings, KeepIdOfThisDevice) {
  const std::string id = AppInfo::getLocalID(restart());

  EXPECT_NE(id.find('-'), std::string::npos);
  EXPECT_NE(id.front(), '-');
  EXPECT_EQ(AppInfo::getLocalID(restart()), id);
}
