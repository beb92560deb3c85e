/*
 * Fills one shared map from the XML data and answers lookups from it, so a link can be found only
 * after init() has run.
 */
#include "model/audio/SoundBook.h"

#include <map>

#include "model/book/BaseBook.h"
#include "runtime/core/Text.h"

namespace {
std::map<std::string, Ref<SoundRef>>& sounds() {
  // Created on first use and never deleted, so it stays valid even while other static objects are
  // destroyed.
  static auto* sounds = new std::map<std::string, Ref<SoundRef>>;
  return *sounds;
}
}  // namespace

void SoundBook::init() {
  for (const pugi::xml_node& sound :
       XMLReader::elements(XMLBook::needXML("SoundBook.xml"), "sound")) {
    const auto record =
        make<SoundRef>(XMLReader::text(sound, "link"), FOLDER + XMLReader::text(sound, "url"),
                       XMLReader::real(sound, "volume"), XMLReader::flag(sound, "loadLocal"));
    // A repeated link replaces the sound stored earlier.
    sounds()[record->link()] = record;
  }
}

Ref<SoundRef> SoundBook::lookup(std::string_view link) {
  const auto found = sounds().find(lowerCase(link));
  return found == sounds().end() ? nullptr : found->second;
}

std::vector<Ref<SoundRef>> SoundBook::lookupList(const std::vector<std::string>& links) {
  std::vector<Ref<SoundRef>> found;
  for (const std::string& link : links) found.push_back(lookup(link));
  return found;
}
