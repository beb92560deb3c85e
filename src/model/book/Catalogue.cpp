/*
 * Reads the XML fields that catalogue records share and joins the names of pictures to their
 * folders.
 */
#include "model/book/Catalogue.h"

#include "runtime/core/Numbers.h"
#include "runtime/display/Markup.h"

std::string picturePath(const pugi::xml_node& element, const char* name, std::string_view folder) {
  const std::string_view file = XMLReader::value(element, name);
  // Without this check, a record that names no picture would get the bare folder as its path.
  if (folder.empty() || file.empty()) return "";
  std::string path;
  path.reserve(folder.size() + file.size());
  path.append(folder).append(file);
  return path;
}

BaseRef readRef(int id, const pugi::xml_node& element, const PictureFolders& folders,
                std::string_view blank) {
  return BaseRef(id, XMLReader::text(element, "name", blank),
                 XMLReader::text(element, "desc", blank),
                 picturePath(element, "thumbnail", folders.thumbnail),
                 picturePath(element, "icon", folders.icon), XMLReader::flag(element, "loadLocal"));
}

LinkedRef::LinkedRef(int id, const pugi::xml_node& element, const PictureFolders& folders)
    : BaseRef(readRef(id, element, folders)),
      link_(XMLReader::text(element, "link")),
      color_(XMLReader::text(element, "color")) {}

// The prefix marks the digits as hexadecimal: "ff8800" becomes "0xff8800", which is 16746496.
Color LinkedRef::colorUint() const { return static_cast<Color>(toInt64(toNumber("0x" + color_))); }

std::string LinkedRef::convertString(std::string_view text) const { return colored(text, color_); }
