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
  void openUploadWindowWith(const std::string& path) {
    openConsole();
    game.click("uploadBtn");
    addFile(path);
    game.expect("AdminUploadTile");
  }

  // Returns the text of this data file on the server.
  std::string bookOnServer() {
    for (const auto& file : game.server().data.batch())
      if (file.at(EsConstants::XML_NAME) == "ConsumableBook.xml")
        return Util::uncompressString(file.at(EsConstants::XML_DATA).get_binary());
    throw std::out_of_range("the server doesn't have this file");
  }

  void openMailWindow() {
    openConsole();
    game.click("AdminWindow/mailBtn");
    play({"fill MailAdminWindow/playerIDTxt K100002", "fill MailAdminWindow/messageTxt Hi"});
  }
  // Sends a mail with this link, and returns its type.
  int typeOfMailWith(const std::string& link) {
    play({"fill goNowTxt " + link, "click saveBtn"});
    dismiss("sent successfully");
    ++lastTemplate;
    const auto* mail = game.server().accounts.shelf("mailTemplates").find(lastTemplate);
    return mail->at(EsConstants::MESSAGE_TYPE);
  }
  int lastTemplate = 0;  // each mail creates a template with the next id
};

TEST_F(StaffTools, ConsoleOpensOnlyOnce) {
  openConsole();
  game.expect("AdminWindow");

  game.key("F11");  // usually opens the console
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
  openUploadWindowWith("tests/staff/ConsumableBook.xml");
  const std::string before = bookOnServer();

  game.click("AdminUploadWindow/uploadBtn");
  game.expect("RevampedDialogWindow", "upload to live?");
  game.click("noBtn");
  game.wait(1000);

  game.expect("AdminUploadTile");  // the window is still open
  EXPECT_EQ(bookOnServer(), before);
}

TEST_F(StaffTools, FileWithContentAfterRootElementIsRejected) {
  openConsole();
  game.click("uploadBtn");

  const std::string secondElement = "<consumable id='4'/>", restOfElement = "id='4'/>";
  for (const std::string& extraContent : {secondElement, restOfElement}) {
    addFile(saveBook("<data/>\n" + extraContent));
    dismiss("not properly formatted");
  }
}

// Has a server of its own, because an upload changes the game data.
struct StaffUpload : StaffTools {
  void uploadBook(const std::string& text) {
    openUploadWindowWith(saveBook(text));
    game.click("AdminUploadWindow/uploadBtn");
    game.gone("AdminUploadWindow");
  }
};

TEST_F(StaffUpload, SendsOnlyRootElementButWithAllItsSpaces) {
  const std::string rootElement = "<data><b>two</b> <i>words</i></data>";
  const std::string byteOrderMark = "\uFEFF";

  uploadBook(byteOrderMark + "<?xml version='1.0'?>\n" + rootElement + "\n");

  EXPECT_EQ(bookOnServer(), rootElement);
}

// Links with a slash or "http" are web addresses. All others lead to a page or a quest.
TEST_F(StaffTools, LinkDeterminesMailType) {
  openMailWindow();

  EXPECT_EQ(typeOfMailWith("a/b"), InboxMessageData::MESSAGE_READ_MORE);
  EXPECT_EQ(typeOfMailWith("http:news"), InboxMessageData::MESSAGE_READ_MORE);
  EXPECT_EQ(typeOfMailWith("shop"), InboxMessageData::MESSAGE_GO_NOW);
}

// Looks for the programs that show file dialogs in an empty folder. A test can put a shell script
// there.
struct DesktopFileChooser : testing::Test {
  DesktopFileChooser() { fs::create_directories(folder); }
  ~DesktopFileChooser() override { fs::remove_all(folder); }

  void installProgram(const std::string& script) const {
    Files::write(folder / "zenity", "#!/bin/sh\n" + script + "\n");
    fs::permissions(folder / "zenity", fs::perms::owner_all);
  }
  // It also stops when the test has deleted it.
  void installProgramThatWaits() const {
    installProgram(
        "until [ -e \"$0.go\" ] || [ ! -e \"$0\" ]; do :; done\n"
        "echo /book.xml");
  }
  void letProgramFinish() const { Files::write(folder / "zenity.go", ""); }

  Ref<FileChooser> findChooser() const {
    const std::string path = std::getenv("PATH");
    setenv("PATH", folder.c_str(), true);
    const Ref<FileChooser> chooser = FileChooser::ofDesktop();
    setenv("PATH", path.c_str(), true);
    return chooser;
  }
  // Starts the program. It prints the path of the chosen file.
  void choose(const std::string& filter) {
    chooser = findChooser();
    chooser->choose(filter, chooser, [this](const std::string& file) { chosen = file; });
  }
  bool waitForChoice() {
    return until([this] {
      Loop::step(100);
      return !chosen.empty();
    });
  }

  const fs::path folder = testing::TempDir() + "programs" + std::to_string(getpid());
  Ref<FileChooser> chooser;
  std::string chosen;  // the path that the game has received
};

TEST_F(DesktopFileChooser, IsMissingWithoutExternalProgram) { EXPECT_FALSE(findChooser()); }

TEST_F(DesktopFileChooser, PassesFilterAsSingleArgument) {
  const std::string printSecondArgument = "echo \"$2\"";
  installProgram(printSecondArgument);

  choose("*.xml; x");  // a shell would take "x" for another command

  EXPECT_TRUE(waitForChoice());
  EXPECT_EQ(chosen, "--file-filter=*.xml; x");
}

TEST_F(DesktopFileChooser, DoesNotBlockGameWhilePlayerChooses) {
  installProgramThatWaits();

  choose("*.xml");
  Loop::step(1000);
  EXPECT_EQ(chosen, "") << "the program is still running";

  letProgramFinish();
  EXPECT_TRUE(waitForChoice());
}

}  // namespace
