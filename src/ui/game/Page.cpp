/*
 * Looks up page names, labels and links in one table, and lets a page be hidden and shown again
 * without destroying it.
 */
#include "ui/game/Page.h"

namespace {

// Name and label may be null, but each row needs a link, because getPageIDFromLink() compares it
// with a string_view.
const struct {
  int page;
  const char *name, *label, *link;
} pages[] = {
    {Page::PAGE_HOME, nullptr, nullptr, "home"},
    {Page::PAGE_EVENTS, "Events", "Events", "events"},
    {Page::PAGE_QUEST, "Story", "Story", "story"},
    {Page::PAGE_GUILD, "Guild", "Guild", "guild"},
    {Page::PAGE_SHOP, "Market", "Market", "market"},
    {Page::PAGE_GUILD_ZONE, "Guild Zone", nullptr, "guild_zone"},
};

}  // namespace

Page::Page(int page, const PageOptions& options)
    : persistant_(options.persistant), page_(page), windowed_(options.windowed) {
  if (windowed_) standAtCenter();
  // The first handler stays, so a derived class must call clearBackListener() before it can set
  // its own.
  listenForBack([this] { dispatchClear(); });
}

const char* Page::getPageName(int page) {
  for (const auto& row : pages) {
    if (row.page == page) return row.name;
  }
  return nullptr;
}

const char* Page::getPageLabel(int page) {
  for (const auto& row : pages) {
    if (row.page == page) return row.label;
  }
  return nullptr;
}

int Page::getPageIDFromLink(std::string_view link) {
  for (const auto& row : pages) {
    if (row.link == link) return row.page;
  }
  return -1;
}

void Page::hide() {
  detach();
  setVisible(false);
  mouseEnabled = false;
}

// Doesn't undo the detach() in hide(), so the page must be added to a parent separately.
void Page::show() {
  setVisible(true);
  mouseEnabled = mouseChildren = true;
}
