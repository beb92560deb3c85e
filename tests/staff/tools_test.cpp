#include "es/EsConstants.h"
#include "model/mail/InboxMessageData.h"
#include "model/utility/Conversions.h"
#include "runtime/device/Device.h"
#include "runtime/storage/Files.h"
#include "tests/SharedServer.h"
#include "ui/dialog/DialogManager.h"

namespace fs = std::filesystem;

namespace {

struct StaffTools : SharedServer {
  void openConsole() {
    game.login("staff");
    game.key("F11");
    play({"fill passwordTxt $adminPassword"});
    game.key("ENTER");
  }

  // Saves a data file, and returns its path.
  static std::string saveBook(const std::string& text) {
    const fs::path folder = testing::TempDir() + "upload" + std::to_string(getpid());
    fs::create_directories(folder);
    const fs::path book = folder / "ConsumableBook.xml";
    Files::write(book, text);
    return book;
  }
  // Adds a file to the open upload window.
  void addFile(const std::string& path) { play({"device pick " + path, "click addBtn"}); }
};

TEST_F(StaffTools, ConsoleOpensOnlyOnce) {
  openConsole();
  game.expect("AdminWindow");

  game.key("F11");
  game.click("AdminWindow/closeBtn");

  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(StaffTools, MissingFileDialogShowsError) {
  play({"restart files=none"});
  openConsole();

  game.click("uploadBtn");
  game.click("addBtn");

  dismiss("No file dialog");
}

TEST_F(StaffTools, LiveGameAsksBeforeUpload) {
  play({"restart live=true"});
  openConsole();
  game.click("uploadBtn");
  addFile("tests/staff/ConsumableBook.xml");
  game.expect("AdminUploadTile");
  const auto before = game.server().data.batch();

  game.click("AdminUploadWindow/uploadBtn");
  game.expect("RevampedDialogWindow", "upload to live?");
  game.click("noBtn");
  game.wait(1000);

  game.expect("AdminUploadTile");  // the window is still open
  EXPECT_TRUE(game.server().data.batch() == before);
}

TEST_F(StaffTools, FileWithContentAfterRootElementIsRejected) {
  openConsole();
  game.click("uploadBtn");

  for (const std::string extraContent : {"<consumable id='4'/>", "id='4'/>"}) {
    addFile(saveBook("<data/>\n" + extraContent));
    dismiss("not properly formatted");
  }
}

// Has a server of its own, because an upload changes the game data.
struct StaffUpload : StaffTools {};

// The upload leaves out what is before and after the root element.
TEST_F(StaffUpload, SendsRootElementWithAllItsSpaces) {
  const std::string rootElement = "<data><b>two</b> <i>words</i></data>";
  const std::string byteOrderMark = "\uFEFF";
  openConsole();
  game.click("uploadBtn");
  addFile(saveBook(byteOrderMark + "<?xml version='1.0'?>\n" + rootElement + "\n"));
  game.expect("AdminUploadTile");

  game.click("AdminUploadWindow/uploadBtn");
  game.gone("AdminUploadWindow");

  const auto files = game.server().data.batch();
  const auto nameOf = [](const auto& file) { return file.at(EsConstants::XML_NAME); };
  const auto uploaded = std::ranges::find(files, "ConsumableBook.xml", nameOf);
  ASSERT_NE(uploaded, files.end());
  EXPECT_EQ(Util::uncompressString(uploaded->at(EsConstants::XML_DATA).get_binary()), rootElement);
}

// Links with a slash or "http" are web addresses. All others lead to a page or a quest.
TEST_F(StaffTools, LinkDeterminesMailType) {
  openConsole();
  game.click("AdminWindow/mailBtn");
  play({"fill MailAdminWindow/playerIDTxt K100002", "fill MailAdminWindow/messageTxt Hi"});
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
  // The program waits until zenity.go exists. Then it prints a path that ends with its argument. It
  // also stops when the test has deleted it.
  Files::write(folder / "zenity",
               "#!/bin/sh\n"
               "until [ -e \"$0.go\" ] || [ ! -e \"$0\" ]; do :; done\n"
               "echo \"/my files/$2\"\n");
  fs::permissions(folder / "zenity", fs::perms::owner_all);
  const Ref<FileChooser> chooser = findChooser();
  ASSERT_TRUE(chooser);

  const std::string filter = "*.xml; x";  // a shell would take "x" for another command
  std::string chosen;
  chooser->choose(filter, chooser, [&](const std::string& file) { chosen = file; });
  Loop::step(1000);
  EXPECT_EQ(chosen, "");  // the program is still running, but the loop has returned

  Files::write(folder / "zenity.go", "");
  const auto hasChosen = [&] {
    Loop::step(100);
    return !chosen.empty();
  };
  EXPECT_TRUE(until(hasChosen));
  EXPECT_EQ(chosen, "/my files/--file-filter=" + filter);
}

}  // namespace
