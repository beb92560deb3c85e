#include <cmath>
#include <filesystem>
#include <gmock/gmock.h>
#include <unistd.h>

#include "runtime/art/Art.h"
#include "runtime/art/Drawing.h"
#include "runtime/art/MeasureFile.h"
#include "runtime/art/Picture.h"
#include "runtime/art/Symbol.h"
#include "runtime/core/Background.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Clip.h"
#include "runtime/display/Stage.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"

using testing::ElementsAre;

static Ref<Sprite> read(const std::string& body, const std::string& root = "") {
  const std::string text = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 100 100' " + root +
                           ">" + body + "</svg>";
  return Symbol::read(text, Svg::Source::builtIn)->group.create();
}

static std::vector<std::string> names(const Sprite& sprite) {
  std::vector<std::string> found;
  for (int i = 0; i < sprite.count(); ++i) found.push_back(sprite.at(i)->name);
  return found;
}

// Returns the colour at a point in the object's own coordinates, as 0xAARRGGBB.
static std::uint32_t colorAt(const Sprite& object, double x, double y) {
  const auto frame = make<Sprite>();
  frame->graphics().fill(0, 0);
  frame->graphics().rect(-200, -200, 800, 800);
  frame->add(Ref<DisplayObject>(const_cast<Sprite*>(&object)));
  return frame->snapshot()->at(int(x + 200), int(y + 200));
}

TEST(SymbolFile, ElementsWithIdsBecomeChildrenAndAllOthersScenery) {
  const auto symbol = read(R"svg(
    <defs><linearGradient id="unused"/></defs>
    <rect width="9" height="9"/><circle r="5"/>
    <g id="icon"><path d="M0 0H9V9Z"/></g>
    <rect width="9" height="9"/>)svg");

  const char* scenery = "";

  EXPECT_THAT(names(*symbol), ElementsAre(scenery, "icon", scenery));
}

TEST(SymbolFile, IdsFromEditorsAreNotNames) {
  const auto symbol = read(R"svg(
    <path id="path12" d="M0 0H9V9Z"/>
    <ellipse id="path13-4" rx="9" ry="5"/>
    <g id="layer1"><path id="rect14" d="M0 0H9V9Z"/></g>)svg");

  const char* scenery = "";

  EXPECT_THAT(names(*symbol), ElementsAre(scenery));
}

TEST(SymbolFile, GroupWithoutNamedElementsIsSinglePicture) {
  const auto symbol =
      read("<g id='icon'><path d='M0 0H9V9Z'/><path id='path12' d='M0 0H9V9Z'/></g>");

  EXPECT_TRUE(symbol->child<Picture>("icon").empty());
}

TEST(SymbolFile, NamedElementsBecomeChildrenOfTheirNamedGroup) {
  const auto symbol = read(R"svg(
    <g clip-path="none">
      <g id="panel"><rect id="knob" width="4" height="4"/></g></g>)svg");

  EXPECT_THAT(names(*symbol), ElementsAre("panel"));
  EXPECT_THAT(names(symbol->child<Sprite>("panel")), ElementsAre("knob"));
}

TEST(SymbolFile, DataNameReplacesId) {
  const auto symbol = read("<rect data-name='twin' id='other' width='9' height='9'/>");

  EXPECT_THAT(names(*symbol), ElementsAre("twin"));
}

TEST(SymbolFile, HiddenLayerHidesItsChildren) {
  const auto symbol = read(R"svg(
    <g id="layer1" style="display:none"><g><rect id="a" width="9" height="9"/></g>
      <rect id="place" data-kind="placeholder" width="9" height="9"/></g>
    <g id="layer2"><rect id="b" width="9" height="9"/></g>)svg");

  EXPECT_FALSE(symbol->child("a").visible());
  for (const char* shown : {"b", "place"}) EXPECT_TRUE(symbol->child(shown).visible()) << shown;
}

TEST(SymbolFile, DataHiddenHidesChild) {
  const auto symbol = read("<rect id='hint' data-hidden='true' width='8' height='4'/>");

  EXPECT_FALSE(symbol->child("hint").visible());
}

TEST(SymbolFile, ChildCombinesItsTransformAndOpacityWithThoseOfUnnamedGroup) {
  const auto symbol = read(R"svg(
    <g transform="translate(100 0) scale(2)" opacity=".5">
      <rect id="sign" transform="translate(10 5) rotate(90)" opacity=".5" width="8" height="4"/>
    </g>)svg");

  const DisplayObject& sign = symbol->child("sign");

  EXPECT_EQ(sign.position(), (Point{100 + 2 * 10, 2 * 5}));
  EXPECT_EQ(sign.rotation(), 90);
  EXPECT_EQ(sign.scaleX(), 2);
  EXPECT_EQ(sign.alpha(), 0.5 * 0.5);
}

TEST(SymbolFile, MirroredChildHasNegativeScaleAndNoRotation) {
  const auto symbol = read("<rect id='sign' transform='scale(-2 2)' width='8' height='4'/>");

  EXPECT_EQ(symbol->child("sign").scaleX(), -2);
  EXPECT_EQ(symbol->child("sign").rotation(), 0);
}

TEST(SymbolFile, DataOriginMovesRegistrationPointToCenter) {
  const auto symbol =
      read("<rect id='sign' data-origin='center' x='20' y='30' width='8' height='4'/>");

  EXPECT_EQ(symbol->child("sign").position(), (Point{20 + 8 / 2, 30 + 4 / 2}));
  EXPECT_EQ(symbol->child("sign").bounds(), (Rect{-8 / 2, -4 / 2, 8, 4}));
}

TEST(SymbolFile, PlaceholderIsRegisteredAtItsCorner) {
  const auto symbol =
      read("<rect id='place' data-kind='placeholder' x='20' y='30' width='8' height='4'/>");

  EXPECT_EQ(symbol->child("place").position(), (Point{20, 30}));
  EXPECT_EQ(symbol->child("place").width(), 8);
}

TEST(SymbolFile, TextInheritsItsFormatFromGroups) {
  const auto symbol = read(R"svg(
    <g font-family="Lilita One" font-size="20" fill="#FC0" text-anchor="middle">
      <text id="title">PET
        ROSTER</text></g>)svg");

  const auto& title = symbol->child<TextField>("title");

  EXPECT_EQ(title.text(), "PET ROSTER");
  EXPECT_EQ(title.format().font, "Lilita One");
  EXPECT_EQ(title.format().size, 20);
  EXPECT_EQ(title.format().color, 0xFFCC00u);
  EXPECT_EQ(title.format().align, TextAlign::center);
}

TEST(SymbolFile, CenteredTextIsPlacedByMiddleOfItsBaseline) {
  const auto symbol = read(R"svg(
    <text id="title" x="50" y="40" data-width="80" font-family="Nunito" font-size="20"
      text-anchor="middle">PETS</text>)svg");

  const auto& title = symbol->child<TextField>("title");

  EXPECT_EQ(title.width(), 80);
  EXPECT_EQ(title.x(), 50 - 80 / 2);
  EXPECT_DOUBLE_EQ(title.y() + title.format().baseline(), 40);
}

TEST(SymbolFile, DataAttributesSetPropertiesOfTextField) {
  const auto symbol = read(R"svg(
    <g font-family="Nunito" font-size="15">
      <text id="plain"/>
      <text id="field" font-weight="800" data-height="50" data-effect="shadow" data-wrap="true"
        data-input="true"/></g>)svg");

  const auto& plain = symbol->child<TextField>("plain");

  EXPECT_FALSE(plain.format().bold || plain.wordWrap() || plain.editable() || plain.effect());

  const auto& field = symbol->child<TextField>("field");

  EXPECT_TRUE(field.format().bold);
  EXPECT_TRUE(field.wordWrap());
  EXPECT_TRUE(field.editable());
  EXPECT_TRUE(field.effect());
  EXPECT_EQ(field.height(), 50);
}

TEST(SymbolFile, FormattedPartWithItsOwnPositionStartsNewLine) {
  const auto symbol = read(R"svg(
    <text id="body" x="5" font-family="Nunito" font-size="15"><tspan x="5">One</tspan>
      <tspan x="5" dy="15">two</tspan></text>)svg");

  EXPECT_EQ(symbol->child<TextField>("body").lineCount(), 2);
}

TEST(SymbolFile, TextKeepsSpacesAroundItsFormattedParts) {
  const std::pair<const char*, const char*> cases[] = {
      {"Hello<tspan> world</tspan>", "Hello world"},
      {"Hello <tspan> world</tspan>", "Hello world"},
      {"<tspan>Hello </tspan> world", "Hello world"},
      {"Hel<tspan>lo</tspan>", "Hello"},
      {"Hello<tspan x='0'> world</tspan>", "Hello\nworld"},
      {"Hello<tspan x='0'><tspan x='0'> world</tspan></tspan>", "Hello\nworld"},
  };
  for (const auto& [content, shown] : cases) {
    const auto symbol = read("<text id='greeting' font-family='Nunito' font-size='15'>" +
                             std::string(content) + "</text>");

    EXPECT_EQ(symbol->child<TextField>("greeting").text(), shown) << content;
  }
}

TEST(SymbolFile, InputFieldIsClickableAnywhereInItsFrame) {
  const auto stage = make<Stage>(100, 100);
  const auto symbol = read(R"svg(
    <image href="PanelInteriorPlain.svg" width="100" height="100"/>
    <image href="PanelInteriorStroke.svg" x="10" y="20" width="80" height="40"/>
    <text id="hint" x="20" y="45" font-family="Nunito" font-size="15" data-width="60">Name</text>
    <text id="input" x="20" y="45" font-family="Nunito" font-size="15" data-width="60"
      data-input="true"/>)svg");
  stage->add(symbol);
  auto& input = symbol->child<TextField>("input");

  for (const Point at : {Point{11, 21}, {88, 58}, {50, 40}})
    EXPECT_EQ(&stage->objectAt(at), &input);
  for (const Point at : {Point{9, 40}, {50, 62}}) EXPECT_NE(&stage->objectAt(at), &input);

  input.setWidth(40);

  EXPECT_NE(&stage->objectAt({75, 40}), &input);
}

TEST(SymbolFile, GroupsBecomeButtonStates) {
  const auto symbol = read(R"svg(
    <g id="up"><rect width="60" height="20"/><text id="text" font-family="Nunito" font-size="9" data-width="50"/></g>
    <g id="hitArea"><rect width="80" height="80"/></g>)svg",
                           "data-kind='button'");
  const auto& button = dynamic_cast<StateButton&>(*symbol);

  EXPECT_THAT(names(*button.state(StateButton::up)), ElementsAre("", "text"));
  EXPECT_EQ(button.width(), 60);
  EXPECT_TRUE(button.hitShape({70, 70}));
}

TEST(SymbolFile, ClipHasFramesAndLabels) {
  const auto symbol = read("", "data-frames='30' data-labels='idle:1 attack:12'");

  const auto& clip = dynamic_cast<Clip&>(*symbol);

  EXPECT_EQ(clip.frames(), 30);
  EXPECT_EQ(clip.frameOf("attack"), 12);
}

// A clip of 30 frames with a moving child.
struct MovingArm {
  explicit MovingArm(const std::string& keys)
      : symbol(read("<g id='arm' transform='translate(10 0)' opacity='.5' data-keys='" + keys +
                        "'><circle r='5'/></g>",
                    "data-frames='30'")) {}

  const DisplayObject& at(int frame) const {
    auto& clip = dynamic_cast<Clip&>(*symbol);
    clip.goStop(frame);
    return clip.child("arm");
  }

  const Ref<Sprite> symbol;
};

TEST(Keyframes, MoveChildSteadilyFromItsPlaceInDrawing) {
  const MovingArm arm("1; 11 x=10 r=90 s=2 a=0");

  EXPECT_EQ(arm.at(1).x(), 10);

  const DisplayObject& halfway = arm.at(6);

  EXPECT_EQ(halfway.x(), 10 + 10 / 2);
  EXPECT_EQ(halfway.rotation(), 90 / 2);
  EXPECT_EQ(halfway.alpha(), 0.5 / 2);
  EXPECT_EQ(halfway.scaleX(), 1.5);
}

TEST(Keyframes, KeepValuesThatLaterKeysDoNotMention) {
  const MovingArm arm("1; 11 r=90; 21 x=20");

  EXPECT_EQ(arm.at(16).rotation(), 90);
}

TEST(Keyframes, WithExclamationMarkJumpToNextOne) {
  const MovingArm arm("1! x=20; 11 x=0");

  EXPECT_EQ(arm.at(10).x(), 10 + 20);
  EXPECT_EQ(arm.at(11).x(), 10);
}

TEST(Keyframes, WithTildeStartAndStopGently) {
  const MovingArm arm("1~ x=0; 5 x=8");

  constexpr double steadily = 8 / 4;  // the distance for each of the four frames

  EXPECT_LT(arm.at(2).x(), 10 + steadily);
  EXPECT_EQ(arm.at(3).x(), 10 + 2 * steadily);
  EXPECT_GT(arm.at(4).x(), 10 + 3 * steadily);
}

TEST(Keyframes, HideChild) {
  const MovingArm arm("1; 21 x=8 hide");

  EXPECT_TRUE(arm.at(20).visible());
  EXPECT_FALSE(arm.at(21).visible());
  EXPECT_EQ(arm.at(25).x(), 10 + 8);
}

// A blue panel with red edges 10 units wide, a caption, and a knob on the right edge.
static const std::string panel = R"svg(
    <rect width="100" height="100" fill="#f00"/><rect x="10" y="10" width="80" height="80" fill="#00f"/>
    <text id="caption" x="50" y="60" font-family="Nunito" font-size="10" text-anchor="middle" data-width="80"/>
    <g id="knob" transform="translate(95 50)"><circle r="2"/></g>)svg";
static const std::string sliced = "data-slice='10 10 10 10'";
constexpr std::uint32_t red = 0xFFFF0000, blue = 0xFF0000FF;

TEST(Stretching, KeepsEdgesAtEverySize) {
  const auto symbol = read(panel, sliced);
  symbol->setSize(300, 40);

  EXPECT_EQ(symbol->width(), 300);
  EXPECT_EQ(symbol->height(), 40);
  for (double x : {0.0, 9.0, 290.0, 299.0}) EXPECT_EQ(colorAt(*symbol, x, 14), red) << x;
  for (double x : {11.0, 150.0, 288.0}) EXPECT_EQ(colorAt(*symbol, x, 14), blue) << x;
  EXPECT_EQ(colorAt(*symbol, 150, 9), red);
  EXPECT_EQ(colorAt(*symbol, 150, 11), blue);
}

TEST(Stretching, EdgesShareWidthWithoutRoomForBoth) {
  const auto symbol = read(panel, sliced);
  symbol->setSize(10, 40);

  EXPECT_EQ(colorAt(*symbol, 2, 14), red);
  EXPECT_EQ(colorAt(*symbol, 8, 14), red);
}

TEST(Stretching, WorksForSinglePicture) {
  const auto symbol =
      read("<g id='bar' data-slice='10 0 10 0'>" + panel.substr(0, panel.find("<text")) + "</g>");
  symbol->child("bar").setWidth(200);

  EXPECT_EQ(colorAt(*symbol, 9, 50), red);
  EXPECT_EQ(colorAt(*symbol, 100, 50), blue);
  EXPECT_EQ(colorAt(*symbol, 189, 50), blue);
}

TEST(Stretching, MovesTextsWithoutScalingThem) {
  const auto button = Art::create("StandardBlueButton");
  Art::stretch(*button, "StandardBlueButton", 240, 60);

  EXPECT_EQ(button->scaleX(), 1);
  EXPECT_NEAR(button->width(), 240, 1e-6);
  EXPECT_NEAR(button->height(), 60, 1e-6);

  const auto& up = *dynamic_cast<StateButton&>(*button).state(StateButton::up);
  const auto& text = up.child<TextField>("text");

  EXPECT_EQ(text.width(), 230);
  EXPECT_NEAR(text.x(), -115, 1e-6);
  EXPECT_EQ(text.scaleX(), 1);
}

TEST(Pictures, DrawShadowsOutsideTheirBounds) {
  const auto symbol = read(R"svg(
    <defs><filter id="f" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="3"/>
      <feOffset dy="8"/><feMorphology operator="dilate" radius="1"/>
      <feMerge><feMergeNode/><feMergeNode in="SourceGraphic"/></feMerge></filter></defs>
    <g id="shape" filter="url(#f)"><rect x="10" y="10" width="40" height="20" fill="red"/></g>)svg");

  EXPECT_EQ(symbol->child("shape").bounds(), (Rect{10, 10, 40, 20}));

  const std::uint32_t shadow = colorAt(*symbol, 30, 36);

  EXPECT_GT(shadow >> 24, 60u);
}

TEST(Pictures, DrawMarkersOutsideTheirBounds) {
  const auto symbol = read(R"svg(
    <defs><marker id="m" overflow="visible"><circle r="5" fill="red"/></marker></defs>
    <g id="line" fill="none" stroke="red"><path d="M60 80H90" marker-end="url(#m)" opacity=".5"/></g>)svg");

  EXPECT_NEAR(symbol->child("line").width(), 90 - 60, 0.5);

  const std::uint32_t marker = colorAt(*symbol, 92, 83);

  EXPECT_EQ(marker >> 24, 128u);
}

TEST(Pictures, RotatedShapeHasTightBounds) {
  const auto symbol =
      read("<g id='turned'><rect width='40' height='40' transform='rotate(45)'/></g>");

  EXPECT_NEAR(symbol->child("turned").width(), 40 * std::sqrt(2), 1);
}

TEST(Pictures, DrawArrowheadsOfThickAndLongLines) {
  const auto symbol = read(R"svg(
    <defs><marker id="head" orient="auto" overflow="visible">
      <path d="M0 -2 6 0 0 2" fill="red"/></marker></defs>
    <g id="short"><path d="M0 40H10" stroke="red" stroke-width="20" marker-end="url(#head)"/></g>
    <g id="long"><path d="M0 200H500" stroke="red" stroke-width="1.5" marker-end="url(#head)"/></g>)svg");

  EXPECT_EQ(colorAt(*symbol, 120, 40), 0xFFFF0000);
  EXPECT_EQ(colorAt(*symbol, 502, 200), 0xFFFF0000);
}

TEST(Pictures, AreClickableOnlyWhereDrawn) {
  const auto stage = make<Stage>(300, 300);
  const auto symbol = read(R"svg(
    <circle cx="50" cy="50" r="50"/><g id="knob"><circle cx="150" cy="50" r="50"/></g>
    <circle cx="50" cy="50" r="100" fill-opacity=".2"/>)svg");
  stage->add(symbol);
  std::vector<std::string> clicked;
  const auto clickAt = [&](double x, double y) {
    std::string target = "none";
    symbol->on(event::click, stage, [&](MouseEvent& event) {
      target = event.target == symbol.get() ? "symbol" : "knob";
    });
    stage->movePointer({x, y});
    stage->pressPointer();
    stage->releasePointer();
    symbol->off(event::click, stage);
    return target;
  };

  EXPECT_EQ(clickAt(50, 50), "symbol");
  EXPECT_EQ(clickAt(5, 5), "none");
  EXPECT_EQ(clickAt(150, 50), "knob");
  EXPECT_EQ(clickAt(195, 5), "none");
}

TEST(Pictures, CopiesShareTheirRasters) {
  const std::string svg = "<svg xmlns='http://www.w3.org/2000/svg'><circle r='9'/></svg>";
  const auto drawing = Drawing::shared(svg);

  EXPECT_EQ(Drawing::shared(svg), drawing);

  const auto* raster = drawing->raster(1.5);

  ASSERT_TRUE(raster);
  EXPECT_EQ(drawing->raster(1.5), raster);

  const Ref<Pixels> small = raster->pixels;

  EXPECT_GT(drawing->raster(3)->pixels->width(), 1.8 * small->width());
  EXPECT_EQ(drawing->raster(1.5)->pixels, small);
}

TEST(Pictures, SlowDrawingRunsInBackground) {
  const std::string svg = "<svg xmlns='http://www.w3.org/2000/svg'><circle r='300'/></svg>";
  auto drawing = Drawing::shared(svg);
  const auto finish = [] {
    while (Background::running()) Loop::step(0);
  };

  EXPECT_LT(drawing->raster(1, 5)->scale, 0.3);  // a coarse sketch

  drawing->raster(1, 5);

  EXPECT_EQ(Background::running(), 1);

  const unsigned changes = Pixels::changes();
  finish();

  EXPECT_NE(Pixels::changes(), changes);  // an idle stage redraws when this changes
  EXPECT_EQ(drawing->raster(1, 5)->scale, 1);

  EXPECT_EQ(drawing->raster(2, 5)->scale, 1);  // the closest existing raster
  EXPECT_EQ(drawing->raster(2)->scale, 2);     // drawn immediately, because there is no time limit

  drawing->raster(3, 5);
  drawing = nullptr;  // deleted before its raster is finished
  finish();
}

TEST(Pictures, MatchMeasuresStoredInRelease) {
  const std::string svg =
      "<svg xmlns='http://www.w3.org/2000/svg'><filter id='soft'><feGaussianBlur stdDeviation='9'/>"
      "</filter><circle cx='50' r='300' filter='url(#soft)'/></svg>";
  const auto measured = Drawing::single(svg);
  measured->box();
  const auto file =
      std::filesystem::temp_directory_path() / ("measures" + std::to_string(getpid()));
  MeasureFile::make(file, [&] { Drawing::shared(svg); });
  MeasureFile::use(file);
  std::filesystem::remove(file);

  ASSERT_TRUE(MeasureFile::find(svg));

  const auto known = Drawing::single(svg);

  EXPECT_EQ(known->box(), measured->box());
  EXPECT_TRUE(known->covers({340, 0}));
  EXPECT_FALSE(known->covers({340, 290}));
  EXPECT_EQ(known->raster(1, 0)->scale, measured->raster(1, 0)->scale);  // both return their sketch
  EXPECT_EQ(known->raster(2)->area, measured->raster(2)->area);

  while (Background::running()) Loop::step(0);
}

// A page that reappears must not wait for all of its small drawings.
TEST(Pictures, DiscardedRasterLeavesSketch) {
  const auto drawing = [](const char* shape) {
    return Drawing::single("<svg xmlns='http://www.w3.org/2000/svg'>" + std::string(shape) +
                           "</svg>");
  };
  const auto small = drawing("<circle r='50'/>"), large = drawing("<path d='M0 0h4000v2500H0z'/>");

  EXPECT_EQ(small->raster(1)->scale, 1);

  for (const double scale : {0.1, 1.0}) {
    Loop::step(2000);
    large->raster(scale);
  }

  EXPECT_LT(small->raster(1, 0)->scale, 0.4);

  while (Background::running()) Loop::step(0);

  EXPECT_EQ(small->raster(1, 0)->scale, 1);
}

TEST(SymbolClasses, AreUsedInsideOtherSymbols) {
  struct LoadingCircle : Clip {
    LoadingCircle() { Art::fill(*this, "LoadingCircle"); }
  };
  Art::define<LoadingCircle>("LoadingCircle");
  const auto loader = Art::create("ImageLoader");
  Art::define("LoadingCircle", nullptr);
  auto& circle = loader->child<LoadingCircle>("loadingCircle");

  EXPECT_EQ(circle.name, "loadingCircle");
  EXPECT_GT(circle.frames(), 1);
  EXPECT_GT(circle.count(), 0);
}

TEST(SymbolClasses, MustMatchKindOfSymbol) {
  EXPECT_THROW(Art::fill(*make<Sprite>(), "CloseButton"), std::logic_error);
  EXPECT_THROW(Art::fill(*make<Sprite>(), "LoadingCircle"), std::logic_error);
  EXPECT_THROW(Art::create("NoSuchThing"), std::runtime_error);
}
