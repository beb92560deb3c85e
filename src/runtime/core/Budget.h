#pragma once

#include <cstddef>

// Limits for files from the content host, because even a small file can need a lot of memory or
// time once it is decoded. Our own content stays below them.
struct Budget {
  // Bytes per downloaded file. Sounds aren't decoded until they are played, so this also limits
  // their memory.
  static constexpr std::size_t download = 8 << 20;
  static constexpr std::size_t answer = 1 << 20;  // bytes per response to any other web request

  static constexpr std::size_t pixelsToRead = 4 << 20;  // pixels per picture
  // Total bytes of all pictures. The closer they get to this limit, the more the next picture is
  // scaled down.
  static constexpr std::size_t pictures = 192 << 20;

  static constexpr std::size_t figurePixels = 4 << 20;  // total pixels of all pictures in a figure
  static constexpr std::size_t figureText = 4 << 20;    // bytes per file in a figure's archive
  // JSON values per file in a figure's archive.
  static constexpr std::size_t figureValues = 100'000;

  static constexpr std::size_t clipText = 128 << 10;   // bytes per clip
  static constexpr std::size_t clipAttribute = 4'000;  // bytes per attribute, such as a path
  static constexpr int clipElements = 1'500;
  // Bytes of all drawings in a clip before they are shown.
  static constexpr std::size_t clipBytes = 8 << 20;
  static constexpr double clipArea = 2e6;  // total area of all pictures in a clip, in square units
  // Milliseconds for reading a clip and sketching its pictures. Our own clips take about 31 ms, or
  // several times as long on a slow machine.
  static constexpr double clipTime = 1000;
};
