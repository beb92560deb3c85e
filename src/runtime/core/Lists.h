#pragma once

#include <iterator>
#include <utility>

// What stands at a place of a list; the fallback outside of it.
template <class List>
typename List::value_type valueAt(const List& list, int place,
                                  const typename List::value_type& fallback = {}) {
  return place >= 0 && place < std::ssize(list) ? list[place] : fallback;
}

// Puts a value there. A list that is too short grows, with the filler between. False, and nothing
// changed, for a place that no list here has.
template <class List>
bool setValueAt(List& list, int place, typename List::value_type value,
                const typename List::value_type& filler = {}) {
  constexpr int last = 100'000;
  if (place < 0 || place > last) return false;
  if (place >= std::ssize(list)) list.resize(place + 1, filler);
  list[place] = std::move(value);
  return true;
}
