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

TEST_F(Settings, NewFileHasDefaults) {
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

TEST_F(Settings, ChangesSurviveRestart) {
  restart().setMusicVolume(0);
  state->setBattleMessages(false);
  state->setEmail("\"a\\b\"\n\u00e4\xff@c,");
  state->setCheckRated7Days(1e9 / 3);
  state->setGuildZoneDifficulty(3, 2);
  state->setChallengeDifficulty(2, 3);
  state->setDisabledSlot(2, true);
  state->addSeenBundles(7);
  state->addSeenBundles(7);
  state->setGraphics("best");
  state->setGraphics("Best");

  restart();
  EXPECT_EQ(state->musicVolume(), 0);
  EXPECT_FALSE(state->battleMessages());
  EXPECT_EQ(state->email(), "\"a\\b\"\n\u00e4\uFFFD@c,");
  EXPECT_EQ(state->checkRated7Days(), 1e9 / 3);
  EXPECT_EQ(state->loadIntegers("GUIlD_ZONE_DIFFICULTIES"), (std::vector{0, 0, 0, 2}));
  EXPECT_EQ(state->loadIntegers("CHALLENGE_DIFFICULTIES"), (std::vector{1, 1, 3}));
  EXPECT_EQ(state->getChallengeDifficulty(5), 1);
  EXPECT_EQ(state->disabledSlots(), (std::vector{false, false, true}));
  EXPECT_FALSE(state->slotIsDisabled(-1) || state->slotIsDisabled(10));
  EXPECT_EQ(state->getSeenBundles(), std::vector{7});
  EXPECT_EQ(state->graphics(), "best");

  std::filesystem::remove(file);
  state->setMusicVolume(0);
  EXPECT_FALSE(std::filesystem::exists(file)) << "an unchanged value must not be saved";
}

TEST_F(Settings, EachHostHasItsOwnFile) {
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

TEST_F(Settings, DamagedFileIsSetAside) {
  restart().setEmail("me@isles.example");
  const std::string half = Files::read(file).substr(0, 20);
  restartWith(half).setMusicVolume(70);
  EXPECT_EQ(state->email(), "");
  EXPECT_EQ(restart().musicVolume(), 70);
  EXPECT_EQ(Files::read(file + ".damaged"), half);
}

TEST_F(Settings, LayoutOfFileDoesNotMatter) {
  restartWith(R"({"EMAIL": "me@isles.example", "MUSIC_VOLUME": 70})");
  EXPECT_EQ(state->email(), "me@isles.example");
  EXPECT_EQ(state->musicVolume(), 70);
}

TEST_F(Settings, UnreadableFileIsNotOverwritten) {
  namespace fs = std::filesystem;
  restart().setEmail("me@isles.example");
  fs::permissions(file, fs::perms::none);
  const uid_t user = geteuid();
  constexpr uid_t nobody = 65534;
  if (user == 0)  // root can read any file
    for (const fs::path& path : {fs::path(file).parent_path(), fs::path(file)})
      ASSERT_EQ(chown(path.c_str(), nobody, 0), 0);
  ASSERT_EQ(seteuid(user == 0 ? nobody : user), 0);
  restart().setMusicVolume(70);
  EXPECT_EQ(state->musicVolume(), 70);
  ASSERT_EQ(seteuid(user), 0);
  fs::permissions(file, fs::perms::owner_read);
  EXPECT_EQ(restart().email(), "me@isles.example");
}

TEST_F(Settings, OddValuesAreConverted) {
  restartWith(
      "{\n\"MUSIC_VOLUME\": \"70\",\n\"SOUND_VOLUME\": [1],\n\"AUTO_PLAY\": 1,\n\"RATED\": \"\",\n"
      "\"EMAIL\": 5,\n\"USERNAME\": false,\n\"BUNDLES\": [\"3\", 4.7, null, 1e300],\n"
      "\"DISABLED_SLOTS\": [0, 2, \"x\"],\n\"CHALLENGE_DIFFICULTIES\": 3,\n"
      "\"FULLSCREEN\": null\n}\n");
  EXPECT_EQ(state->musicVolume(), 70);
  EXPECT_EQ(state->soundVolume(), 0);
  EXPECT_TRUE(state->autoPlay());
  EXPECT_FALSE(state->rated() || state->fullscreen());
  EXPECT_EQ(state->email(), "5");
  EXPECT_EQ(state->userName(), "");
  EXPECT_EQ(state->getSeenBundles(), (std::vector{3, 4, 0, 2147483647}));
  EXPECT_EQ(state->disabledSlots(), (std::vector{false, true, true}));
  EXPECT_EQ(state->getChallengeDifficulty(0), 1);
  state->setGuildZoneDifficulty(-1, 2);
  state->setChallengeDifficulty(2000000000, 2);
  EXPECT_EQ(state->getChallengeDifficulty(2000000000), 1);
}

TEST_F(Settings, ChangesApplyEvenIfFileCannotBeWritten) {
  std::string error;
  catchErrors([&error](const std::exception& e) { error = e.what(); });
  SaveState state("/dev/null/settings");
  state.setMusicVolume(70);
  catchErrors({});
  EXPECT_EQ(state.musicVolume(), 70);
  EXPECT_NE(error, "");
}

// The SECRET_ variables make the credential service store its passwords in an encrypted file.
TEST_F(Settings, PasswordsAreNeverStoredInFile) {
  std::filesystem::create_directories(folder);
  setenv("SECRET_BACKEND", "file", 1);
  setenv("SECRET_FILE_TEST_PATH", (folder + "/keyring").c_str(), 1);
  setenv("SECRET_FILE_TEST_PASSWORD", "test", 1);
  Credentials::service = &Credentials::SYSTEM;

  restart().setPassword("s3cret");
  EXPECT_EQ(restart().password(), "s3cret");
  EXPECT_EQ(state->adminPassword(), "");

  // Each window has its own stored password.
  setenv("DROSKANS_WINDOW", "2", 1);
  EXPECT_EQ(restart().password(), "");
  state->setPassword("0ther");
  EXPECT_EQ(restart().password(), "0ther");
  state->setPassword("");
  awaitService();
  unsetenv("DROSKANS_WINDOW");
  EXPECT_EQ(restart().password(), "s3cret");

  // Each host has its own stored password.
  AppInfo::init({.contentUrl = "https://isles.example/"});
  EXPECT_EQ(restart().password(), "");
  state->setPassword("0ther");
  state->setPassword("");
  awaitService();
  AppInfo::init({});
  EXPECT_EQ(restart().password(), "s3cret");

  state->setPassword("");
  EXPECT_EQ(state->password(), "");

  // A plain-text password in an old settings file moves to the credential service.
  restartWith("{\n\"ADMIN_PASSWORD\": \"0ld\",\n\"LOGINS\": 4\n}\n");
  EXPECT_EQ(state->adminPassword(), "0ld");
  EXPECT_EQ(Files::read(file).find("0ld"), std::string::npos);
  EXPECT_EQ(restart().adminPassword(), "0ld");
  EXPECT_EQ(state->logins(), 4);
}

TEST_F(Settings, PasswordLastsForRunWithoutWorkingService) {
  restart().setPassword("s3cret");
  EXPECT_EQ(state->password(), "s3cret");
  EXPECT_EQ(restart().password(), "");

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
TEST_F(Settings, KnownPasswordIsNotStoredAgain) {
  static std::string stored;
  stored.clear();
  static const Credentials::Service service{
      [](const std::string&) { return std::string("s3cret"); },
      [](const std::string&, const std::string& password) { stored += password + ","; }};
  Credentials::service = &service;
  restart();
  for (const char* password : {"s3cret", "other", "other", "", ""}) state->setPassword(password);
  awaitService();
  EXPECT_EQ(stored, "other,,,");
}

TEST_F(Settings, LocalIdIsCreatedOnce) {
  const std::string id = AppInfo::getLocalID(restart());
  EXPECT_GE(id.find('-'), 1u);
  EXPECT_EQ(AppInfo::getLocalID(restart()), id);
}
