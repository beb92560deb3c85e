#include <gmock/gmock.h>
#include <malloc.h>
#include <random>
#include <unistd.h>

#include "runtime/art/Art.h"
#include "runtime/art/Drawing.h"
#include "runtime/art/Symbol.h"
#include "runtime/core/Background.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Clip.h"
#include "runtime/storage/Files.h"
#include "tests/Times.h"

using testing::HasSubstr;

static std::string document(const std::string& body, const std::string& root = "") {
  return "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' "
         "viewBox='0 0 100 100' " +
         root + ">" + body + "</svg>";
}

static Ref<Sprite> readUntrusted(std::string_view text) {
  return Symbol::read(text, Svg::Source::untrusted)->group.create();
}

TEST(UntrustedArtwork, IsRejectedWithReason) {
  std::string dots;
  for (int i = 0; i < 1400; ++i) dots += "<circle id='dot" + std::to_string(i) + "' r='1'/>";
  const std::pair<std::string, const char*> cases[] = {
      {document("<rect fill='uRL(#m)'/>"), "another file"},
      {document("<text>\xF0\x9F\x91\xA9</text>"), "<text> isn't allowed"},
      {document("<text id='a' font-family='Nunito' font-size='9'>W</text>"),
       "<text> isn't allowed"},
      {document("<g opacity='.9'><rect/></g>"), "only shapes can have an opacity"},
      {document("<svg viewBox='0 0 .1 .1'/>"), "nested <svg>"},
      {document("<rect id='a'/><use href='#a'/>"), "<use> isn't allowed"},
      {document("<path d='M0 0" + times(300, "L800 9L7 480L5 3") + "'/>"),
       "attribute d is too long"},
      {document(dots), "too much time or memory"},
      {document("<rect mask='url(#m)'/>"), "this mask isn't allowed: url(#m)"},
      {document("<g style='mix-blend-mode:multiply'/>"), "this mix-blend-mode"},
      {document("<rect filter='" + times(300, "blur(9px) ") + "'/>"), "this filter"},
      {document("<path id='p'/><path style='marker-mid: url(#p)'/>"), "this marker-mid"},
      {document("<filter id='f'/>"), "<filter> isn't allowed"},
      {"", "invalid XML"},
      {"<svg viewBox='0 0 1 1'><g>", "invalid XML"},
      {"<html/>", "root element"},
      {"<svg/>", "viewBox"},
      {"<!DOCTYPE svg [<!ENTITY a 'b'>]>" + document("&a;"), "entities"},
      {document("<script>1</script>"), "script"},
      {document("<style>@import 'x.css'</style>"), "style"},
      {document("<foreignObject/>"), "foreignObject"},
      {document("<image href='ui/StoneTile.svg'/>"), "image"},
      {document("<feImage href='x.png'/>"), "another file"},
      {document("<use xlink:href='file:///etc/passwd#a'/>"), "another file"},
      {document("<rect fill='url(http://a/b.svg#c)'/>"), "another file"},
      {document("<rect style='fill : URL(#c)'/>"), "another file"},
      {document("<rect fill='u\\72l(b.svg#c)'/>"), "backslash"},
      {document("<rect width='9' height='9' fill='url(#nothing)'/>"), "nothing has the id"},
      {document(times(60, "<g>") + times(60, "</g>")), "nested too deeply"},
      {document(times(1500, "<g/>")), "too many elements"},
      {document(times(128 << 10, " ")), "too long"},
      {document("<rect id='a'/><rect id='a'/>"), "two elements"},
      {document("<rect id='a' width='1e5' height='1e5'/>"), "too large"},
      {document("", "data-frames='1e9'"), "data-frames"},
      {document("", "data-frames='9' data-labels='a:5 b:3'"), "label"},
      {document("<g id='a' data-keys='5 x=1; 3 x=2'/>", "data-frames='9'"), "must increase"},
      {document("<g id='a' data-keys='5 x=nan'/>", "data-frames='9'"), "invalid key"},
      {document("<rect id='a' transform='matrix(1 0 1 1 0 0)'/>"), "skewed"},
      {document("<rect id='a'/>", "data-kind='button'"), "states"},
      {document("<rect width='5' height='5'/>", "data-kind='button'"), "states"},
  };

  for (const auto& [text, reason] : cases) {
    SCOPED_TRACE(text.substr(0, 200));
    try {
      readUntrusted(text);
      ADD_FAILURE() << "not rejected, although: " << reason;
    } catch (const std::runtime_error& error) {
      EXPECT_THAT(error.what(), HasSubstr(reason));
    }
  }
}

// A red frame with a blue square in its middle, as Inkscape saves it.
static const char* const savedByInkscape =
    R"svg(<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<svg width="210mm" height="297mm" viewBox="0 0 80 80" version="1.1" id="svg1" space="preserve"
    style="overflow:visible;enable-background:new 0 0 80 80" xmlns="http://www.w3.org/2000/svg"
    xmlns:xlink="http://www.w3.org/1999/xlink" xmlns:svg="http://www.w3.org/2000/svg">
  <defs id="defs1">
    <linearGradient id="linearGradient1"><stop style="stop-color:#0000ff;stop-opacity:1" offset="0"
      id="stop1"/></linearGradient>
    <radialGradient xlink:href="#linearGradient1" id="radialGradient2" cx="40" cy="40" fx="40"
      fy="40" r="30" gradientTransform="matrix(1,0,0,0.5,0,20)" gradientUnits="userSpaceOnUse"/>
  </defs>
  <g id="layer1" style="display:inline;opacity:1;mix-blend-mode:normal">
    <path style="fill:rgb(100%, 0%, 0%);fill-rule:evenodd;stroke:none;stroke-width:0.264583px;
      stroke-miterlimit:4;stroke-dasharray:none;paint-order:normal;marker:none;font-family:Sans;
      -inkscape-stroke:none"
      d="M 0,0 H 80 V 80 H 0 Z M 20,20 H 60 V 60 H 20 Z" id="rect3"/>
    <polygon points="30,30 50,30 50,50 30,50 " style="fill:url(#radialGradient2)" id="polygon4"/></g>
</svg>)svg";

TEST(UntrustedArtwork, SavedByInkscapeIsAccepted) {
  constexpr std::uint32_t red = 0xFFFF0000, blue = 0xFF0000FF, transparent = 0;

  const auto picture = readUntrusted(savedByInkscape)->snapshot();

  EXPECT_EQ(picture->at(10, 10), red) << "in the frame";
  EXPECT_EQ(picture->at(25, 25), transparent) << "between the frame and the square";
  EXPECT_EQ(picture->at(40, 40), blue) << "in the square";
}

// Draws these elements without the checks that downloaded files go through first.
static Rect boxOf(const std::string& elements) {
  return Drawing::single(
             "<svg xmlns='http://www.w3.org/2000/svg' "
             "xmlns:xlink='http://www.w3.org/1999/xlink'>" +
             elements + "</svg>")
      ->box();
}

// If the drawing library opened the file, the picture would be larger than the square.
TEST(UntrustedArtwork, CannotOpenFiles) {
  const std::string path = Files::project("art/Preloader.svg");
  ASSERT_THAT(Files::read(path), HasSubstr("<g id=\"fartree\""));
  const std::string square = "<rect width='9' height='9'/>";

  for (const std::string& address : {path, "file://" + path}) {
    const std::string image = "<image xlink:href='" + address + "' width='50' height='50'/>";
    const std::string use = "<use xlink:href='" + address + "#fartree'/>";
    EXPECT_EQ(boxOf(square + image + use), (Rect{0, 0, 9, 9})) << address;
  }
}

// Older versions of the drawing library fail at this scale, because of the gradient's odd matrix.
// The game then has to show a coarser picture.
TEST(UntrustedArtwork, IsVisibleEvenIfItCannotBeDrawnAtThisScale) {
  constexpr double scale = 6;
  const Ref<Sprite> sprite = readUntrusted(document(R"svg(
    <linearGradient id="odd" gradientTransform="matrix(.001 3.5 0 1 -50 -50)">
      <stop/><stop offset="1" stop-color="blue"/></linearGradient>
    <rect width="99" height="99" fill="red"/>
    <rect width="99" height="99" fill="url(#odd)"/>)svg"));

  const std::uint32_t middle = sprite->snapshot(scale)->at(50 * scale, 50 * scale);

  EXPECT_EQ(middle >> 24, 0xFFu) << "nothing is drawn";
}

namespace {

// Circles that are shown so large that a few of them would need far too much memory.
class HugeCircles : public testing::Test {
 protected:
  static constexpr double SCALE = 1000;

  HugeCircles() {
    for (const char* radius : {"50", "51", "52", "53", "54", "55"})
      circles.push_back(Drawing::single("<svg xmlns='http://www.w3.org/2000/svg'><circle r='" +
                                        std::string(radius) + "'/></svg>"));
  }

  // Without time in the current frame, a circle is drawn in the background.
  static constexpr double NO_TIME = 0;
  void drawAllAtSameTime() {
    for (const auto& circle : circles) circle->raster(SCALE, NO_TIME);
    EXPECT_EQ(Background::running(), int(circles.size()));
    while (Background::running()) Loop::step(0);
  }

  static double bytesOf(const Raster& raster) {
    constexpr double bytesPerPixel = 4;
    return bytesPerPixel * raster.pixels->width() * raster.pixels->height();
  }

  std::vector<std::shared_ptr<const Drawing>> circles;
};

}  // namespace

TEST_F(HugeCircles, StayWithinMemoryLimit) {
  constexpr double megabyte = 1 << 20;
  drawAllAtSameTime();

  double bytes = 0;
  for (const auto& circle : circles) bytes += bytesOf(*circle->raster(SCALE, NO_TIME));

  EXPECT_LT(bytes, 300 * megabyte);
}

// The last circle is drawn coarsely, because the others have used up most of the memory.
TEST_F(HugeCircles, BecomeSharperWhenMemoryIsFreed) {
  for (const auto& circle : circles) circle->raster(SCALE);
  const auto last = circles.back();
  const double coarse = last->raster(SCALE)->scale;

  circles.clear();

  EXPECT_GT(last->raster(SCALE)->scale, coarse);
}

// Exits while another thread is reading clips.
static void exitWhileReading() {
  // Use a single heap, as the game does. Otherwise, a use of freed memory could go unnoticed.
  mallopt(M_ARENA_MAX, 1);

  // Functions for the exit run in reverse order. So this one runs after the tables that the first
  // reading creates would be destroyed, and gives the other thread time to use them.
  std::atexit([] { usleep(50'000); });
  const std::string clip = document("<rect width='9' height='9' fill='#abc'/>");
  readUntrusted(clip);

  const auto readForever = [&clip]() -> int {
    while (true) Symbol::read(clip, Svg::Source::untrusted);
  };
  Background::run(nullptr, readForever, [](int) {});
  std::exit(0);
}

// The static tables that the reader uses must not be destroyed too early. GoogleTest runs suites
// named *DeathTest first, while the process has no other threads yet.
TEST(UntrustedArtworkDeathTest, CanBeReadWhileTheGameExits) {
  EXPECT_EXIT(exitWhileReading(), testing::ExitedWithCode(0), "");
}

// Changes up to three places of a text: replaces a character, or removes a few.
static std::string damaged(std::string text, std::mt19937& random) {
  const std::string characters = "\"'<>&;#-0189.eE=/ \xFF" + std::string(1, '\0');
  const unsigned places = 1 + random() % 3;
  for (unsigned i = 0; i < places; ++i) {
    const std::size_t place = random() % text.size();
    const bool isReplaced = random() % 4 > 0;
    if (isReplaced)
      text[place] = characters[random() % characters.size()];
    else
      text.erase(place, random() % 20);
  }
  return text;
}

static const std::string clipWithMovingArm = document(
    R"svg(
    <defs><linearGradient id="g"><stop offset="0" stop-color="#f00"/></linearGradient></defs>
    <g id="arm" transform="translate(3 4) rotate(5)" data-keys="1 x=0; 5~ y=3 hide">
      <path d="M0 0C1 2 3 4 5 6Z" fill="url(#g)" opacity=".5"/></g>)svg",
    "data-frames='9' data-labels='idle:1' data-slice='1 2 3 4'");

// Reads, plays and measures a clip. Returns false if it is rejected.
static bool canBePlayed(const std::string& text) {
  try {
    const Ref<Sprite> sprite = readUntrusted(text);
    if (auto* clip = dynamic_cast<Clip*>(sprite.get())) clip->goStop(6);
    sprite->width();
    return true;
  } catch (const std::runtime_error&) {
    return false;
  }
}

// Any other exception, a crash or a report by a sanitizer fails this test.
TEST(UntrustedArtwork, IsRejectedOrPlaysWhenDamaged) {
  std::mt19937 random(5);  // the same damage in each run
  int played = 0;
  constexpr int rounds = 400;

  for (int round = 0; round < rounds; ++round)
    if (canBePlayed(damaged(clipWithMovingArm, random))) ++played;

  EXPECT_GT(played, 0) << "the damage is too heavy";
  EXPECT_LT(played, rounds) << "the damage is too light";
}
