/*
 * Loads the video offers from an XML catalogue, where each offer takes its group from the
 * enclosing element, and finds them by bundle or by group with a linear scan over the loaded
 * records.
 */
#include "model/supersonic/VideoOfferBook.h"

#include <algorithm>

using namespace XMLReader;

VideoOfferRef::VideoOfferRef(const pugi::xml_node& offer)
    : BaseRef(integer(offer, "id"), text(offer, "name")),
      groupID_(text(offer.parent(), "id")),
      bundleID_(integer(offer, "bundleID")),
      duration_(integer(offer, "duration")) {}

void VideoOfferBook::init() {
  build(elements(XMLBook::getXML("VideoOfferBook.xml"), "group", "offer"));
}

Record<VideoOfferRef> VideoOfferBook::lookupByBundleID(int bundleID) {
  for (const Record<VideoOfferRef>& offer : records_)
    if (offer->bundleID() == bundleID) return offer;
  return nullptr;
}

std::vector<Record<VideoOfferRef>> VideoOfferBook::lookupByGroupID(std::string_view groupID) {
  std::vector<Record<VideoOfferRef>> group;
  // Keeps the order of `records_`; an unknown group gives an empty list.
  std::ranges::copy_if(records_, std::back_inserter(group),
                       [=](const auto& offer) { return offer->groupID() == groupID; });
  return group;
}
