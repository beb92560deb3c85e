#pragma once

#include "model/book/Catalogue.h"

// A bundle that can also be had by watching a video.
class VideoOfferRef : public BaseRef {
 public:
  explicit VideoOfferRef(const pugi::xml_node& offer);

  const std::string& groupID() const { return groupID_; }  // those of one group wait together
  int bundleID() const { return bundleID_; }
  int duration() const { return duration_; }

 private:
  std::string groupID_;
  int bundleID_, duration_;
};

class VideoOfferBook : public Catalogue<VideoOfferRef, RecordList<VideoOfferRef>> {
 public:
  static void init();
  static Record<VideoOfferRef> lookupByID(int id) { return lookup(id); }
  static Record<VideoOfferRef> lookupByBundleID(int bundleID);  // the first, or none
  static std::vector<Record<VideoOfferRef>> lookupByGroupID(std::string_view groupID);
};
