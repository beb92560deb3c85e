#pragma once

#include "model/xml/XMLBook.h"

// Fills the catalogue `Book` from this text instead of the file.
template <class Book>
void load(const char* file, const char* text) {
  XMLBook::addXML(file, std::string_view(text));
  Book::init();
}
