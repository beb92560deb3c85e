#pragma once

#include "model/book/Catalogue.h"

// A bundle that players can also get by watching a video.
class VideoOfferRef : public BaseRef {
 public:
  explicit VideoOfferRef(const pugi::xml_node& offer);

  const std::string& groupID() const { return groupID_; }  // offers in a group share their cooldown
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
  static Record<VideoOfferRef> lookupByBundleID(int bundleID);  // first match, or null
  static std::vector<Record<VideoOfferRef>> lookupByGroupID(std::string_view groupID);
};
