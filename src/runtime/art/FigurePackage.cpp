#include <algorithm>
#include <cmath>
#include <map>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <zip.h>

#include "runtime/art/Figure.h"

// A figure is a zip archive. Its entry "manifest" contains the names of the other entries:
//
//   {"atlas": "atlas", "json": "skeleton", "image": ["kraken.png"]}
//
// The atlas contains the position of each part on its page, in pixels from the top left corner:
//
//   {"kraken.png": {"head": [x, y, width, height], …}}
//
// The skeleton is measured in display units, with y pointing down and angles in degrees clockwise.
// A bone is placed relative to its parent, which must be listed first. The values of "root" below
// are the defaults. Slots are drawn in order, and each stretches a part over a box in the
// coordinates of its bone.
//
//   {"box": [x, y, width, height],
//    "bones": [{"name": "root", "x": 0, "y": 0, "rotation": 0,
//               "scaleX": 1, "scaleY": 1, "alpha": 1},
//              {"name": "head", "parent": "root", "y": -80}],
//    "slots": [{"bone": "head", "part": "head", "box": [x, y, width, height]}],
//    "animations": {"Idle": {"duration": 2,
//                            "bones": {"head": {"y": [[0, 0, "soft"], [1, -6], …]}}}}}
//
// Each key is [seconds, change], in chronological order. Changes to the position and rotation are
// added to the rest pose. Changes to the scale and alpha are factors. The value changes steadily
// until the next key. With "soft" as a third element, the change starts and stops gently. With
// "jump", the value stays the same until the next key.

namespace {

using Json = nlohmann::json;

constexpr std::size_t maxBones = 500, maxSlots = 500, maxKeys = 100000, maxPages = 8;

[[noreturn]] void refuse(const std::string& what) { throw std::runtime_error("figure: " + what); }

class Archive {
 public:
  explicit Archive(std::string_view bytes) {
    zip_source_t* source = zip_source_buffer_create(bytes.data(), bytes.size(), 0, nullptr);
    zip_ = source ? zip_open_from_source(source, ZIP_RDONLY, nullptr) : nullptr;
    if (zip_) return;
    if (source) zip_source_free(source);
    refuse("not a zip archive");
  }
  ~Archive() { zip_discard(zip_); }
  Archive(const Archive&) = delete;

  // Returns the content of an entry.
  std::string entry(const std::string& name) const {
    const zip_stat_t stat = checkedStat(name);
    std::string content(stat.size, '\0');
    zip_file_t* file = zip_fopen_index(zip_, stat.index, 0);
    const zip_int64_t read = file ? zip_fread(file, content.data(), content.size()) : -1;
    if (file) zip_fclose(file);

    const bool isComplete = read == static_cast<zip_int64_t>(content.size());
    if (!isComplete) refuse(name + " is damaged");
    return content;
  }

  // Parses an entry. The number of values is limited, because parsed values can take a hundred
  // times as much memory as their text.
  Json json(const std::string& name) const {
    const std::string text = entry(name);
    const auto beginsValue = [](char c) { return c == '[' || c == '{' || c == ','; };
    const auto values = static_cast<std::size_t>(std::ranges::count_if(text, beginsValue));
    if (values > Budget::figureValues) refuse(name + " contains too many values");
    return Json::parse(text);
  }

 private:
  // Returns the size and position of an entry. Throws if it can't be read with little memory.
  zip_stat_t checkedStat(const std::string& name) const {
    zip_stat_t stat;
    const bool exists = zip_stat(zip_, name.c_str(), 0, &stat) == 0;
    if (!exists || !(stat.valid & ZIP_STAT_SIZE)) refuse(name + " is missing");
    if (stat.size > Budget::figureText) refuse(name + " is too large");

    // Other compression methods can require huge amounts of memory.
    const bool isSupported = stat.comp_method == ZIP_CM_STORE || stat.comp_method == ZIP_CM_DEFLATE;
    if (!isSupported) refuse(name + " uses an unsupported compression");
    return stat;
  }

  zip_t* zip_;
};

double number(const Json& value) {
  const double number = value.get<double>();
  if (!(std::fabs(number) <= 1e5)) refuse("a number is out of range");
  return number;
}

double number(const Json& object, const char* name, double fallback) {
  const auto found = object.find(name);
  return found == object.end() ? fallback : number(*found);
}

Rect rectangle(const Json& value) {
  const Rect rect{number(value.at(0)), number(value.at(1)), number(value.at(2)),
                  number(value.at(3))};
  if (rect.empty()) refuse("an empty box");
  return rect;
}

struct Property {
  const char* name;
  double rest;
};
constexpr Property properties[Skeleton::valuesPerBone] = {
    {"x", 0}, {"y", 0}, {"rotation", 0}, {"scaleX", 1}, {"scaleY", 1}, {"alpha", 1}};

class Reader {
 public:
  explicit Reader(std::string_view bytes) : archive_(bytes) {}

  FigurePackage read() {
    const Json manifest = archive_.json("manifest");
    readPages(manifest.at("image"), archive_.json(manifest.at("atlas")));
    const Json data = archive_.json(manifest.at("json"));
    skeleton_->box = rectangle(data.at("box"));
    for (const Json& bone : data.at("bones")) readBone(bone);
    for (const Json& slot : data.at("slots")) readSlot(slot);
    for (const auto& [name, animation] : data.at("animations").items())
      readAnimation(name, animation);
    return {skeleton_, std::move(pages_)};
  }

 private:
  struct Part {
    int page;
    Rect box;
  };

  void readPages(const Json& names, const Json& atlas) {
    if (names.size() > maxPages) refuse("too many pages");
    std::size_t room = Budget::figurePixels;
    for (const std::string name : names) {
      const std::string file = archive_.entry(name);
      const auto* bytes = reinterpret_cast<const std::uint8_t*>(file.data());
      pages_.push_back(RawPicture::decode({bytes, file.size()}, room));
      room -= pages_.back().data.size();
      readParts(atlas.at(name));
    }
  }

  // Reads the parts of the last page.
  void readParts(const Json& boxes) {
    const RawPicture& page = pages_.back();
    const Rect whole{0, 0, double(page.width), double(page.height)};
    for (const auto& [part, box] : boxes.items()) {
      const Rect area = rectangle(box);
      if (area.intersection(whole) != area) refuse(part + " is outside its page");
      parts_[part] = {static_cast<int>(pages_.size()) - 1, area};
    }
  }

  void readBone(const Json& bone) {
    if (bones_.size() == maxBones) refuse("too many bones");
    const auto parent = bone.find("parent");
    skeleton_->parents.push_back(parent == bone.end() ? -1 : bones_.at(*parent));

    const int index = static_cast<int>(bones_.size());
    const bool isNew = bones_.emplace(bone.at("name"), index).second;
    if (!isNew) refuse("two bones have the same name");
    for (const Property& property : properties)
      skeleton_->rest.push_back(number(bone, property.name, property.rest));
  }

  void readSlot(const Json& slot) {
    if (skeleton_->slots.size() == maxSlots) refuse("too many slots");
    const Part& part = parts_.at(slot.at("part"));
    skeleton_->slots.push_back(
        {bones_.at(slot.at("bone")), part.page, part.box, rectangle(slot.at("box"))});
  }

  void readAnimation(const std::string& name, const Json& data) {
    Skeleton::Animation animation{name, number(data.at("duration")), {}};
    if (!(animation.duration > 0)) refuse(name + " has no duration");
    for (const auto& [bone, changes] : data.at("bones").items()) {
      for (const auto& [property, keys] : changes.items())
        animation.channels.push_back(readChannel(bone, property, keys));
    }
    skeleton_->animations.push_back(std::move(animation));
  }

  // Reads the changes to one property of a bone.
  Skeleton::Channel readChannel(const std::string& bone, const std::string& name,
                                const Json& list) {
    const auto property = std::ranges::find(properties, name, &Property::name);
    if (property == std::end(properties)) refuse("bones don't have the property " + name);
    const int index = static_cast<int>(property - std::begin(properties));
    const int value = bones_.at(bone) * Skeleton::valuesPerBone + index;

    Skeleton::Channel channel{value, {}};
    for (const Json& entry : list) {
      const Skeleton::Key key = readKey(entry, *property, skeleton_->rest[value]);
      const bool isLater = channel.keys.empty() || key.time > channel.keys.back().time;
      if (!isLater) refuse("the times of keys must increase");
      channel.keys.push_back(key);
    }
    if (channel.keys.empty()) refuse("an animated property has no keys");
    return channel;
  }

  // Reads a key such as [0.5, -6, "soft"], which changes a value of the rest pose.
  Skeleton::Key readKey(const Json& entry, const Property& property, double rest) {
    ++keys_;
    if (keys_ > maxKeys) refuse("too many keys");

    const double change = number(entry.at(1));
    const bool isFactor = property.rest == 1;  // the scale and alpha
    Skeleton::Key key{.time = number(entry.at(0)),
                      .value = isFactor ? rest * change : rest + change,
                      .move = Timeline::Move::steady};
    if (entry.size() > 2) key.move = moveNamed(entry.at(2).get<std::string>());
    return key;
  }

  static Timeline::Move moveNamed(const std::string& name) {
    if (name.empty()) return Timeline::Move::steady;
    if (name == "soft") return Timeline::Move::eased;
    if (name == "jump") return Timeline::Move::jump;
    refuse("unknown movement: " + name);
  }

  const Archive archive_;
  std::vector<RawPicture> pages_;
  std::map<std::string, Part> parts_;
  std::map<std::string, int> bones_;
  const std::shared_ptr<Skeleton> skeleton_ = std::make_shared<Skeleton>();
  std::size_t keys_ = 0;
};

}  // namespace

FigurePackage FigurePackage::read(std::string_view bytes) { return Reader(bytes).read(); }
