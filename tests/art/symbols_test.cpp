#include <algorithm>
#include <filesystem>
#include <functional>
#include <gmock/gmock.h>
#include <list>
#include <map>
#include <pugixml.hpp>
#include <regex>
#include <set>
#include <sstream>
#include <unistd.h>

#include "runtime/art/Art.h"
#include "runtime/art/Symbol.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Pixels.h"
#include "runtime/storage/Files.h"

using testing::HasSubstr;
using testing::ThrowsMessage;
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

namespace {

// A child that the code expects in a symbol.
struct ListedChild {
  std::string symbol, path;
  std::string type;  // "text", "button", or empty if any type will do
};

// Reads symbols.txt. Each line contains a symbol and its children, such as "AdminLoginForm
// passwordTxt:text loginBtn:button".
std::vector<ListedChild> listedChildren() {
  std::vector<ListedChild> children;
  std::istringstream table(Files::read(Files::project("tests/art/symbols.txt")));
  for (std::string line; std::getline(table, line);) {
    if (line.starts_with('#')) continue;
    std::istringstream words(line);
    std::string symbol;
    words >> symbol;
    for (std::string child; words >> child;) {
      const auto colon = child.find(':');
      const std::string type = colon == child.npos ? "" : child.substr(colon + 1);
      children.push_back({symbol, child.substr(0, colon), type});
    }
  }
  return children;
}

bool hasType(const DisplayObject& object, const std::string& type) {
  if (type == "text") return dynamic_cast<const TextField*>(&object) != nullptr;
  if (type == "button") return dynamic_cast<const StateButton*>(&object) != nullptr;
  return type.empty();
}

}  // namespace

// The code takes the names of these children from a table or puts them together, so
// ContainChildrenUsedInCode doesn't find them.
TEST(Symbols, ContainListedChildren) {
  for (const ListedChild& listed : listedChildren()) {
    const Ref<Sprite> symbol = Art::create(listed.symbol);
    const DisplayObject* child = descendant(*symbol, listed.path);

    EXPECT_TRUE(child && hasType(*child, listed.type))
        << listed.symbol << " needs the child " << listed.path << ":" << listed.type;
  }
}

namespace {

using Children = std::multimap<std::string, const DisplayObject*>;

// Adds all objects inside a sprite by their names.
void collect(const Sprite& sprite, Children& children) {
  for (int i = 0; i < sprite.count(); ++i) {
    const DisplayObject* child = sprite.at(i);
    children.emplace(child->name, child);
    if (const auto* inner = dynamic_cast<const Sprite*>(child)) collect(*inner, children);
  }
}

// A header together with its source file.
struct Source {
  std::string text;
  std::set<std::string> neighbours;  // itself, its includes, and files that include it
  std::set<std::string> symbols;     // symbols named after the file or after a string in it
};

// Returns what the first group of a regular expression matches in a text.
std::vector<std::string> matches(const std::string& text, const char* pattern) {
  std::vector<std::string> found;
  const std::regex regex(pattern);
  for (std::sregex_iterator at(text.begin(), text.end(), regex), end; at != end; ++at)
    found.push_back((*at)[1]);
  return found;
}

// Returns the sources of all screens by their path without extension, such as "ui/pet/PetPortrait".
std::map<std::string, Source> readSources() {
  const fs::path root = Files::project("src");
  std::map<std::string, Source> sources;
  for (const auto& entry : fs::recursive_directory_iterator(root / "ui")) {
    if (!entry.is_regular_file()) continue;
    const fs::path name = fs::relative(entry.path(), root).replace_extension();
    sources[name].text += Files::read(entry.path());
  }

  const std::vector<std::string> symbols = Art::symbols();
  for (auto& [name, source] : sources) {
    std::vector<std::string> words = matches(source.text, R"re("(\w+)")re");
    words.push_back(fs::path(name).filename());
    for (const std::string& word : words) {
      if (std::ranges::binary_search(symbols, word)) source.symbols.insert(word);
    }

    source.neighbours.insert(name);
    for (const std::string& included : matches(source.text, R"re(#include "(ui/[\w/]+)\.h")re")) {
      source.neighbours.insert(included);
      sources[included].neighbours.insert(name);
    }
  }
  return sources;
}

// Returns the children of all symbols that a source or its neighbours mention.
Children childrenOfMentionedSymbols(const Source& source,
                                    const std::map<std::string, Source>& sources) {
  static std::map<std::string, Ref<Sprite>> drawings;
  Children children;
  for (const std::string& neighbour : source.neighbours) {
    for (const std::string& symbol : sources.at(neighbour).symbols) {
      Ref<Sprite>& drawing = drawings[symbol];
      if (!drawing) drawing = Art::create(symbol);
      collect(*drawing, children);
    }
  }
  return children;
}

// A child that the code looks up, as in child<TextField>("titleTxt").
struct Lookup {
  std::string type;  // empty if any type will do
  std::string child;
};

std::vector<Lookup> lookupsIn(const std::string& text) {
  // Some names are passed to other functions, so also find strings that look like a child's name.
  static const std::regex pattern(
      R"re(child(?:<(\w+)>)?\(\s*"(\w+)"\s*\)|"(placeholder\w+|[a-z]\w*(?:Txt|MC))")re");
  std::vector<Lookup> lookups;
  for (std::sregex_iterator at(text.begin(), text.end(), pattern), end; at != end; ++at) {
    const std::smatch& match = *at;
    const bool isCall = match[2].matched;
    lookups.push_back({match[1], isCall ? match[2] : match[3]});
  }
  return lookups;
}

bool contains(const Children& children, const Lookup& lookup) {
  std::string type;
  if (lookup.type == "TextField") type = "text";
  if (lookup.type == "StateButton") type = "button";
  const auto [first, last] = children.equal_range(lookup.child);
  return std::any_of(first, last, [&](const auto& child) { return hasType(*child.second, type); });
}

// The code sets the names of these children itself, or looks up their symbol in a table.
const std::set<std::string> exceptions = {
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

}  // namespace

// The child may belong to any symbol that is mentioned in the file, in its includes, or in a file
// that includes it.
TEST(Symbols, ContainChildrenUsedInCode) {
  const std::map<std::string, Source> sources = readSources();

  for (const auto& [file, source] : sources) {
    const Children children = childrenOfMentionedSymbols(source, sources);
    for (const Lookup& lookup : lookupsIn(source.text)) {
      if (exceptions.contains(file + " " + lookup.child)) continue;
      EXPECT_TRUE(contains(children, lookup))
          << file << " looks up the child " << lookup.child << " " << lookup.type;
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

namespace {

// The SVG files in art/, as editors see them.
class DrawingFiles : public testing::Test {
 protected:
  struct File {
    fs::path path;
    pugi::xml_document content;
  };

  // Calls `check` for each element that an XPath expression selects in any file.
  static void forEach(const char* selection,
                      const std::function<void(const File& file, const pugi::xml_node&)>& check) {
    for (const File& file : files()) {
      SCOPED_TRACE(file.path);
      for (const pugi::xpath_node& found : file.content.select_nodes(selection))
        check(file, found.node());
    }
  }

  static const std::list<File>& files() {
    static const std::list<File> all = load();
    return all;
  }

 private:
  static std::list<File> load() {
    std::list<File> all;
    for (const auto& entry : fs::recursive_directory_iterator(Files::project("art"))) {
      if (entry.path().extension() != ".svg") continue;
      File& file = all.emplace_back();
      file.path = entry.path();
      EXPECT_TRUE(file.content.load_file(file.path.c_str())) << file.path;
    }
    return all;
  }
};

}  // namespace

// The game finds a drawing by its file name alone, whatever folder it is in.
TEST_F(DrawingFiles, HaveDifferentNames) {
  std::set<std::string> names;
  for (const File& file : files())
    EXPECT_TRUE(names.insert(file.path.stem()).second) << "two files have the name " << file.path;
}

// The game also accepts a plain href, but Inkscape 1.2 ignores it.
TEST_F(DrawingFiles, HaveLinksThatEditorsUnderstand) {
  forEach("//*[@href]", [](const File&, const pugi::xml_node& element) {
    ADD_FAILURE() << "a link must be an xlink:href, not " << element.attribute("href").value();
  });
}

TEST_F(DrawingFiles, DeclareNamespaceOfTheirLinks) {
  for (const File& file : files()) {
    const bool hasLinks = !file.content.select_nodes("//@*[name() = 'xlink:href']").empty();
    const bool hasNamespace = file.content.document_element().attribute("xmlns:xlink");
    EXPECT_TRUE(hasNamespace || !hasLinks)
        << file.path << " needs xmlns:xlink in its <svg> element";
  }
}

// The game uses only the file name of an image, but editors need the whole path.
TEST_F(DrawingFiles, ContainCorrectPathsOfImages) {
  forEach("//image", [](const File& file, const pugi::xml_node& image) {
    const char* path = image.attribute("xlink:href").value();
    EXPECT_TRUE(fs::is_regular_file(file.path.parent_path() / path)) << path;
  });
}

// The game shows a placeholder without a name as a box. Inkscape 1.2 shows a placeholder without a
// fill as a black box.
TEST_F(DrawingFiles, HavePlaceholdersWithNameAndFill) {
  forEach("//*[@data-kind='placeholder']", [](const File&, const pugi::xml_node& placeholder) {
    const std::string_view name = svg::nameOf(placeholder);
    EXPECT_NE(name, "") << "a placeholder has no name";
    EXPECT_TRUE(placeholder.select_node("@fill | @style[contains(., 'fill:')]"))
        << name << " has no fill";
  });
}

// The game ignores all other attributes, such as a misspelt data-width.
static const std::set<std::string> knownDataAttributes = {
    "data-auto",  "data-detail", "data-effect", "data-frames", "data-height", "data-hidden",
    "data-input", "data-keys",   "data-kind",   "data-labels", "data-name",   "data-origin",
    "data-slice", "data-text",   "data-width",  "data-wrap"};

TEST_F(DrawingFiles, UseOnlyKnownDataAttributes) {
  forEach("//*", [](const File&, const pugi::xml_node& element) {
    for (const pugi::xml_attribute& attribute : element.attributes()) {
      const std::string name = attribute.name();
      EXPECT_TRUE(!name.starts_with("data-") || knownDataAttributes.contains(name)) << name;
    }
  });
}

// A text without a name is part of a picture. The game then ignores its data-effect, data-width and
// so on, although an editor shows nothing unusual.
TEST_F(DrawingFiles, HaveDataAttributesOnlyOnTextsWithName) {
  forEach("//text[@*[starts-with(name(), 'data-')]]", [](const File&, const pugi::xml_node& text) {
    EXPECT_NE(svg::nameOf(text), "")
        << "the text \"" << text.text().get() << "\" needs an id that no editor has generated";
  });
}

namespace {

// Symbols in temporary files. They stay registered, so tests of all symbols must come before these.
class OwnSymbols : public testing::Test {
 protected:
  ~OwnSymbols() override { fs::remove_all(folder_); }

  void write(const std::string& name, const std::string& body) {
    const fs::path file = folder_ / (name + ".svg");
    Files::write(file,
                 "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 9 9'>" + body + "</svg>");
    Symbol::add(file);
  }

 private:
  const fs::path folder_ = fs::path(testing::TempDir()) / ("symbols" + std::to_string(getpid()));
};

}  // namespace

TEST_F(OwnSymbols, CannotContainThemselves) {
  write("Outer", "<image href='Inner.svg'/>");
  write("Inner", "<image href='Outer.svg'/>");

  EXPECT_THAT([] { Art::create("Outer"); },
              ThrowsMessage<std::runtime_error>(HasSubstr("contains itself")));
}

TEST_F(OwnSymbols, CanBeCreatedAfterTheirMistakeIsCorrected) {
  write("Outer", "<image href='Inner.svg'/>");
  write("Inner", "<image href='Outer.svg'/>");
  EXPECT_THROW(Art::create("Outer"), std::runtime_error);

  write("Inner", "<rect width='9' height='9'/>");

  EXPECT_EQ(Art::create("Outer")->width(), 9);
}
