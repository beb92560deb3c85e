#include "es/EsConstants.h"
#include "model/mail/InboxMessageData.h"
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
  // Adds a file to the open upload window.
  // Returns the path of a file with the right name, in a folder that no other test uses.
  static std::string newBookIn(const char* folder) {
    const std::filesystem::path path = testing::TempDir() + folder;
    std::filesystem::create_directories(path);
    return path / "ConsumableBook.xml";
  }
  void addFile(const std::string& path) { play({"device pick " + path, "click addBtn"}); }
};

TEST_F(StaffTools, ConsoleOpensOnlyOnce) {
  openConsole();
  play({"expect AdminWindow"});

  play({"key F11", "click AdminWindow/closeBtn"});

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
  play({"click uploadBtn"});
  addFile("tests/staff/ConsumableBook.xml");
  play({"expect AdminUploadTile"});
  const auto before = game.server().data.batch();

  play({"click AdminUploadWindow/uploadBtn", "expect RevampedDialogWindow upload to live?",
        "click noBtn", "wait 1000"});

  play({"expect AdminUploadTile"});  // the window is still open
  EXPECT_TRUE(game.server().data.batch() == before);
}

TEST_F(StaffTools, FileWithContentAfterRootElementIsRejected) {
  const std::string path = newBookIn("extraContent");
  openConsole();
  play({"click uploadBtn"});

  for (const char* extraContent : {"<consumable id='4'/>", "id='4'/>"}) {
    Files::write(path, "<data/>\n" + std::string(extraContent));
    addFile(path);
    dismiss("not properly formatted");
  }
}

TEST_F(StaffTools, UploadSendsRootElementWithAllItsSpaces) {
  const std::string path = newBookIn("rootElement");
  const std::string rootElement = "<data><b>two</b> <i>words</i></data>";
  const std::string byteOrderMark = "\uFEFF";
  Files::write(path, byteOrderMark + "<?xml version='1.0'?>\n" + rootElement + "\n");
  openConsole();
  play({"click uploadBtn"});
  addFile(path);

  play({"expect AdminUploadTile", "click AdminUploadWindow/uploadBtn", "gone AdminUploadWindow"});

  const auto files = game.server().data.batch();
  const auto nameOf = [](const auto& file) { return file.at(EsConstants::XML_NAME); };
  const auto uploaded = std::ranges::find(files, "ConsumableBook.xml", nameOf);
  ASSERT_NE(uploaded, files.end());
  EXPECT_EQ(Util::uncompressString(uploaded->at(EsConstants::XML_DATA).get_binary()), rootElement);
}

TEST_F(StaffTools, LinkDeterminesMailType) {
  openConsole();
  play({"click AdminWindow/mailBtn", "fill MailAdminWindow/playerIDTxt K100002",
        "fill MailAdminWindow/messageTxt Hi"});
  const struct {
    std::string link;
    int mailType;
  } cases[] = {{"shop", InboxMessageData::MESSAGE_GO_NOW},
               {"a/b", InboxMessageData::MESSAGE_READ_MORE},
               {"xhttp", InboxMessageData::MESSAGE_READ_MORE},
               {"HTTP", InboxMessageData::MESSAGE_GO_NOW}};

  int templateId = 0;  // each mail creates a template with the next id
  for (const auto& [link, mailType] : cases) {
    play({"fill goNowTxt " + link, "click saveBtn"});
    dismiss("sent successfully");

    ++templateId;
    const auto& mail = *game.server().accounts.shelf("mailTemplates").find(templateId);
    EXPECT_EQ(mail.at(EsConstants::MESSAGE_TYPE), mailType) << link;
  }
}

// Looks for the programs that show file dialogs in an empty folder.
struct DesktopFileChooser : testing::Test {
  DesktopFileChooser() { fs::create_directories(folder); }
  ~DesktopFileChooser() override { fs::remove_all(folder); }

  Ref<FileChooser> findChooser() const {
    const std::string path = std::getenv("PATH");
    setenv("PATH", folder.c_str(), true);
    const Ref<FileChooser> chooser = FileChooser::ofDesktop();
    setenv("PATH", path.c_str(), true);
    return chooser;
  }

  const fs::path folder = testing::TempDir() + "programs" + std::to_string(getpid());
};

TEST_F(DesktopFileChooser, IsMissingWithoutExternalProgram) { EXPECT_FALSE(findChooser()); }

TEST_F(DesktopFileChooser, RunsExternalProgramWithoutBlockingLoop) {
  // The program waits until zenity.go exists. Then it prints a path that ends with its argument.
  Files::write(folder / "zenity",
               "#!/bin/sh\n"
               "until [ -e \"$0.go\" ]; do :; done\n"
               "echo \"/my files/$2\"\n");
  fs::permissions(folder / "zenity", fs::perms::owner_all);
  const Ref<FileChooser> chooser = findChooser();
  ASSERT_TRUE(chooser);

  std::string chosen;
  chooser->choose("*.xml; x", chooser, [&](const std::string& file) { chosen = file; });
  Loop::step(1000);
  EXPECT_EQ(chosen, "");  // the program is still running, but the loop has returned

  Files::write(folder / "zenity.go", "");
  const auto hasChosen = [&] {
    Loop::step(100);
    return !chosen.empty();
  };
  EXPECT_TRUE(until(hasChosen));
  EXPECT_EQ(chosen, "/my files/--file-filter=*.xml; x");
}

}  // namespace
