/*
 * Indexes the SVG files in the art folder by file name without extension, and turns them into
 * sprites. A symbol is parsed when it is first requested, from text that may have been read ahead
 * in the background, and is then shared by later requests. Factories registered for a name live in
 * a separate table, which create() consults before the drawings.
 */
#include "runtime/art/Art.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <stdexcept>
#include <unordered_map>

#include "runtime/art/Symbol.h"
#include "runtime/core/Background.h"
#include "runtime/storage/Files.h"

namespace {

struct Entry {
  std::filesystem::path file;
  std::string text = {};  // the content of the file, empty until it is read
  std::shared_ptr<const Symbol> symbol = {};
  bool isParsing = false;
};

using Entries = std::map<std::string, Entry, std::less<>>;

// Folders don't count in the name: of two files called Foo.svg in different folders, the first one
// found is kept.
Entries findFiles() {
  Entries found;
  for (const auto& file : std::filesystem::recursive_directory_iterator(Files::resource("art"))) {
    const std::filesystem::path& path = file.path();
    // Skip dangling symlinks, which some editors use as locks.
    if (file.exists() && path.extension() == ".svg")
      found.try_emplace(path.stem().string(), Entry{path});
  }
  return found;
}

Entries& entries() {
  static auto* all = new Entries(findFiles());
  return *all;
}

// Parses the file of an entry, and with it the symbols that it contains.
std::shared_ptr<const Symbol> parse(Entry& entry) {
  // The symbol is stored only after parsing ends, so if A contains B and B contains A, the second
  // request for A arrives here with the flag set. Without this check, the recursion would never
  // end.
  if (entry.isParsing) throw std::runtime_error("it contains itself");

  // Clears the flag even if reading or parsing throws, so that a later attempt isn't mistaken for
  // a cycle.
  struct Parsing {
    explicit Parsing(bool& flag) : flag(flag) { flag = true; }
    ~Parsing() { flag = false; }
    bool& flag;
  };
  const Parsing parsing(entry.isParsing);
  if (entry.text.empty()) entry.text = Files::read(entry.file);
  return Symbol::read(entry.text, Svg::Source::builtIn);
}

// Lets setWidth() and setHeight() resize a stretchable button without distorting it.
void enableStretching(Sprite& sprite, const std::shared_ptr<const Symbol>& symbol) {
  auto* button = dynamic_cast<StateButton*>(&sprite);
  if (!button || !symbol->group.slice) return;
  // The function is stored in the button itself, so a plain pointer to it is enough. The captured
  // symbol stays alive even after Art::forget().
  button->stretch = [button, symbol](double width, double height) {
    symbol->group.stretch(*button, width, height);
  };
}

std::unordered_map<std::string, std::function<Ref<Sprite>()>>& classes() {
  static std::unordered_map<std::string, std::function<Ref<Sprite>()>> all;
  return all;
}

}  // namespace

void Symbol::add(const std::filesystem::path& file) {
  // Replaces the whole entry, so text and symbol cached for an earlier file of this name are
  // dropped.
  entries().insert_or_assign(file.stem().string(), Entry{file});
}

std::shared_ptr<const Symbol> Symbol::named(std::string_view name) {
  const auto found = entries().find(name);
  if (found == entries().end())
    throw std::runtime_error("there is no artwork \"" + std::string(name) + "\"");

  Entry& entry = found->second;
  try {
    if (!entry.symbol) entry.symbol = parse(entry);
    return entry.symbol;
  } catch (const std::exception& error) {
    throw std::runtime_error("artwork " + found->first + ": " + error.what());
  }
}

Sprite& Art::fill(Sprite& sprite, std::string_view symbol) {
  if (sprite.name.empty()) sprite.name = symbol;
  const auto drawn = Symbol::named(symbol);
  drawn->group.fill(sprite);
  enableStretching(sprite, drawn);
  return sprite;
}

Ref<Sprite> Art::create(std::string_view symbol) {
  const auto registered = classes().find(std::string(symbol));
  // A registered factory replaces the steps below, so its object gets no name or stretching here.
  if (registered != classes().end()) return registered->second();

  const auto drawn = Symbol::named(symbol);
  const Ref<Sprite> sprite = drawn->group.create();
  sprite->name = symbol;
  enableStretching(*sprite, drawn);
  return sprite;
}

void Art::forget(std::string_view symbol) {
  const auto found = entries().find(symbol);
  // Keeps the text, so the next use parses again without reading the file.
  if (found != entries().end()) found->second.symbol = nullptr;
}

void Art::define(std::string_view symbol, std::function<Ref<Sprite>()> create) {
  classes().insert_or_assign(std::string(symbol), std::move(create));
}

void Art::stretch(Sprite& sprite, std::string_view symbol, double width, double height) {
  Symbol::named(symbol)->group.stretch(sprite, width, height);
}

// Returns the contents of all files that can be read.
static std::map<std::string, std::string> readFiles(
    const std::map<std::string, std::filesystem::path>& files) {
  std::map<std::string, std::string> texts;
  for (const auto& [name, file] : files) {
    try {
      // The right side is evaluated first, so a failed read adds no empty text under this name.
      texts[name] = Files::read(file);
    } catch (const std::exception&) {  // the error is reported when the file is needed
    }
  }
  return texts;
}

void Art::readAllInBackground() {
  std::map<std::string, std::filesystem::path> files;
  // Copies the paths, so that the background work doesn't touch entries().
  for (const auto& [name, entry] : entries()) files[name] = entry.file;

  const auto read = [files] { return readFiles(files); };
  const auto keep = [](const std::map<std::string, std::string>& texts) {
    for (const auto& [name, text] : texts) entries()[name].text = text;
  };
  constexpr Object* noOwner = nullptr;  // the texts are needed until the game exits
  Background::run(noOwner, read, keep);
}

std::vector<std::string> Art::symbols() {
  std::vector<std::string> names;
  for (const auto& [name, entry] : entries()) names.push_back(name);
  return names;
}
