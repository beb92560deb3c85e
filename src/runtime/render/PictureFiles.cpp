#include <png.h>
#include <setjmp.h>
#include <stdio.h>
// jpeglib.h requires stdio.h to be included first.
#include <algorithm>
#include <array>
#include <jerror.h>
#include <jpeglib.h>
#include <stdexcept>
#include <string>
#include <string_view>
#include <zlib.h>

#include "runtime/render/Pixels.h"

namespace {

[[noreturn]] void fail(const std::string& what, const char* why) {
  throw std::runtime_error(what + ": " + why);
}

bool fits(std::uint64_t width, std::uint64_t height, std::size_t maxPixels) {
  return std::max(width, height) <= Pixels::maxSize && width * height <= maxPixels;
}

// Returns a transparent picture of this size. Throws if it would be too large.
RawPicture emptyPicture(std::uint64_t width, std::uint64_t height, std::size_t maxPixels) {
  if (width < 1 || height < 1 || !fits(width, height, maxPixels))
    fail("unreadable picture", "its size is out of range");

  RawPicture picture{static_cast<int>(width), static_cast<int>(height), {}};
  picture.data.resize(width * height);
  return picture;
}

std::uint32_t premultiplied(std::uint32_t pixel) {
  const std::uint32_t alpha = pixel >> 24;
  if (alpha == 255) return pixel;
  std::uint32_t result = alpha << 24;
  for (int shift : {0, 8, 16}) {
    const std::uint32_t channel = (pixel >> shift) & 255;
    const std::uint32_t multiplied = (channel * alpha + 127) / 255;
    result |= multiplied << shift;
  }
  return result;
}

std::uint32_t unpremultiplied(std::uint32_t pixel) {
  const std::uint32_t alpha = pixel >> 24;
  if (alpha == 255 || alpha == 0) return pixel;
  std::uint32_t result = alpha << 24;
  for (int shift : {0, 8, 16}) {
    const std::uint32_t channel = (pixel >> shift) & 255;
    const std::uint32_t divided = (channel * 255 + alpha / 2) / alpha;
    result |= std::min(divided, 255u) << shift;
  }
  return result;
}

// libpng's simplified API, which handles errors without setjmp() in our code.
struct PngImage {
  png_image image{};
  PngImage() { image.version = PNG_IMAGE_VERSION; }
  ~PngImage() { png_image_free(&image); }
};

// A PNG file begins with a signature, which is followed by chunks. Besides its data, each chunk has
// four bytes each for its length, its name and, at the end, its checksum.
constexpr std::size_t signatureSize = 8;
constexpr std::size_t chunkHeadSize = 4 + 4, emptyChunkSize = chunkHeadSize + 4;

// Checks how large a picture's data is after decompression, because libpng has no limit.
class Unpacked {
 public:
  Unpacked() { inflateInit(&zip_); }
  ~Unpacked() { inflateEnd(&zip_); }
  Unpacked(const Unpacked&) = delete;

  // Decompresses the next part of the data. Returns false if everything so far is too large.
  bool fits(std::span<const std::uint8_t> data) {
    // The worst case is 16 bits per colour, with one pixel per row.
    constexpr std::size_t maxBytes = 9 * Budget::pixelsToRead;
    zip_.next_in = const_cast<std::uint8_t*>(data.data());
    zip_.avail_in = static_cast<unsigned>(data.size());
    int result = Z_OK;
    while (result == Z_OK && zip_.total_out <= maxBytes) {
      std::array<std::uint8_t, 1 << 15> ignored;
      zip_.next_out = ignored.data();
      zip_.avail_out = ignored.size();
      result = inflate(&zip_, Z_NO_FLUSH);
    }
    return zip_.total_out <= maxBytes;
  }

 private:
  z_stream zip_{};
};

// Returns the first chunk in the rest of a PNG file, and removes it from there. If the file is
// damaged, the chunk may be incomplete.
std::span<const std::uint8_t> takeChunk(std::span<const std::uint8_t>& rest) {
  const std::size_t dataSize = rest.size() < 4 ? 0 : png_get_uint_32(rest.data());
  const auto chunk = rest.first(std::min(rest.size(), emptyChunkSize + dataSize));
  rest = rest.subspan(chunk.size());
  return chunk;
}

// Returns the four letters behind the chunk's length, or fewer if the file is damaged.
std::string_view nameOf(std::span<const std::uint8_t> chunk) {
  const std::string_view text(reinterpret_cast<const char*>(chunk.data()), chunk.size());
  return text.substr(std::min<std::size_t>(4, text.size()), 4);
}

// Throws if the pixels of a PNG file need too much memory.
void checkPixels(std::span<const std::uint8_t> file) {
  constexpr std::size_t alwaysSafe = 1 << 18;  // bytes; smaller files needn't be checked
  if (file.size() <= alwaysSafe) return;

  Unpacked unpacked;
  auto rest = file.subspan(signatureSize);
  while (!rest.empty()) {
    const auto chunk = takeChunk(rest);
    const bool hasPixels = nameOf(chunk) == "IDAT" && chunk.size() > emptyChunkSize;
    if (!hasPixels) continue;

    const auto pixels = chunk.subspan(chunkHeadSize, chunk.size() - emptyChunkSize);
    if (!unpacked.fits(pixels)) fail("unreadable PNG", "its data is too large");
  }
}

// Removes text, colour profiles and other metadata, because libpng would decompress them without a
// size limit.
std::vector<std::uint8_t> withoutMetadata(std::span<const std::uint8_t> file) {
  static constexpr std::string_view wanted[] = {"IHDR", "PLTE", "IDAT", "IEND",
                                                "tRNS", "gAMA", "cHRM", "sRGB"};
  std::vector<std::uint8_t> kept(file.begin(), file.begin() + signatureSize);
  auto rest = file.subspan(signatureSize);
  while (!rest.empty()) {
    const auto chunk = takeChunk(rest);
    const bool isWanted = std::ranges::count(wanted, nameOf(chunk)) > 0;
    if (isWanted) kept.insert(kept.end(), chunk.begin(), chunk.end());
  }
  return kept;
}

RawPicture decodePng(std::span<const std::uint8_t> whole, std::size_t maxPixels) {
  checkPixels(whole);
  const std::vector<std::uint8_t> file = withoutMetadata(whole);
  PngImage png;
  if (!png_image_begin_read_from_memory(&png.image, file.data(), file.size()))
    fail("unreadable PNG", png.image.message);

  RawPicture picture = emptyPicture(png.image.width, png.image.height, maxPixels);
  png.image.format = PNG_FORMAT_BGRA;
  // Assume sRGB if a 16-bit file doesn't specify its colours.
  png.image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
  constexpr int rowsWithoutGaps = 0;
  if (!png_image_finish_read(&png.image, nullptr, picture.data.data(), rowsWithoutGaps, nullptr))
    fail("unreadable PNG", png.image.message);
  std::transform(picture.data.begin(), picture.data.end(), picture.data.begin(), premultiplied);
  return picture;
}

// libjpeg reports errors with longjmp(), so functions between setjmp() and the library must not
// contain any objects with a destructor. Their callers own these objects instead.
struct JpegErrors {
  jpeg_error_mgr manager;
  jmp_buf back;
  char text[JMSG_LENGTH_MAX] = "";

  JpegErrors() {
    jpeg_std_error(&manager);
    manager.error_exit = [](j_common_ptr common) { from(common).leave(common); };
    manager.emit_message = [](j_common_ptr common, int) {
      // Reject incomplete files, because the library would fill the missing part with grey.
      const int code = common->err->msg_code;
      if (code == JWRN_JPEG_EOF || code == JWRN_HIT_MARKER) from(common).leave(common);
    };
  }

  static JpegErrors& from(j_common_ptr common) {
    return *reinterpret_cast<JpegErrors*>(common->err);
  }
  [[noreturn]] void leave(j_common_ptr common) {
    manager.format_message(common, text);
    longjmp(back, 1);
  }
};

struct JpegReader {
  JpegErrors errors;
  jpeg_decompress_struct info{};
  jpeg_progress_mgr progress{};
  ~JpegReader() { jpeg_destroy_decompress(&info); }

  // Reads the size of the picture. Returns false if the file is damaged.
  bool start(std::span<const std::uint8_t> file, std::size_t maxPixels) {
    info.err = &errors.manager;
    if (setjmp(errors.back)) return false;  // the library comes back here after an error
    jpeg_create_decompress(&info);
    progress.progress_monitor = limitPasses;
    info.progress = &progress;
    jpeg_mem_src(&info, file.data(), file.size());
    jpeg_read_header(&info, TRUE);
    info.out_color_space = JCS_EXT_BGRA;

    // Reduce large pictures, but only to half their size, because some files need memory for all
    // their pixels anyway.
    info.scale_denom = 8;
    for (info.scale_num = 8; info.scale_num >= 4; --info.scale_num) {
      jpeg_calc_output_dimensions(&info);
      if (fits(info.output_width, info.output_height, maxPixels)) break;
    }
    return true;
  }

  // Rejects files with too many passes, because a small file can contain thousands of them.
  static void limitPasses(j_common_ptr common) {
    if (reinterpret_cast<j_decompress_ptr>(common)->input_scan_number <= 100) return;
    common->err->msg_code = JERR_BAD_PROGRESSION;
    common->err->error_exit(common);
  }

  // Decodes the pixels. Returns false if the file is damaged.
  bool read(std::uint32_t* data) {
    if (setjmp(errors.back)) return false;
    jpeg_start_decompress(&info);
    while (info.output_scanline < info.output_height) {
      JSAMPROW row = reinterpret_cast<JSAMPROW>(
          data + static_cast<std::size_t>(info.output_scanline) * info.output_width);
      jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_finish_decompress(&info);
    return true;
  }
};

RawPicture decodeJpeg(std::span<const std::uint8_t> file, std::size_t maxPixels) {
  JpegReader jpeg;
  if (!jpeg.start(file, maxPixels)) fail("unreadable JPEG", jpeg.errors.text);
  RawPicture picture = emptyPicture(jpeg.info.output_width, jpeg.info.output_height, maxPixels);
  if (!jpeg.read(picture.data.data())) fail("unreadable JPEG", jpeg.errors.text);
  return picture;
}

bool isPng(std::span<const std::uint8_t> file) {
  return file.size() > signatureSize && png_sig_cmp(file.data(), 0, signatureSize) == 0;
}

bool isJpeg(std::span<const std::uint8_t> file) {
  return file.size() > 3 && file[0] == 0xFF && file[1] == 0xD8 && file[2] == 0xFF;
}

}  // namespace

RawPicture RawPicture::decode(std::span<const std::uint8_t> file, std::size_t maxPixels) {
  if (isPng(file)) return decodePng(file, maxPixels);
  if (isJpeg(file)) return decodeJpeg(file, maxPixels);
  fail("unreadable picture", "neither PNG nor JPEG");
}

std::vector<std::uint8_t> Pixels::encodePng() const {
  std::vector<std::uint32_t> colors(raw_.data.size());
  std::transform(raw_.data.begin(), raw_.data.end(), colors.begin(), unpremultiplied);
  PngImage png;
  png.image.width = width();
  png.image.height = height();
  png.image.format = PNG_FORMAT_BGRA;
  png.image.flags = PNG_IMAGE_FLAG_FAST;  // fast compression, because the game waits for it
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png.image);
  std::vector<std::uint8_t> file(size);
  if (!png_image_write_to_memory(&png.image, file.data(), &size, 0, colors.data(), 0, nullptr))
    fail("can't write a PNG", png.image.message);
  file.resize(size);
  return file;
}
