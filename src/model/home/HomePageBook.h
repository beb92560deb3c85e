#pragma once

#include <vector>

#include "model/book/BaseBook.h"
#include "model/utility/DateRef.h"

// A banner that is shown for a limited time.
class PageButtonEventRef : public DateRef {
 public:
  explicit PageButtonEventRef(const pugi::xml_node& event);

  const std::string& backgroundAssetURL() const { return image_; }  // file name

 private:
  std::string image_;
};

// The banners for a button that opens a page.
class PageButtonRef {
 public:
  explicit PageButtonRef(const pugi::xml_node& banners);

  // These functions return the current banner and the next one, or null.
  const PageButtonEventRef* getCurrentEvent() const;
  const PageButtonEventRef* getNextEvent() const;
  std::string getCurrentBackgroundURL() const;  // empty if there is no banner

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
