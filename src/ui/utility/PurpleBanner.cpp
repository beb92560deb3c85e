/*
 * Shows upper-case text on the "PurpleBanner" artwork, and registers the class under that symbol
 * at startup.
 */
#include "ui/utility/PurpleBanner.h"

#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Captions.h"

namespace {
const AtStartup registration([] { Art::define<PurpleBanner>("PurpleBanner"); });
}

PurpleBanner::PurpleBanner(std::string_view text) {
  // This comes before setBannerText(), which looks up the artwork's text field by name.
  Art::fill(*this, "PurpleBanner");
  mouseEnabled = mouseChildren = false;
  setBannerText(text);
}

void PurpleBanner::setBannerText(std::string_view text) {
  Util::setFittedText(child<TextField>("bannerTxt"), Util::upperCase(text));
}
