#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tools/Driver.h"

class Words;

// Runs the commands of `drive` and of the tours. They are listed in tests/README.md.
class Script {
 public:
  // Screenshots are numbered and saved in this folder. Without a folder, they are drawn but not
  // saved.
  explicit Script(Driver& game, std::filesystem::path pictures = {})
      : game_(game), pictures_(std::move(pictures)) {}

  // Runs a command and returns its output. Throws an exception if the command fails.
  std::string run(const std::string& line);

  // Flaws found while taking screenshots. They don't stop the script, so that one run shows all of
  // them.
  std::vector<std::string> flaws;

 private:
  std::string run(const std::string& command, Words& words);
  void shot(const std::string& name);
  void frames(const std::string& name, int count, double pause);
  void keepPicture(const std::string& name);

  Driver& game_;
  const std::filesystem::path pictures_;
  int shots_ = 0;
};
