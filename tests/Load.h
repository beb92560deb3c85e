#pragma once

#include "model/xml/XMLBook.h"

// Loads a catalogue from `text` instead of its file.
template <class Book>
void load(const char* file, const char* text) {
  XMLBook::addXML(file, std::string_view(text));
  Book::init();
}
