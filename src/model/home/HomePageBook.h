#pragma once

#include <vector>

#include "model/book/BaseBook.h"
#include "model/utility/DateRef.h"

// A banner that shows for some time.
class PageButtonEventRef : public DateRef {
 public:
  explicit PageButtonEventRef(const pugi::xml_node& event);

  const std::string& backgroundAssetURL() const { return image_; }  // a file name

 private:
  std::string image_;
};

// The banners of the button that leads to a page.
class PageButtonRef {
 public:
  explicit PageButtonRef(const pugi::xml_node& banners);

  // The first in the file that shows now, and the first still to come; or none.
  const PageButtonEventRef* getCurrentEvent() const;
  const PageButtonEventRef* getNextEvent() const;
  std::string getCurrentBackgroundURL() const;  // empty for no banner

 private:
  std::string defaultImage_;
  std::vector<PageButtonEventRef> events_;
};

class HomePageBook {
 public:
  static void init();
  static Record<PageButtonRef> lookupButton(int page) { return pages_.lookup(page); }

 private:
  static inline IdTable<PageButtonRef> pages_;
};
