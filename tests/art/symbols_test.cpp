#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <map>
#include <pugixml.hpp>
#include <regex>
#include <set>
#include <sstream>

#include "runtime/art/Art.h"
#include "runtime/art/Symbol.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Pixels.h"
#include "runtime/storage/Files.h"

namespace fs = std::filesystem;

// Returns the child at a path such as "up/text", or null.
static DisplayObject* descendant(Sprite& symbol, const std::string& path) {
  std::istringstream names(path);
  DisplayObject* at = &symbol;
  for (std::string name; at && std::getline(names, name, '/');) {
    auto* sprite = dynamic_cast<Sprite*>(at);
    at = sprite ? sprite->find(name) : nullptr;
  }
  return at;
}

TEST(Symbols, ContainListedChildren) {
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

namespace {

void collect(const Sprite& sprite, std::multimap<std::string, DisplayObject*>& children) {
  for (int i = 0; i < sprite.count(); ++i) {
    DisplayObject* child = sprite.at(i);
    children.emplace(child->name, child);
    if (const auto* inner = dynamic_cast<Sprite*>(child)) collect(*inner, children);
  }
}

// A header together with its source file.
struct Source {
  std::string text;
  std::set<std::string> neighbours;  // itself, its includes, and files that include it
  std::set<std::string> symbols;     // symbols named after the file or after a string in it
};

std::map<std::string, Source> readSources() {
  const fs::path root = Files::project("src");
  std::map<std::string, Source> sources;
  for (const auto& entry : fs::recursive_directory_iterator(root / "ui"))
    if (entry.is_regular_file())
      sources[fs::relative(entry.path(), root).replace_extension()].text +=
          Files::read(entry.path());
  const auto eachMatch = [](const std::string& text, const char* pattern, const auto& take) {
    const std::regex regex(pattern);
    for (std::sregex_iterator at(text.begin(), text.end(), regex), end; at != end; ++at)
      take((*at)[1].str());
  };
  const auto all = Art::symbols();
  const std::set<std::string> symbols(all.begin(), all.end());
  for (auto& [name, source] : sources) {
    source.neighbours.insert(name);
    source.symbols.insert(fs::path(name).filename());
    eachMatch(source.text, R"re("(\w+)")re",
              [&](const auto& text) { source.symbols.insert(text); });
    std::erase_if(source.symbols, [&](const auto& symbol) { return !symbols.contains(symbol); });
    eachMatch(source.text, R"re(#include "(ui/[\w/]+)\.h")re", [&](const auto& other) {
      source.neighbours.insert(other);
      sources[other].neighbours.insert(name);
    });
  }
  return sources;
}

}  // namespace

// Checks that symbols contain the children that the code looks up.
TEST(Symbols, ContainChildrenUsedInCode) {
  // The code sets the names of these children itself, or looks up their symbol in a table.
  const std::set<std::string> elsewhere = {
      "ui/chat/ChatPushes chatBtn",
      "ui/chat/PersistentChatScroller placeholderChatLine",
      "ui/dialog/DialogPopup plate",
      "ui/dialog/DialogPopup holder",
      "ui/dialog/DialogPopup placeholderImage",
      "ui/equipment/EquipmentUpgradeWindow placeholderThumbnail",
      "ui/home/HomePage sign",
      "ui/more/MoreInGameWindow button",
      "ui/page/PageButton hitbox",
      "ui/pet/PetPortrait lockIcon",
      "ui/pet/profile/PetWindow tab",
      "ui/tutorial/HomeSteps sign",
      "ui/tutorial/HomeSteps item",
  };
  const std::regex asked(
      R"re(child(?:<(\w+)>)?\(\s*"(\w+)"\s*\)|"(placeholder\w+|[a-z]\w*(?:Txt|MC))")re");
  const auto sources = readSources();
  std::map<std::string, Ref<Sprite>> drawings;

  for (const auto& [name, source] : sources) {
    std::multimap<std::string, DisplayObject*> children;
    for (const std::string& neighbour : source.neighbours)
      for (const std::string& symbol : sources.at(neighbour).symbols) {
        Ref<Sprite>& drawing = drawings[symbol];
        if (!drawing) drawing = Art::create(symbol);
        collect(*drawing, children);
      }
    for (std::sregex_iterator at(source.text.begin(), source.text.end(), asked), end; at != end;
         ++at) {
      const std::string kind = (*at)[1], child = (*at)[2].matched ? (*at)[2] : (*at)[3];
      const auto [first, last] = children.equal_range(child);
      const bool found = std::any_of(first, last, [&](const auto& entry) {
        if (kind == "TextField") return dynamic_cast<TextField*>(entry.second) != nullptr;
        if (kind == "StateButton") return dynamic_cast<StateButton*>(entry.second) != nullptr;
        return true;
      });
      EXPECT_TRUE(found || elsewhere.contains(name + " " + child))
          << name << " asks for the " << (kind.empty() ? "child" : kind) << " " << child;
    }
  }
}

// Drawing a symbol also reveals errors inside its pictures.
TEST(Symbols, CanBeDrawn) {
  for (const std::string& name : Art::symbols()) {
    SCOPED_TRACE(name);
    Ref<Sprite> object;
    ASSERT_NO_THROW(object = Art::create(name));
    EXPECT_FALSE(object->bounds().empty());
    EXPECT_NO_THROW(object->snapshot(0.3));
  }
}

// Finds mistakes that show up only in an editor or only in the game.
TEST(Symbols, WorkInEditorsAndInGame) {
  const std::string art = Files::read(Files::project("src/runtime/art/Art.h"));
  const auto explains = [&](const std::string& text) { return art.find(text) != art.npos; };
  std::set<std::string> names;

  for (const auto& entry : fs::recursive_directory_iterator(Files::project("art"))) {
    if (entry.path().extension() != ".svg") continue;
    SCOPED_TRACE(entry.path());
    pugi::xml_document drawing;
    ASSERT_TRUE(drawing.load_file(entry.path().c_str()));
    EXPECT_TRUE(names.insert(entry.path().stem()).second) << "two files have this name";
    EXPECT_TRUE(drawing.document_element().attribute("xmlns:xlink") ||
                !drawing.select_node("//@*[name() = 'xlink:href']"))
        << "the <svg> element needs xmlns:xlink, because the file contains a link";
    // Inkscape 1.2 ignores a plain href.
    EXPECT_FALSE(drawing.select_node("//@href")) << "a link must be an xlink:href";
    // Editors need the whole path of an image, but the game uses only its file name.
    for (const auto& image : drawing.select_nodes("//image")) {
      const char* file = image.node().attribute("xlink:href").value();
      EXPECT_TRUE(fs::is_regular_file(entry.path().parent_path() / file)) << file;
    }
    // The game shows a placeholder without a name as a box. Inkscape 1.2 shows a placeholder
    // without a fill as a black box.
    for (const auto& found : drawing.select_nodes("//*[@data-kind='placeholder']")) {
      const pugi::xml_node place = found.node();
      EXPECT_FALSE(svg::nameOf(place).empty()) << "a placeholder has no name";
      EXPECT_TRUE(place.select_node("@fill | @style[contains(., 'fill:')]"))
          << place.attribute("id").value() << " has no fill";
    }
    // The game ignores attributes that Art.h doesn't explain, such as a misspelt data-width.
    for (const auto& data : drawing.select_nodes("//@*[starts-with(name(), 'data-')]")) {
      const std::string name = data.attribute().name();
      EXPECT_TRUE(explains(name + "=") || explains(name + " ")) << name;
    }
    EXPECT_FALSE(drawing.select_node("//text[@data-width and not(@id)]"))
        << "a text without an id ignores its data-width";
  }
}

TEST(Symbols, CannotContainThemselves) {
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
    EXPECT_THAT(error.what(), testing::HasSubstr("contains itself"));
  }
  write("Inner", "<rect width='9' height='9'/>");

  EXPECT_EQ(Art::create("Outer")->width(), 9);

  fs::remove_all(folder);
}
