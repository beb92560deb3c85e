#pragma once

#include <cstddef>

// What the files of the content host may become, however small they are themselves. Our own content
// takes a part of it.
struct Budget {
  static constexpr std::size_t download = 8 << 20;  // bytes of any file, and of a sound for good
  static constexpr std::size_t answer = 1 << 20;  // of a list or another text that is read at once

  static constexpr std::size_t pixelsToRead = 4 << 20;  // of a picture
  // Bytes of all pictures: the nearer they come to it, the coarser is the next.
  static constexpr std::size_t pictures = 192 << 20;

  static constexpr std::size_t figurePixels = 4 << 20;  // of all its pages
  static constexpr std::size_t figureText = 4 << 20;    // bytes of an entry
  static constexpr std::size_t figureValues = 100'000;  // of an entry

  static constexpr std::size_t clipText = 128 << 10;   // bytes
  static constexpr std::size_t clipAttribute = 4'000;  // bytes, such as of an outline
  static constexpr int clipElements = 1'500;
  static constexpr std::size_t clipBytes = 8 << 20;  // of all its drawings, before they are shown
  static constexpr double clipArea = 2e6;            // of all its pictures, in square units
  // Milliseconds to read it and to sketch its pictures. Ours take 31, and some times that on a slow
  // machine.
  static constexpr double clipTime = 1000;
};
