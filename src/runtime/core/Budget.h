#pragma once

#include <cstddef>

// Limits for files from the content host. Even a small file can need a lot of memory or time once
// it is decoded.
struct Budget {
  // Bytes per downloaded file.
  static constexpr std::size_t download = 8 << 20;
  static constexpr std::size_t answer = 1 << 20;  // default limit for web requests, in bytes

  static constexpr std::size_t pixelsToRead = 4 << 20;  // pixels per picture
  // Total bytes of all pictures. Near this limit, new pictures are scaled down.
  static constexpr std::size_t pictures = 192 << 20;

  static constexpr std::size_t figurePixels = 4 << 20;  // total pixels of all pictures in a figure
  static constexpr std::size_t figureText = 4 << 20;    // bytes per file in a figure's archive
  // JSON values per file in a figure's archive.
  static constexpr std::size_t figureValues = 100'000;

  static constexpr std::size_t clipText = 128 << 10;   // bytes per clip
  static constexpr std::size_t clipAttribute = 4'000;  // bytes per attribute, such as a path
  static constexpr int clipElements = 1'500;
  // Bytes of all drawings in a clip, including their sketches.
  static constexpr std::size_t clipBytes = 8 << 20;
  static constexpr double clipArea = 2e6;  // total area of all pictures in a clip, in square units
  // Milliseconds for reading a clip and sketching its pictures. Our own clips take about 31.
  static constexpr double clipTime = 1000;
};
