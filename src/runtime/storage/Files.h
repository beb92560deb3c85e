#pragma once

#include <filesystem>
#include <string>
#include <string_view>

class Files {
 public:
  // Returns the path of a file or folder that belongs to the program, such as
  // "art/fonts/Nunito-SemiBold.ttf". Searches the program's own folder and all folders above it.
  // Throws if nothing is found.
  static std::filesystem::path resource(std::string_view name);
  // Returns the path of a file in the project, for tools and tests. The file need not exist.
  static std::filesystem::path project(std::string_view name);
  // Returns the path of a file in the game's data folder for this user. The file need not exist.
  static std::filesystem::path storage(std::string_view name);

  // Returns the user's picture folder, or the home folder if there is none.
  static std::filesystem::path userPictures();

  static std::string read(const std::filesystem::path& path);  // throws if the file can't be read
  // Replaces the file atomically and creates missing folders. Throws if the file can't be written.
  static void write(const std::filesystem::path& path, std::string_view content);
};
