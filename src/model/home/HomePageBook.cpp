/*
 * Chooses the banner image for each home page button by date. init builds one PageButtonRef per
 * button found in the XML, and getCurrentBackgroundURL shows the current event's image or else the
 * default.
 */
#include "model/home/HomePageBook.h"

#include <algorithm>

#include "model/assets/AssetURL.h"
#include "plugins/ServerPlugin.h"
#include "utility/Dates.h"

using namespace XMLReader;

PageButtonEventRef::PageButtonEventRef(const pugi::xml_node& event)
    : DateRef(Util::parseDate(text(event, "startDate")), Util::parseDate(text(event, "endDate"))),
      image_(text(event, "image")) {}

PageButtonRef::PageButtonRef(const pugi::xml_node& banners)
    : defaultImage_(text(banners, "defaultImage")) {
  for (const pugi::xml_node& event : elements(banners, "event")) events_.emplace_back(event);
}

const PageButtonEventRef* PageButtonRef::getCurrentEvent() const {
  // If events overlap, the first one listed wins.
  const auto event = std::ranges::find_if(events_, &PageButtonEventRef::isValid);
  // The pointer refers to an element of `events_`, so it is valid only as long as this object
  // exists.
  return event == events_.end() ? nullptr : &*event;
}

const PageButtonEventRef* PageButtonRef::getNextEvent() const {
  // Takes the first future event in list order, which is the nearest one only if the events are
  // listed by start date.
  const auto event = std::ranges::find_if(events_, [](const PageButtonEventRef& event) {
    return event.startDate() > ServerPlugin::getDate();
  });
  return event == events_.end() ? nullptr : &*event;
}

std::string PageButtonRef::getCurrentBackgroundURL() const {
  const PageButtonEventRef* event = getCurrentEvent();
  const std::string& image = event ? event->backgroundAssetURL() : defaultImage_;
  // Without this check, an empty file name would give the path of the folder.
  return image.empty() ? "" : AssetURL::HOMEPAGE_IMAGE_BANNERS + image;
}

void HomePageBook::init() {
  // These are the ids in the class Page, which belongs to a higher layer.
  constexpr int eventsPage = 1, storyPage = 2, guildPage = 3, shopPage = 4;
  constexpr struct {
    const char* element;
    int page;
  } pages[] = {
      {"event", eventsPage}, {"story", storyPage}, {"guild", guildPage}, {"shop", shopPage}};

  pages_.clear();
  const pugi::xml_node banners = XMLBook::getXML("HomePageBook.xml").child("banners");
  for (const auto& [element, page] : pages)
    if (const pugi::xml_node button = banners.child(element))
      pages_.put(page, std::make_shared<const PageButtonRef>(button));
}
