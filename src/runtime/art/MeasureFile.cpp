#include "runtime/art/MeasureFile.h"

#include <algorithm>
#include <fcntl.h>
#include <mutex>
#include <optional>
#include <span>
#include <stdexcept>
#include <sys/mman.h>
#include <unistd.h>
#include <vector>
#include <zlib.h>

#include "runtime/storage/Files.h"

namespace fs = std::filesystem;

namespace {

using Entry = MeasureFile::Entry;

// The contents of a new measurement file.
struct Collection {
  std::vector<Entry> entries;
  std::string sketches;
};
// The measurements that make() has collected so far. Empty unless make() is running.
std::optional<Collection> collected;

// The measurement file, mapped into memory. It contains the number of entries, the entries sorted
// by hash, and the sketches. Only the parts that are used are read from the disk.
const char* content = nullptr;

std::span<const Entry> entries() {
  if (!content) return {};
  const auto* count = reinterpret_cast<const std::uint64_t*>(content);
  return {reinterpret_cast<const Entry*>(count + 1), *count};
}

// Opens the file next to the program. Development builds have none.
void openDefaultFile() {
  if (content) return;
  try {
    MeasureFile::use(Files::resource("artwork.measures"));
  } catch (const std::exception&) {  // drawings are measured when they are first used
  }
}

std::uint64_t hashOf(std::string_view svg) { return std::hash<std::string_view>()(svg); }

std::string compressed(const RawPicture& sketch) {
  const auto* data = reinterpret_cast<const Bytef*>(sketch.data.data());
  const uLong bytes = sizeof(std::uint32_t) * sketch.data.size();
  uLongf size = compressBound(bytes);
  std::string packed(size, '\0');
  const int result =
      compress2(reinterpret_cast<Bytef*>(packed.data()), &size, data, bytes, Z_BEST_COMPRESSION);
  if (result != Z_OK) throw std::runtime_error("can't compress a sketch");

  packed.resize(size);
  return packed;
}

// Returns the contents of the file that entries() and Entry::sketch() read.
std::string fileOf(Collection collection) {
  std::vector<Entry>& entries = collection.entries;
  std::ranges::sort(entries, {}, &Entry::drawing);

  const std::uint64_t count = entries.size();
  const std::size_t entryBytes = count * sizeof(Entry);
  const std::size_t startOfSketches = sizeof count + entryBytes;
  // So far, the offsets are relative to the first sketch.
  for (Entry& entry : entries) entry.from += startOfSketches;

  std::string file(reinterpret_cast<const char*>(&count), sizeof count);
  file.append(reinterpret_cast<const char*>(entries.data()), entryBytes);
  file.append(collection.sketches);
  return file;
}

// Maps a file into memory for the rest of the program's run.
const char* mapped(const fs::path& path) {
  const std::uintmax_t size = fs::file_size(path);
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) throw std::runtime_error("can't open " + path.string());

  void* const memory = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
  close(file);
  if (memory == MAP_FAILED) throw std::runtime_error("can't read " + path.string());
  return static_cast<const char*>(memory);
}

}  // namespace

void MeasureFile::use(const fs::path& path) {
  // The previous file stays mapped too, because drawings keep pointers to its entries.
  content = mapped(path);
}

const Entry* MeasureFile::find(std::string_view svg) {
  static std::once_flag opened;
  std::call_once(opened, openDefaultFile);
  // Don't copy old measurements into the new file.
  if (isBeingMade()) return nullptr;

  const std::uint64_t hash = hashOf(svg);
  const auto found = std::ranges::lower_bound(entries(), hash, {}, &Entry::drawing);
  const bool isKnown = found != entries().end() && found->drawing == hash;
  return isKnown ? &*found : nullptr;
}

RawPicture Entry::sketch() const {
  RawPicture picture{width, height, std::vector<std::uint32_t>(std::size_t(width) * height)};
  uLongf bytes = sizeof(std::uint32_t) * picture.data.size();
  const auto* packed = reinterpret_cast<const Bytef*>(content) + from;
  if (uncompress(reinterpret_cast<Bytef*>(picture.data.data()), &bytes, packed, size) != Z_OK)
    throw std::runtime_error("the measurements of the artwork are damaged");
  return picture;
}

void MeasureFile::make(const fs::path& file, const std::function<void()>& read) {
  collected.emplace();
  read();  // calls add() for each drawing
  Files::write(file, fileOf(std::move(*collected)));
  collected.reset();
}

bool MeasureFile::isBeingMade() { return collected.has_value(); }

void MeasureFile::add(std::string_view svg, const Rect& box, const Rect& area,
                      const RawPicture& sketch) {
  const std::string packed = compressed(sketch);
  collected->entries.push_back({.drawing = hashOf(svg),
                                .box = box,
                                .area = area,
                                .width = sketch.width,
                                .height = sketch.height,
                                .from = collected->sketches.size(),
                                .size = packed.size()});
  collected->sketches += packed;
}
