#include "runtime/art/MeasureFile.h"

#include <algorithm>
#include <fcntl.h>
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

std::uint64_t hashOf(std::string_view svg) { return std::hash<std::string_view>()(svg); }

}  // namespace

void MeasureFile::use(const fs::path& path) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  void* const mapped = mmap(nullptr, fs::file_size(path), PROT_READ, MAP_PRIVATE, file, 0);
  close(file);
  content = mapped == MAP_FAILED ? nullptr : static_cast<const char*>(mapped);
}

const Entry* MeasureFile::find(std::string_view svg) {
  [[maybe_unused]] static const bool opened = [] {
    try {
      if (!content) use(Files::resource("artwork.measures"));
      return true;
    } catch (const std::exception&) {
      return false;
    }
  }();
  if (made) return nullptr;
  const std::uint64_t hash = hashOf(svg);
  const auto found = std::ranges::lower_bound(entries(), hash, {}, &Entry::drawing);
  return found != entries().end() && found->drawing == hash ? &*found : nullptr;
}

RawPicture Entry::sketch() const {
  RawPicture picture{width, height, std::vector<std::uint32_t>(std::size_t(width) * height)};
  uLongf bytes = 4 * picture.data.size();
  if (uncompress(reinterpret_cast<Bytef*>(picture.data.data()), &bytes,
                 reinterpret_cast<const Bytef*>(content) + from, size) != Z_OK)
    throw std::runtime_error("the measurements of the artwork are damaged");
  return picture;
}

void MeasureFile::make(const fs::path& file, const std::function<void()>& read) {
  made.emplace();
  read();
  auto& [list, sketches] = *made;
  std::ranges::sort(list, {}, &Entry::drawing);
  const std::uint64_t count = list.size(), head = sizeof count + count * sizeof(Entry);
  for (Entry& entry : list) entry.from += head;
  std::string all(reinterpret_cast<const char*>(&count), sizeof count);
  all.append(reinterpret_cast<const char*>(list.data()), count * sizeof(Entry));
  Files::write(file, all + sketches);
  made.reset();
}

bool MeasureFile::making() { return made.has_value(); }

void MeasureFile::add(std::string_view svg, const Rect& box, const Rect& area,
                      const RawPicture& sketch) {
  const uLong bytes = 4 * sketch.data.size();
  std::string packed(compressBound(bytes), '\0');
  uLongf size = packed.size();
  if (compress2(reinterpret_cast<Bytef*>(packed.data()), &size,
                reinterpret_cast<const Bytef*>(sketch.data.data()), bytes, 9) != Z_OK)
    throw std::runtime_error("can't compress a sketch");
  made->entries.push_back(
      {hashOf(svg), box, area, sketch.width, sketch.height, made->sketches.size(), size});
  made->sketches.append(packed, 0, size);
}
