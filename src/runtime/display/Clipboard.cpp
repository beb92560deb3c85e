/*
 * Connects the replaceable clipboard functions to SDL, and announces each copy to other programs.
 */
#include "runtime/display/Clipboard.h"

#include <SDL.h>

#include "runtime/display/Desktop.h"

std::function<std::string()> Clipboard::read = [] {
  char* text = SDL_GetClipboardText();
  // Copies the text before SDL's buffer is freed.
  const std::string copy = text ? text : "";
  SDL_free(text);
  return copy;
};

std::function<void(const std::string&)> Clipboard::write = [](const std::string& text) {
  SDL_SetClipboardText(text.c_str());
  Desktop::announceCopy();
};
