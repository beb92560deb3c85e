#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tools/Driver.h"

// The commands of `drive` and of the tours; tests/README.md lists them.
class Script {
 public:
  // Named shots are numbered and left in the folder. Without one they are drawn and forgotten.
  explicit Script(Driver& game, std::filesystem::path pictures = {})
      : game_(game), pictures_(std::move(pictures)) {}

  // Gives what the command has to tell. Throws when it fails.
  std::string run(const std::string& line);

  // What the named shots found. They let the script go on, so that one run shows all of it.
  std::vector<std::string> flaws;

 private:
  void shot(const std::string& name);
  void frames(const std::string& name, int count, double pause);
  void keepPicture(const std::string& name);

  Driver& game_;
  const std::filesystem::path pictures_;
  int shots_ = 0;
};
