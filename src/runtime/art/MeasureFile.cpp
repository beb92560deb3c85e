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

// Measurements that make() has collected so far.
struct Making {
  std::vector<Entry> entries;
  std::string sketches;
};
std::optional<Making> made;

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

}  // namespace

void MeasureFile::use(const fs::path& path) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  void* const mapped = mmap(nullptr, fs::file_size(path), PROT_READ, MAP_PRIVATE, file, 0);
  close(file);
  content = mapped == MAP_FAILED ? nullptr : static_cast<const char*>(mapped);
}

const Entry* MeasureFile::find(std::string_view svg) {
  static std::once_flag opened;
  std::call_once(opened, openDefaultFile);
  if (made) return nullptr;  // make() takes all measurements again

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
  made.emplace();
  read();  // calls add() for each drawing

  auto& [list, sketches] = *made;
  std::ranges::sort(list, {}, &Entry::drawing);
  const std::uint64_t count = list.size();
  const std::size_t listBytes = count * sizeof(Entry);
  for (Entry& entry : list) entry.from += sizeof count + listBytes;  // the sketches follow the list

  std::string all(reinterpret_cast<const char*>(&count), sizeof count);
  all.append(reinterpret_cast<const char*>(list.data()), listBytes);
  Files::write(file, all + sketches);
  made.reset();
}

bool MeasureFile::making() { return made.has_value(); }

void MeasureFile::add(std::string_view svg, const Rect& box, const Rect& area,
                      const RawPicture& sketch) {
  const auto* data = reinterpret_cast<const Bytef*>(sketch.data.data());
  const uLong bytes = sizeof(std::uint32_t) * sketch.data.size();
  std::string packed(compressBound(bytes), '\0');
  uLongf size = packed.size();
  const int result =
      compress2(reinterpret_cast<Bytef*>(packed.data()), &size, data, bytes, Z_BEST_COMPRESSION);
  if (result != Z_OK) throw std::runtime_error("can't compress a sketch");

  made->entries.push_back({.drawing = hashOf(svg),
                           .box = box,
                           .area = area,
                           .width = sketch.width,
                           .height = sketch.height,
                           .from = made->sketches.size(),
                           .size = size});
  made->sketches.append(packed, 0, size);
}
