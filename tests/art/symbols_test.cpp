#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <pugixml.hpp>
#include <set>
#include <sstream>

#include "runtime/art/Art.h"
#include "runtime/art/Symbol.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Pixels.h"
#include "runtime/storage/Files.h"

namespace fs = std::filesystem;

// A child by its path, such as "up/text".
static DisplayObject* descendant(Sprite& symbol, const std::string& path) {
  std::istringstream names(path);
  DisplayObject* at = &symbol;
  for (std::string name; at && std::getline(names, name, '/');) {
    auto* sprite = dynamic_cast<Sprite*>(at);
    at = sprite ? sprite->find(name) : nullptr;
  }
  return at;
}

TEST(Symbols, HoldWhatTheirClassesAskFor) {
  std::ifstream table(Files::project("tests/art/symbols.txt"));
  for (std::string line; std::getline(table, line);) {
    std::istringstream words(line);
    std::string symbol;
    if (!(words >> symbol) || symbol[0] == '#') continue;
    SCOPED_TRACE(symbol);
    Ref<Sprite> object;
    ASSERT_NO_THROW(object = Art::create(symbol));
    for (std::string word; words >> word;) {
      const auto colon = word.find(':');
      const std::string kind = colon == word.npos ? "" : word.substr(colon + 1);
      DisplayObject* child = descendant(*object, word.substr(0, colon));
      EXPECT_TRUE(child) << word;
      if (kind == "text")
        EXPECT_TRUE(dynamic_cast<TextField*>(child)) << word;
      else if (kind == "button")
        EXPECT_TRUE(dynamic_cast<StateButton*>(child)) << word;
      else
        EXPECT_EQ(kind, "") << word;
    }
  }
}

// Drawing finds what is wrong inside the pictures too.
TEST(Symbols, AllCanBeDrawn) {
  for (const std::string& name : Art::symbols()) {
    SCOPED_TRACE(name);
    Ref<Sprite> object;
    ASSERT_NO_THROW(object = Art::create(name));
    EXPECT_FALSE(object->bounds().empty());
    EXPECT_NO_THROW(object->snapshot(0.3));
  }
}

// Editors follow the path of an image, the game only its name. An attribute that Art.h doesn't
// explain, such as a misspelt data-width, would be passed over.
TEST(Symbols, ReferToFilesAndHoldWhatIsRead) {
  const std::string art = Files::read(Files::project("src/runtime/art/Art.h"));
  const auto explains = [&](const std::string& text) { return art.find(text) != art.npos; };
  std::set<std::string> names;
  for (const auto& entry : fs::recursive_directory_iterator(Files::project("art"))) {
    if (entry.path().extension() != ".svg") continue;
    pugi::xml_document svg;
    ASSERT_TRUE(svg.load_file(entry.path().c_str())) << entry.path();
    EXPECT_TRUE(names.insert(entry.path().stem()).second) << "two files named " << entry.path();
    for (const auto& image : svg.select_nodes("//image")) {
      const char* href = image.node().attribute("href").value();
      EXPECT_TRUE(fs::exists(entry.path().parent_path() / href)) << entry.path() << " " << href;
    }
    for (const auto& data : svg.select_nodes("//@*[starts-with(name(), 'data-')]")) {
      const std::string name = data.attribute().name();
      EXPECT_TRUE(explains(name + "=") || explains(name + " ")) << entry.path() << " " << name;
    }
  }
}

TEST(Symbols, CantHoldThemselves) {
  const fs::path folder = fs::path(testing::TempDir()) / "art_test";
  fs::create_directories(folder);
  const auto write = [&](const char* name, const std::string& body) {
    const fs::path file = folder / (std::string(name) + ".svg");
    std::ofstream(file) << "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 9 9'>" << body
                        << "</svg>";
    Symbol::add(file);
  };
  write("Outer", "<image href='Inner.svg'/>");
  write("Inner", "<image href='Outer.svg'/>");
  try {
    Art::create("Outer");
    ADD_FAILURE();
  } catch (const std::runtime_error& error) {
    EXPECT_THAT(error.what(), testing::HasSubstr("holds itself"));
  }
  write("Inner", "<rect width='9' height='9'/>");
  EXPECT_EQ(Art::create("Outer")->width(), 9);
  fs::remove_all(folder);
}
