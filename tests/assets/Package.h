/*
 * Builds a zip archive in a growable memory buffer through libzip, then copies its bytes out.
 */
#pragma once

#include <map>
#include <string>
#include <zip.h>

// Returns a zip archive with these entries.
inline std::string packed(const std::map<std::string, std::string>& entries) {
  zip_source_t* target = zip_source_buffer_create(nullptr, 0, 0, nullptr);
  // Closing the archive drops one reference to the buffer, so this second one keeps the bytes
  // readable until zip_source_free().
  zip_source_keep(target);
  zip_t* zip = zip_open_from_source(target, ZIP_TRUNCATE, nullptr);
  for (const auto& [name, content] : entries)
    zip_file_add(zip, name.c_str(), zip_source_buffer(zip, content.data(), content.size(), 0), 0);
  // Compresses the entries only now, from the map's own strings.
  zip_close(zip);
  zip_source_open(target);
  zip_source_seek(target, 0, SEEK_END);
  std::string bytes(static_cast<std::size_t>(zip_source_tell(target)), '\0');
  zip_source_seek(target, 0, SEEK_SET);
  zip_source_read(target, bytes.data(), bytes.size());
  zip_source_close(target);
  zip_source_free(target);
  return bytes;
}
