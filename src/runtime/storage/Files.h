#pragma once

#include <filesystem>
#include <string>
#include <string_view>

class Files {
 public:
  // The place of one of the program's own files, such as "art/fonts/Nunito-SemiBold.ttf": beside
  // the program or in a folder above it. Throws when there is no such file or folder.
  static std::filesystem::path resource(std::string_view name);
  // The place of a file of the project, for tools and tests. It need not exist.
  static std::filesystem::path project(std::string_view name);
  // The place of a file that the game keeps for this user. It need not exist.
  static std::filesystem::path storage(std::string_view name);

  // The folder in which this user keeps pictures.
  static std::filesystem::path userPictures();

  static std::string read(const std::filesystem::path& path);  // throws when it can't be read
  // Whatever happens meanwhile, the old file or the new one is there whole. Makes missing folders;
  // throws when the file can't be written.
  static void write(const std::filesystem::path& path, std::string_view content);
};
