#include "runtime/device/FileChooser.h"

#include <csignal>
#include <glib-unix.h>
#include <stdexcept>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>
#include <vector>

#include "runtime/core/Loop.h"

namespace {

// A file dialog that is shown by another program, which prints the chosen path.
class DialogProgram : public FileChooser {
 public:
  // `command` is the program with its arguments. The file pattern is appended to the last argument.
  explicit DialogProgram(std::vector<std::string> command) : command_(std::move(command)) {}
  ~DialogProgram() override { end(); }

  void choose(const std::string& pattern, const Object* owner, Chosen chosen) override {
    const bool isOpen = process_ != 0;
    if (isOpen) return;

    start(pattern);
    watch_ = Timer::every(100, this, [this, owner = Bond(owner), chosen = std::move(chosen)] {
      if (owner.alive())
        watch(chosen);
      else
        end();
    });
  }

 private:
  // Calls `chosen` if the dialog has been closed with a file.
  void watch(const Chosen& chosen) {
    if (!readToEnd()) return;
    end();
    if (printed_.ends_with('\n')) printed_.pop_back();
    if (!printed_.empty()) chosen(printed_);
  }

  void start(const std::string& pattern) {
    std::vector<std::string> words = command_;
    words.back() += pattern;
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);

    // Only the output is redirected. Everything else is inherited from the game.
    const bool started =
        g_spawn_async_with_pipes(nullptr, arguments.data(), nullptr, G_SPAWN_DO_NOT_REAP_CHILD,
                                 nullptr, nullptr, &process_, nullptr, &output_, nullptr, nullptr);
    if (!started) throw std::runtime_error(words[0] + " could not be started");

    g_unix_set_fd_nonblocking(output_, true, nullptr);
    printed_.clear();
  }

  // Reads the available output. Returns true at the end of the output.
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
    waitpid(process_, nullptr, 0);
    process_ = 0;
    close(output_);
  }

  const std::vector<std::string> command_;
  pid_t process_ = 0;  // 0 if no dialog is open
  int output_ = -1;
  std::string printed_;
  Ref<Timer> watch_;
};

}  // namespace

Ref<FileChooser> FileChooser::ofDesktop() {
  // DialogProgram appends the file pattern to the last argument.
  std::vector<std::string> commands[] = {{"zenity", "--file-selection", "--file-filter="},
                                         {"kdialog", "--getopenfilename", ".", ""},
                                         {"yad", "--file", "--file-filter="}};
  for (std::vector<std::string>& command : commands) {
    g_autofree char* program = g_find_program_in_path(command[0].c_str());
    if (!program) continue;
    command[0] = program;
    return make<DialogProgram>(command);
  }
  return nullptr;
}
