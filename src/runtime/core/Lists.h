#pragma once

#include <iterator>
#include <utility>

// Returns the element at an index, or the fallback if the index is out of range.
template <class List>
typename List::value_type valueAt(const List& list, int index,
                                  const typename List::value_type& fallback = {}) {
  return index >= 0 && index < std::ssize(list) ? list[index] : fallback;
}

// Sets the element at an index, first extending the list with `filler` if necessary. Returns false
// and changes nothing if the index is negative or absurdly large.
template <class List>
bool setValueAt(List& list, int index, typename List::value_type value,
                const typename List::value_type& filler = {}) {
  constexpr int MAX_INDEX = 100'000;
  if (index < 0 || index > MAX_INDEX) return false;

  if (index >= std::ssize(list)) list.resize(index + 1, filler);
  list[index] = std::move(value);
  return true;
}
