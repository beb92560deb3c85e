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

// Returns a picture of an object with a margin around it.
constexpr int MARGIN = 200;
static Ref<Pixels> pictureOf(const Sprite& object) {
  const auto frame = make<Sprite>();
  frame->graphics().fill(0, 0);
  frame->graphics().rect(-MARGIN, -MARGIN, 800, 800);
  frame->add(Ref<DisplayObject>(const_cast<Sprite*>(&object)));
  return frame->snapshot();
}

// Returns the colour at a point in the object's own coordinates, as 0xAARRGGBB.
static std::uint32_t colorAt(const Sprite& object, double x, double y) {
  return pictureOf(object)->at(int(x + MARGIN), int(y + MARGIN));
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

// Shapes without a name are scenery, and adjacent scenery is a single picture.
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
    <g id="layer1" style="display:none"><g><rect id="hidden" width="9" height="9"/></g></g>
    <g id="layer2"><rect id="shown" width="9" height="9"/></g>)svg");

  EXPECT_FALSE(symbol->child("hidden").visible());
  EXPECT_TRUE(symbol->child("shown").visible());
}

// Editors show placeholders as boxes, so artists hide them. The game shows something else there.
TEST(SymbolFile, HiddenLayerDoesNotHidePlaceholders) {
  const auto symbol = read(R"svg(
    <g id="layer1" style="display:none">
      <rect id="portrait" data-kind="placeholder" width="9" height="9"/></g>)svg");

  EXPECT_TRUE(symbol->child("portrait").visible());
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
    <text id="field" font-family="Nunito" font-size="15" font-weight="800" data-height="50"
      data-effect="shadow" data-wrap="true" data-input="true"/>)svg");

  const auto& field = symbol->child<TextField>("field");

  EXPECT_TRUE(field.format().bold);
  EXPECT_TRUE(field.wordWrap());
  EXPECT_TRUE(field.editable());
  EXPECT_TRUE(field.effect());
  EXPECT_EQ(field.height(), 50);
}

TEST(SymbolFile, TextFieldIsPlainByDefault) {
  const auto symbol = read("<text id='field' font-family='Nunito' font-size='15'/>");

  const auto& field = symbol->child<TextField>("field");

  EXPECT_FALSE(field.format().bold);
  EXPECT_FALSE(field.wordWrap());
  EXPECT_FALSE(field.editable());
  EXPECT_FALSE(field.effect());
}

TEST(SymbolFile, FormattedPartWithItsOwnPositionStartsNewLine) {
  const auto symbol = read(R"svg(
    <text id="body" x="5" font-family="Nunito" font-size="15"><tspan x="5">One</tspan>
      <tspan x="5" dy="15">two</tspan></text>)svg");

  EXPECT_EQ(symbol->child<TextField>("body").lineCount(), 2);
}

// Returns what a text field shows for the contents of a <text> element.
static std::string shownText(const std::string& content) {
  const auto symbol =
      read("<text id='field' font-family='Nunito' font-size='15'>" + content + "</text>");
  return symbol->child<TextField>("field").text();
}

TEST(SymbolFile, TextHasOneSpaceAroundItsFormattedParts) {
  for (const char* content :
       {"Hello<tspan> world</tspan>", "Hello <tspan> world</tspan>", "<tspan>Hello </tspan> world",
        "<tspan>Hello</tspan> <tspan>world</tspan>", "Hello<tspan> </tspan>world"})
    EXPECT_EQ(shownText(content), "Hello world") << content;

  EXPECT_EQ(shownText("Hel<tspan>lo</tspan>"), "Hello");
}

TEST(SymbolFile, PartWithPositionStartsNewLine) {
  EXPECT_EQ(shownText("Hello<tspan x='0'> world</tspan>"), "Hello\nworld");
  EXPECT_EQ(shownText("Hello<tspan><tspan x='0'>world</tspan></tspan>"), "Hello\nworld");
}

TEST(SymbolFile, SecondPositionAtSamePlaceStartsNoFurtherLine) {
  EXPECT_EQ(shownText("Hello<tspan x='0'><tspan x='0'>world</tspan></tspan>"), "Hello\nworld");
}

TEST(SymbolFile, EmptyPartWithPositionIsEmptyLine) {
  EXPECT_EQ(shownText("Hello<tspan x='0'/><tspan x='0'>world</tspan>"), "Hello\n\nworld");
}

TEST(SymbolFile, TextMayContainCommentsAndEntities) {
  EXPECT_EQ(shownText("Hello<!-- x --> world"), "Hello world");
  EXPECT_EQ(shownText("Hello<![CDATA[ world]]>"), "Hello world");
  EXPECT_EQ(shownText("Hello&#160;<tspan> &amp;world</tspan>"), "Hello\u00a0 &world");
}

// A text field for input, with a hint behind it. Its frame is the last stretchable drawing behind
// the whole field, here the stroke.
static const std::string inputWithFrame = R"svg(
    <image href="PanelInteriorPlain.svg" width="100" height="100"/>
    <image href="PanelInteriorStroke.svg" x="10" y="20" width="80" height="40"/>
    <g font-family="Nunito" font-size="15">
      <text id="hint" x="20" y="45" data-width="60">Name</text>
      <text id="input" x="20" y="45" data-width="60" data-input="true"/></g>)svg";

// The frame has the corners (10, 20) and (90, 60).
TEST(SymbolFile, InputFieldIsClickableAnywhereInItsFrame) {
  const auto stage = make<Stage>(100, 100);
  const auto symbol = read(inputWithFrame);
  stage->add(symbol);
  const DisplayObject& input = symbol->child("input");

  EXPECT_EQ(&stage->objectAt({12, 22}), &input) << "in the upper left corner of the frame";
  EXPECT_EQ(&stage->objectAt({88, 58}), &input) << "in the lower right corner of the frame";
  EXPECT_NE(&stage->objectAt({8, 40}), &input) << "to the left of the frame";
  EXPECT_NE(&stage->objectAt({50, 62}), &input) << "below the frame";
}

// A button has a group for each of its states. The group "hitArea" is invisible, but can be
// clicked.
TEST(SymbolFile, GroupsBecomeButtonStates) {
  const auto symbol = read(R"svg(
    <g id="up"><rect id="plate" width="60" height="20"/></g>
    <g id="hitArea"><rect width="80" height="80"/></g>)svg",
                           "data-kind='button'");
  const auto& button = dynamic_cast<StateButton&>(*symbol);

  EXPECT_THAT(names(*button.state(StateButton::up)), ElementsAre("plate"));
  EXPECT_EQ(button.width(), 60);
  EXPECT_TRUE(button.hitShape({70, 70}));
}

TEST(SymbolFile, ClipHasFramesAndLabels) {
  const auto symbol = read("", "data-frames='30' data-labels='idle:1 attack:12'");

  const auto& clip = dynamic_cast<Clip&>(*symbol);

  EXPECT_EQ(clip.frames(), 30);
  EXPECT_EQ(clip.frameOf("attack"), 12);
}

// A clip of 30 frames with a half transparent child that moves by these keys.
struct MovingArm {
  static constexpr double X = 10, ALPHA = 0.5;  // in the drawing, before any movement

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

// Within ten frames, the arm moves by 8 units, turns by 90 degrees, doubles its size and fades out.
TEST(Keyframes, MoveChildSteadilyFromItsPlaceInDrawing) {
  const MovingArm arm("1; 11 x=8 r=90 s=2 a=0");

  EXPECT_EQ(arm.at(1).x(), MovingArm::X);

  const DisplayObject& halfway = arm.at(6);

  EXPECT_EQ(halfway.x(), MovingArm::X + 8 / 2);
  EXPECT_EQ(halfway.rotation(), 90 / 2);
  EXPECT_EQ(halfway.scaleX(), (1 + 2) / 2.0);
  EXPECT_EQ(halfway.alpha(), MovingArm::ALPHA / 2);
}

TEST(Keyframes, KeepValuesThatLaterKeysDoNotMention) {
  const MovingArm arm("1; 11 r=90; 21 x=20");

  EXPECT_EQ(arm.at(16).rotation(), 90);
}

TEST(Keyframes, WithExclamationMarkJumpToNextOne) {
  const MovingArm arm("1! x=20; 11 x=0");

  EXPECT_EQ(arm.at(10).x(), MovingArm::X + 20);
  EXPECT_EQ(arm.at(11).x(), MovingArm::X);
}

// The arm moves by 8 units within four frames, which would steadily be 2 units per frame.
TEST(Keyframes, WithTildeStartAndStopGently) {
  const MovingArm arm("1~ x=0; 5 x=8");
  const auto distance = [&](int frame) { return arm.at(frame).x() - MovingArm::X; };

  EXPECT_LT(distance(2), 2);
  EXPECT_EQ(distance(3), 4);
  EXPECT_GT(distance(4), 6);
}

TEST(Keyframes, HideChild) {
  const MovingArm arm("1; 21 hide");

  EXPECT_TRUE(arm.at(20).visible());
  EXPECT_FALSE(arm.at(21).visible());
}

// A blue panel of 100 × 100 units with red edges, which are 10 units wide.
static const std::string panel = R"svg(
    <rect width="100" height="100" fill="#f00"/>
    <rect x="10" y="10" width="80" height="80" fill="#00f"/>)svg";
static const std::string keepEdges = "data-slice='10 10 10 10'";
constexpr std::uint32_t red = 0xFFFF0000, blue = 0xFF0000FF;

static int redPixelsInRow(const Sprite& object, int y) {
  const Ref<Pixels> picture = pictureOf(object);
  int count = 0;
  for (int x = 0; x < object.width(); ++x)
    if (picture->at(MARGIN + x, MARGIN + y) == red) ++count;
  return count;
}
static int redPixelsInColumn(const Sprite& object, int x) {
  const Ref<Pixels> picture = pictureOf(object);
  int count = 0;
  for (int y = 0; y < object.height(); ++y)
    if (picture->at(MARGIN + x, MARGIN + y) == red) ++count;
  return count;
}

// The panel is blue, with red edges that are 10 units wide.
TEST(Stretching, KeepsWidthOfEdges) {
  const auto symbol = read(panel, keepEdges);

  symbol->setSize(300, 40);

  EXPECT_EQ(symbol->width(), 300);
  EXPECT_EQ(symbol->height(), 40);
  EXPECT_EQ(redPixelsInRow(*symbol, 20), 10 + 10);      // at the left and right
  EXPECT_EQ(redPixelsInColumn(*symbol, 150), 10 + 10);  // at the top and bottom
}

TEST(Stretching, EdgesShareWidthWithoutRoomForBoth) {
  const auto symbol = read(panel, keepEdges);
  symbol->setSize(10, 40);

  EXPECT_EQ(colorAt(*symbol, 2, 20), red);
  EXPECT_EQ(colorAt(*symbol, 8, 20), red);
}

// The panel is blue, with red edges that are 10 units wide.
TEST(Stretching, WorksForSinglePicture) {
  const auto symbol = read("<g id='bar' data-slice='10 0 10 0'>" + panel + "</g>");
  symbol->child("bar").setWidth(200);

  EXPECT_EQ(colorAt(*symbol, 10 - 2, 50), red);
  EXPECT_EQ(colorAt(*symbol, 10 + 2, 50), blue);
  EXPECT_EQ(colorAt(*symbol, 200 - 10 - 2, 50), blue);
  EXPECT_EQ(colorAt(*symbol, 200 - 10 + 2, 50), red);
}

TEST(Stretching, WidensCaptionOfButtonWithoutScalingIt) {
  const auto button = Art::create("StandardBlueButton");
  const Sprite* shown = dynamic_cast<StateButton&>(*button).state(StateButton::up);
  const auto& caption = shown->child<TextField>("text");
  const double margins = button->width() - caption.width();

  Art::stretch(*button, "StandardBlueButton", 240, 60);

  EXPECT_NEAR(button->width(), 240, 1e-6);
  EXPECT_NEAR(button->height(), 60, 1e-6);
  EXPECT_NEAR(caption.width(), 240 - margins, 1e-6);
  EXPECT_NEAR(caption.x(), -caption.width() / 2, 1e-6);  // still in the middle
  EXPECT_EQ(caption.scaleX(), 1);
  EXPECT_EQ(button->scaleX(), 1);
}

// A rectangle of 40 x 20 units, whose shadow is 8 units below it.
TEST(Pictures, DrawShadowsOutsideTheirBounds) {
  const auto symbol = read(R"svg(
    <filter id="shadow" height="200%">
      <feOffset dy="8"/>
      <feMerge><feMergeNode/><feMergeNode in="SourceGraphic"/></feMerge></filter>
    <g id="shape" filter="url(#shadow)"><rect width="40" height="20" fill="red"/></g>)svg");

  EXPECT_EQ(symbol->child("shape").bounds(), (Rect{0, 0, 40, 20}));
  constexpr double belowRectangle = 20 + 5;
  EXPECT_EQ(colorAt(*symbol, 20, belowRectangle), red);
}

// The marker is a circle with a radius of 5 units at the right end of a thin line.
TEST(Pictures, DrawMarkersOutsideTheirBounds) {
  const auto symbol = read(R"svg(
    <marker id="dot" overflow="visible"><circle r="5" fill="red"/></marker>
    <g id="line"><path d="M60 80H90" stroke="red" marker-end="url(#dot)"/></g>)svg");

  EXPECT_NEAR(symbol->child("line").width(), 90 - 60, 0.5);
  EXPECT_EQ(colorAt(*symbol, 90 + 2, 80 + 2), red);
}

// The marker is a circle with a radius of 5 units around the right end of the line, at (90, 80).
TEST(Pictures, OpacityAppliesToMarkers) {
  const auto symbol = read(R"svg(
    <marker id="dot" overflow="visible"><circle r="5" fill="red"/></marker>
    <g fill="none"><path d="M60 80H90" stroke="red" marker-end="url(#dot)" opacity=".5"/></g>)svg");

  const std::uint32_t alphaOfMarker = colorAt(*symbol, 90 + 2, 80 + 2) >> 24;

  EXPECT_EQ(alphaOfMarker, 128u);
}

TEST(Pictures, RotatedShapeHasTightBounds) {
  const auto symbol =
      read("<g id='turned'><rect width='40' height='40' transform='rotate(45)'/></g>");

  EXPECT_NEAR(symbol->child("turned").width(), 40 * std::sqrt(2), 1);
}

// Draws a horizontal line from (0, 100) to the right, with an arrowhead that is six times as long
// as the line is wide.
static Ref<Sprite> arrow(int length, int width) {
  return read(R"svg(
    <marker id="head" orient="auto" overflow="visible"><path d="M0 -2 6 0 0 2" fill="red"/></marker>
    <g id="line"><path stroke="blue" marker-end="url(#head)" stroke-width=")svg" +
              std::to_string(width) + "\" d=\"M0 100H" + std::to_string(length) + "\"/></g>");
}

TEST(Pictures, DrawArrowheadThatIsMuchLargerThanItsLine) {
  constexpr int length = 10, width = 20;
  constexpr int headLength = 6 * width;

  EXPECT_EQ(colorAt(*arrow(length, width), length + headLength / 2, 100), red);
}

TEST(Pictures, DrawArrowheadThatIsMuchSmallerThanItsLine) {
  constexpr int length = 500, width = 2;
  constexpr int headLength = 6 * width;

  EXPECT_EQ(colorAt(*arrow(length, width), length + headLength / 2, 100), red);
}

TEST(Pictures, AreClickableOnlyWhereOpaque) {
  const auto stage = make<Stage>(300, 100);
  const auto symbol = read(R"svg(
    <circle cx="50" cy="50" r="50"/>
    <rect x="100" width="100" height="100" fill-opacity=".2"/>)svg");
  stage->add(symbol);

  EXPECT_EQ(&stage->objectAt({50, 50}), symbol.get()) << "in the circle";
  EXPECT_EQ(&stage->objectAt({5, 5}), stage.get()) << "beside the circle";
  EXPECT_EQ(&stage->objectAt({150, 50}), stage.get()) << "in the faint rectangle";
}

TEST(Pictures, AreClickableBelowFaintParts) {
  const auto stage = make<Stage>(100, 100);
  const auto symbol = read(R"svg(
    <g id="knob"><rect width="100" height="100"/></g>
    <rect width="100" height="100" fill-opacity=".2"/>)svg");
  stage->add(symbol);

  EXPECT_EQ(&stage->objectAt({50, 50}), &symbol->child("knob"));
}

namespace {

std::string drawingOf(const std::string& body) {
  return "<svg xmlns='http://www.w3.org/2000/svg'>" + body + "</svg>";
}

// Passed as the frame's budget, so that a drawing is rendered in the background.
constexpr double noTime = 0;

void finishBackgroundWork() {
  while (Background::running()) Loop::step(0);
}

}  // namespace

TEST(Rasters, AreSharedByIdenticalDrawings) {
  const std::string circle = drawingOf("<circle r='9'/>");
  const auto drawing = Drawing::shared(circle);
  const Raster* raster = drawing->raster(1.5);

  ASSERT_TRUE(raster);
  EXPECT_EQ(Drawing::shared(circle)->raster(1.5), raster);
}

TEST(Rasters, AreKeptForEachScale) {
  const auto drawing = Drawing::single(drawingOf("<circle r='9'/>"));
  const Ref<Pixels> small = drawing->raster(1.5)->pixels;
  const Ref<Pixels> large = drawing->raster(3)->pixels;

  EXPECT_GT(large->width(), 1.8 * small->width());
  EXPECT_EQ(drawing->raster(1.5)->pixels, small);
  EXPECT_EQ(drawing->raster(3)->pixels, large);
}

// The game estimates the time from the number of pixels, so the result is the same on all machines.
TEST(Rasters, ThatTakeLongAreReplacedBySketchAtFirst) {
  const auto small = Drawing::single(drawingOf("<circle r='9'/>"));
  const auto large = Drawing::single(drawingOf("<circle r='300'/>"));
  constexpr double frameBudget = 5;  // milliseconds

  EXPECT_EQ(small->raster(1, frameBudget)->scale, 1);
  EXPECT_LT(large->raster(1, frameBudget)->scale, 1) << "a sketch has a smaller scale";

  finishBackgroundWork();
  EXPECT_EQ(large->raster(1, frameBudget)->scale, 1);
}

// The stage redraws whenever the number of changes is another one than in the last frame.
TEST(Rasters, FromBackgroundMakeStageRedraw) {
  const auto drawing = Drawing::single(drawingOf("<circle r='300'/>"));
  drawing->raster(1, noTime);
  const unsigned changes = Pixels::changes();

  finishBackgroundWork();

  EXPECT_NE(Pixels::changes(), changes);
}

// Each frame asks for the raster again.
TEST(Rasters, AreRenderedOnlyOnceInBackground) {
  const auto drawing = Drawing::single(drawingOf("<circle r='300'/>"));
  drawing->raster(1, noTime);
  drawing->raster(1, noTime);

  EXPECT_EQ(Background::running(), 1);

  finishBackgroundWork();
}

TEST(Rasters, WithNearestScaleAreShownUntilRightOneIsReady) {
  const auto drawing = Drawing::single(drawingOf("<circle r='50'/>"));
  drawing->raster(1);

  EXPECT_EQ(drawing->raster(2, noTime)->scale, 1);

  finishBackgroundWork();
}

TEST(Rasters, CanOutliveTheirDrawing) {
  auto drawing = Drawing::single(drawingOf("<circle r='50'/>"));
  drawing->raster(1, noTime);
  drawing = nullptr;

  finishBackgroundWork();  // must not use the deleted drawing
}

// Shows a drawing that needs so much memory that the game deletes the rasters of all others.
static void deleteRastersByShowingHugeDrawing() {
  const auto huge = Drawing::single(drawingOf("<path d='M0 0h4000v2500H0z'/>"));
  Loop::step(2000);
  huge->raster(0.1);
  Loop::step(2000);
  huge->raster(1);
}

// When a page reappears, its small drawings must not all be rendered within the first frame.
TEST(Rasters, AreReplacedBySketchAfterTheyWereDeleted) {
  const auto small = Drawing::single(drawingOf("<circle r='50'/>"));
  small->raster(1);
  deleteRastersByShowingHugeDrawing();

  EXPECT_LT(small->raster(1, noTime)->scale, 1) << "a sketch has a smaller scale";

  finishBackgroundWork();
  EXPECT_EQ(small->raster(1, noTime)->scale, 1);
}

// Collects measures in a file, and lets the game use it. A release contains such a file, so that it
// needn't measure the built-in drawings.
static void useMeasureFile(const std::function<void()>& collect) {
  const auto file =
      std::filesystem::temp_directory_path() / ("measures" + std::to_string(getpid()));
  MeasureFile::make(file, collect);
  MeasureFile::use(file);
  std::filesystem::remove(file);
}

// The area of a drawing includes its effects, its box doesn't.
TEST(MeasureFiles, ContainBoxAndAreaOfDrawing) {
  const std::string svg = drawingOf(R"svg(
    <filter id="soft"><feGaussianBlur stdDeviation="9"/></filter>
    <circle r="300" filter="url(#soft)"/>)svg");
  const auto drawing = Drawing::single(svg);
  const Rect box = drawing->box(), area = drawing->area();

  useMeasureFile([&] { Drawing::shared(svg); });

  const MeasureFile::Entry* stored = MeasureFile::find(svg);
  ASSERT_TRUE(stored);
  EXPECT_EQ(stored->box, box);
  EXPECT_EQ(stored->area, area);
}

// A black square whose measures in the file are wrong on purpose, to show that the game uses them.
struct SquareWithWrongMeasures : testing::Test {
  static constexpr Rect BOX{0, 0, 50, 50}, AREA{0, 0, 60, 60};

  SquareWithWrongMeasures() {
    const std::string svg = drawingOf("<rect width='100' height='100'/>");
    const RawPicture blackOnlyOnLeft{2, 1, {0xFF000000, 0}};
    useMeasureFile([&] { MeasureFile::add(svg, BOX, AREA, blackOnlyOnLeft); });
    square = Drawing::single(svg);
  }

  std::shared_ptr<const Drawing> square;
};

TEST_F(SquareWithWrongMeasures, HasBoxAndAreaFromFile) {
  EXPECT_EQ(square->box(), BOX);
  EXPECT_EQ(square->area(), AREA);
}

TEST_F(SquareWithWrongMeasures, IsClickableWhereSketchInFileIsBlack) {
  EXPECT_TRUE(square->covers({10, 25}));
  EXPECT_FALSE(square->covers({40, 25}));
}

TEST_F(SquareWithWrongMeasures, IsShownAsSketchFromFileAtFirst) {
  EXPECT_EQ(square->raster(1, noTime)->pixels->width(), 2);

  finishBackgroundWork();
}

// The drawing "ImageLoader" contains the drawing "LoadingCircle".
TEST(SymbolClasses, AreUsedInsideOtherSymbols) {
  struct LoadingCircle : Clip {
    LoadingCircle() { Art::fill(*this, "LoadingCircle"); }
  };
  Art::define<LoadingCircle>("LoadingCircle");

  const auto loader = Art::create("ImageLoader");
  const auto& circle = loader->child<LoadingCircle>("loadingCircle");

  EXPECT_GT(circle.frames(), 1);
  EXPECT_FALSE(circle.empty()) << "it has its drawing";
}

TEST(SymbolClasses, MustMatchKindOfSymbol) {
  EXPECT_THROW(Art::fill(*make<Sprite>(), "CloseButton"), std::logic_error);
  EXPECT_THROW(Art::fill(*make<Sprite>(), "LoadingCircle"), std::logic_error);
  EXPECT_THROW(Art::create("NoSuchThing"), std::runtime_error);
}
