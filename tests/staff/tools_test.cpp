#include "es/EsConstants.h"
#include "model/utility/Conversions.h"
#include "runtime/device/Device.h"
#include "runtime/storage/Files.h"
#include "tests/PlayTest.h"
#include "ui/dialog/DialogManager.h"

namespace fs = std::filesystem;

namespace {

struct StaffTools : PlayTest {
  void openConsole() {
    play({"login staff", "key F11", "fill passwordTxt $adminPassword", "key ENTER"});
  }
  void upload(const std::string& path) {
    play({"click uploadBtn", "device pick " + path, "click addBtn", "expect AdminUploadTile",
          "click AdminUploadWindow/uploadBtn"});
  }
};

TEST_F(StaffTools, ConsoleOpensOnlyOnce) {
  openConsole();
  play({"expect AdminWindow", "key F11", "click AdminWindow/closeBtn"});
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(StaffTools, MissingFileDialogShowsError) {
  play({"restart files=none"});
  openConsole();
  play({"click uploadBtn", "click addBtn"});
  dismiss("No file dialog");
}

TEST_F(StaffTools, LiveGameAsksBeforeUpload) {
  play({"restart live=true"});
  openConsole();
  const auto before = game.server().data.batch();
  upload("tests/staff/ConsumableBook.xml");
  play({"expect RevampedDialogWindow upload to live?", "click noBtn", "wait 1000",
        "expect AdminUploadTile"});
  EXPECT_TRUE(game.server().data.batch() == before);
}

TEST_F(StaffTools, UploadSendsCompleteFileOrRejectsIt) {
  openConsole();
  const std::string path = testing::TempDir() + "ConsumableBook.xml";
  game.click("uploadBtn");
  for (const char* behind : {"<consumable id='4'/>", "id='4'/>"}) {
    Files::write(path, "<data/>\n" + std::string(behind));
    play({"device pick " + path, "click addBtn"});
    dismiss("not properly formatted");
  }
  const std::string text = "<data><b>two</b> <i>words</i></data>";
  Files::write(path, "\uFEFF<?xml version='1.0'?>\n" + text + "\n");
  play({"device pick " + path, "click addBtn", "expect AdminUploadTile",
        "click AdminUploadWindow/uploadBtn", "gone AdminUploadWindow"});
  const auto files = game.server().data.batch();
  const auto sent = std::ranges::find(
      files, "ConsumableBook.xml", [](const auto& file) { return file.at(EsConstants::XML_NAME); });
  EXPECT_EQ(Util::uncompressString(sent->at(EsConstants::XML_DATA).get_binary()), text);
}

TEST_F(StaffTools, LinkDeterminesMailType) {
  openConsole();
  play({"click AdminWindow/mailBtn", "fill MailAdminWindow/playerIDTxt K100002",
        "fill MailAdminWindow/messageTxt Hi"});
  int number = 0;
  for (const auto& [link, type] : {std::pair("shop", 3), {"a/b", 4}, {"xhttp", 4}, {"HTTP", 3}}) {
    play({std::string("fill goNowTxt ") + link, "click saveBtn"});
    dismiss("sent successfully");
    EXPECT_EQ(game.server().accounts.shelf("mailTemplates").find(++number)->at("mes14"), type)
        << link;
  }
}

TEST(DesktopFileChooser, RunsExternalProgramWithoutBlockingLoop) {
  const fs::path folder = testing::TempDir() + "programs" + std::to_string(getpid());
  const std::string path = std::getenv("PATH");
  setenv("PATH", folder.c_str(), 1);
  EXPECT_FALSE(FileChooser::ofDesktop());
  // The program waits for a file, which the test creates after running the loop.
  Files::write(folder / "zenity",
               "#!/bin/sh\nuntil [ -e \"$0.go\" ]; do :; done\necho \"/my files/$2\"\n");
  fs::permissions(folder / "zenity", fs::perms::owner_all);
  const Ref<FileChooser> chooser = FileChooser::ofDesktop();
  setenv("PATH", path.c_str(), 1);
  ASSERT_TRUE(chooser);

  std::string chosen;
  chooser->choose("*.xml; x", chooser, [&](const std::string& file) { chosen = file; });
  Loop::step(1000);
  EXPECT_EQ(chosen, "");
  Files::write(folder / "zenity.go", "");
  EXPECT_TRUE(until([&] {
    Loop::step(100);
    return !chosen.empty();
  }));
  EXPECT_EQ(chosen, "/my files/--file-filter=*.xml; x");
  fs::remove_all(folder);
}

}  // namespace
