#include "localserver/StaticData.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <zlib.h>

#include "es/EsConstants.h"

namespace localserver {

StaticData::StaticData(const std::string& folder) {
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    if (entry.path().extension() != ".xml") continue;
    std::ifstream file(entry.path(), std::ios::binary);
    put(entry.path().filename(), {std::istreambuf_iterator<char>(file), {}});
  }
}

void StaticData::put(const std::string& name, const std::string& text) {
  File& file = files_[name];
  if (const auto result = file.document.load_string(text.c_str()); !result)
    std::fprintf(stderr, "%s, byte %td: %s\n", name.c_str(), result.offset, result.description());

  uLongf size = compressBound(text.size());
  file.packed.resize(size);
  compress(file.packed.data(), &size, reinterpret_cast<const Bytef*>(text.data()), text.size());
  file.packed.resize(size);
}

Json StaticData::batch() const {
  Json list = Json::array();
  for (const auto& [name, file] : files_)
    list.push_back({{EsConstants::XML_NAME, name}, {EsConstants::XML_DATA, file.packed}});
  return list;
}

pugi::xml_node StaticData::root(const std::string& name) const {
  const auto file = files_.find(name);
  return file == files_.end() ? pugi::xml_node() : file->second.document.document_element();
}

}  // namespace localserver
