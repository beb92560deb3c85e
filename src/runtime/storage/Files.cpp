#include "runtime/storage/Files.h"

#include <atomic>
#include <cstdlib>
#include <fstream>
#include <glib.h>
#include <stdexcept>

namespace fs = std::filesystem;

fs::path Files::resource(std::string_view name) {
  std::error_code error;
  fs::path folder = fs::read_symlink("/proc/self/exe", error).parent_path();
  while (!fs::exists(folder / name, error)) {
    const bool isRoot = folder == folder.parent_path();
    if (isRoot) throw std::runtime_error("a program file is missing: " + std::string(name));
    folder = folder.parent_path();
  }
  return folder / name;
}

fs::path Files::project(std::string_view name) {
  return resource("settings.xml").parent_path() / name;
}

// Returns the folder that an environment variable names, or an empty path.
static fs::path folder(const char* variable) {
  const char* value = std::getenv(variable);
  return value ? value : "";
}

fs::path Files::storage(std::string_view name) {
  fs::path data = folder("XDG_DATA_HOME");
  if (!data.is_absolute()) data = folder("HOME") / ".local/share";
  data /= "droskans";

  // A second game window, opened with tools/start, has its own data folder. The folder contains
  // another "droskans", because each window used to have its own XDG_DATA_HOME.
  if (const char* window = std::getenv("DROSKANS_WINDOW"))
    data /= std::string("window-") + window + "/droskans";
  return data / name;
}

fs::path Files::userPictures() {
  const char* configured = g_get_user_special_dir(G_USER_DIRECTORY_PICTURES);
  const fs::path pictures = configured ? configured : folder("HOME") / "Pictures";

  std::error_code error;
  return fs::is_directory(pictures, error) ? pictures : folder("HOME");
}

std::string Files::read(const fs::path& path) {
  std::ifstream input(path, std::ios::binary);
  std::string content;
  char piece[65536];
  while (input) {
    input.read(piece, sizeof piece);
    content.append(piece, input.gcount());
  }
  if (!input.eof()) throw std::runtime_error("can't read the file " + path.string());
  return content;
}

void Files::write(const fs::path& path, std::string_view content) {
  // Use a new name each time, because several threads may write the same file.
  static std::atomic<int> count;
  const fs::path temporary = path.string() + ".new" + std::to_string(++count);

  std::error_code error;
  fs::create_directories(path.parent_path(), error);
  std::ofstream output(temporary, std::ios::binary);
  output.write(content.data(), static_cast<std::streamsize>(content.size()));
  output.close();
  if (output) {
    fs::rename(temporary, path, error);
    if (!error) return;
  }

  fs::remove(temporary, error);
  throw std::runtime_error("can't write the file " + path.string());
}
