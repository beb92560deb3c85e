/*
 * Fills a catalogue with post templates from XML and finds one by its event. init() empties the
 * table first, so running it again replaces the old posts rather than adding to them.
 */
#include "model/social/SocialBook.h"

#include <algorithm>

using namespace XMLReader;

void SocialBook::init() {
  records_.clear();
  const pugi::xml_node book = XMLBook::getXML("SocialBook.xml");
  for (const pugi::xml_node& post : elements(book, "feedposts", "feedpost")) {
    const auto record = std::make_shared<const SocialReference>(
        SocialReference{.id = integer(post, "id"),
                        .event = text(post, "event"),
                        .title = text(post, "title"),
                        .description = text(post, "description"),
                        .caption = text(post, "caption"),
                        .linkURL = text(post, "link"),
                        .iconURL = text(post, "image")});
    // Append posts with a low id, because it could already belong to another post.
    const bool isHighestID = record->id >= size();
    // The place can differ from the post's own id, which stays unchanged in the record.
    const int place = isHighestID ? record->id : size();
    records_.put(place, record);
  }
}

// Compares case-sensitively and skips empty places in the table.
Record<SocialReference> SocialBook::lookupByEvent(std::string_view event) {
  for (const Record<SocialReference>& post : records_)
    if (post && post->event == event) return post;
  return nullptr;
}
