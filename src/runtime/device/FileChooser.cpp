#include "runtime/device/FileChooser.h"

#include <csignal>
#include <fcntl.h>
#include <spawn.h>
#include <sstream>
#include <stdexcept>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>
#include <vector>

#include "runtime/core/Loop.h"

namespace {

// Empty for a program that is not installed.
std::string locate(const std::string& program) {
  const char* path = std::getenv("PATH");
  std::istringstream folders(path ? path : "");
  for (std::string folder; std::getline(folders, folder, ':');)
    if (folder.starts_with('/') && access((folder + "/" + program).c_str(), X_OK) == 0)
      return folder + "/" + program;
  return "";
}

// A program that shows the dialog and prints the path. No shell sees its arguments.
class DialogProgram : public FileChooser {
 public:
  // The pattern completes the last word of the command.
  explicit DialogProgram(std::vector<std::string> command) : command_(std::move(command)) {}
  ~DialogProgram() override { end(); }

  void choose(const std::string& pattern, const Object* owner, Chosen chosen) override {
    if (process_) return;
    start(pattern);
    watch_ = Timer::every(100, this, [this, owner = Bond(owner), chosen = std::move(chosen)] {
      if (!owner.alive()) return end();
      if (!readToEnd()) return;
      end();
      if (printed_.ends_with('\n')) printed_.pop_back();
      if (!printed_.empty()) chosen(printed_);
    });
  }

 private:
  void start(const std::string& pattern) {
    std::vector<std::string> words = command_;
    words.back() += pattern;
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);

    int ends[2];
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0) throw std::runtime_error("no pipe for a dialog");
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, ends[1], STDOUT_FILENO);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);  // the game's connections
    const int error =
        posix_spawn(&process_, arguments[0], &files, nullptr, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    close(ends[1]);
    output_ = ends[0];
    printed_.clear();
    if (error == 0) return;
    process_ = 0;
    close(output_);
    throw std::runtime_error(words[0] + " could not be started");
  }

  // False while the program may still print.
  bool readToEnd() {
    char piece[4096];
    const ssize_t count = read(output_, piece, sizeof piece);
    if (count > 0) printed_.append(piece, count);
    return count == 0;
  }

  void end() {
    if (!process_) return;
    watch_->stop();
    kill(process_, SIGKILL);
    waitpid(std::exchange(process_, 0), nullptr, 0);
    close(output_);
  }

  const std::vector<std::string> command_;
  pid_t process_ = 0;
  int output_ = -1;
  std::string printed_;
  Ref<Timer> watch_;
};

}  // namespace

Ref<FileChooser> FileChooser::ofDesktop() {
  std::vector<std::string> commands[] = {{"zenity", "--file-selection", "--file-filter="},
                                         {"kdialog", "--getopenfilename", ".", ""},
                                         {"yad", "--file", "--file-filter="}};
  for (std::vector<std::string>& command : commands) {
    command[0] = locate(command[0]);
    if (!command[0].empty()) return make<DialogProgram>(command);
  }
  return nullptr;
}
