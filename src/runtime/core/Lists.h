#pragma once

#include <iterator>
#include <utility>

// Returns the element at an index, or the fallback if the index is out of range.
template <class List>
typename List::value_type valueAt(const List& list, int place,
                                  const typename List::value_type& fallback = {}) {
  return place >= 0 && place < std::ssize(list) ? list[place] : fallback;
}

// Sets the element at an index, first extending the list with `filler` if necessary. Returns false
// and changes nothing if the index is negative or absurdly large.
template <class List>
bool setValueAt(List& list, int place, typename List::value_type value,
                const typename List::value_type& filler = {}) {
  constexpr int last = 100'000;
  if (place < 0 || place > last) return false;
  if (place >= std::ssize(list)) list.resize(place + 1, filler);
  list[place] = std::move(value);
  return true;
}
