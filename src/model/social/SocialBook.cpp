#include "model/social/SocialBook.h"

#include <algorithm>

using namespace XMLReader;

void SocialBook::init() {
  records_.clear();
  for (const pugi::xml_node& post :
       elements(XMLBook::getXML("SocialBook.xml"), "feedposts", "feedpost")) {
    const int id = integer(post, "id");
    // If the id is already taken, append the post instead of replacing the earlier one.
    records_.put(std::max(id, size()),
                 std::make_shared<const SocialReference>(SocialReference{
                     id, text(post, "event"), text(post, "title"), text(post, "description"),
                     text(post, "caption"), text(post, "link"), text(post, "image")}));
  }
}

Record<SocialReference> SocialBook::lookupByEvent(std::string_view event) {
  for (const Record<SocialReference>& post : records_)
    if (post && post->event == event) return post;
  return nullptr;
}
