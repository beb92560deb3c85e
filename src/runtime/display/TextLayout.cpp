#include "runtime/display/TextLayout.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <fontconfig/fontconfig.h>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>

#include "runtime/core/Errors.h"
#include "runtime/storage/Files.h"

namespace {

// All text is shaped at about this size and then scaled, because finding a font for a new size
// takes Pango a millisecond.
constexpr double shapedSize = 32;
// Maximum lengths in bytes. Longer paragraphs would exceed the range of Pango's widths, and longer
// words would take too long to break.
constexpr int maxParagraph = 30000, maxWord = 1000;
// Text is drawn this many times wider and then scaled down, because Cairo places letters on whole
// pixels.
constexpr int oversampling = 4;

// Returns the game's own fonts, and the system's fonts for characters that they don't contain.
PangoFontMap* makeFontMap() {
  FcConfig* config = FcInitLoadConfigAndFonts();
  for (const std::string name : {"LilitaOne-Regular", "Nunito-SemiBold", "Nunito-ExtraBold"}) {
    try {
      const std::string path = Files::resource("art/fonts/" + name + ".ttf");
      FcConfigAppFontAddFile(config, reinterpret_cast<const FcChar8*>(path.c_str()));
    } catch (const std::exception& error) {
      reportError(error);
    }
  }
  PangoFontMap* map = pango_cairo_font_map_new_for_font_type(CAIRO_FONT_TYPE_FT);
  pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), config);
  return map;
}

PangoContext* makeContext() {
  PangoContext* context = pango_font_map_create_context(makeFontMap());
  // Without a language, the Tamil font inserts dotted circles into words.
  pango_context_set_language(context, pango_language_from_string("en"));
  pango_context_set_round_glyph_positions(context, FALSE);

  cairo_font_options_t* options = cairo_font_options_create();
  cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
  cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
  cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
  pango_cairo_context_set_font_options(context, options);
  cairo_font_options_destroy(options);
  return context;
}

PangoContext* context() {
  static PangoContext* const context = makeContext();
  return context;
}

const char* fontFamily(const TextFormat& format) {
  if (format.font == "Lilita One") return "Lilita One,Nunito ExtraBold";
  return format.bold ? "Nunito ExtraBold" : "Nunito SemiBold";
}

// `pixelSize` is the size of one of Pango's pixels in units of the text.
PangoAttribute* fontAttribute(const TextFormat& format, double pixelSize) {
  PangoFontDescription* font = pango_font_description_new();
  pango_font_description_set_family_static(font, fontFamily(format));
  pango_font_description_set_absolute_size(font, format.size / pixelSize * PANGO_SCALE);
  if (format.italic) pango_font_description_set_style(font, PANGO_STYLE_ITALIC);
  PangoAttribute* attribute = pango_attr_font_desc_new(font);
  pango_font_description_free(font);
  return attribute;
}

PangoAttribute* colorAttribute(Color color) {
  // Pango's channels range from 0 to 65535.
  const guint16 red = (color >> 16 & 255) * 257;
  const guint16 green = (color >> 8 & 255) * 257;
  const guint16 blue = (color & 255) * 257;
  return pango_attr_foreground_new(red, green, blue);
}

PangoAttrList* attributes(const StyledText& text, double pixelSize) {
  PangoAttrList* list = pango_attr_list_new();
  int start = 0;
  for (const StyledText::Run& run : text.runs) {
    const auto add = [&](PangoAttribute* attribute) {
      attribute->start_index = start;
      attribute->end_index = run.end;
      pango_attr_list_insert(list, attribute);
    };
    add(fontAttribute(run.format, pixelSize));
    add(colorAttribute(run.format.color));
    // Don't insert hyphens, because they would look like part of the text.
    add(pango_attr_insert_hyphens_new(FALSE));
    if (run.format.underline) add(pango_attr_underline_new(PANGO_UNDERLINE_SINGLE));
    start = run.end;
  }
  return list;
}

// Removes a character that is cut off at the end of the text.
std::string_view wholeCharacters(std::string_view text) {
  const long count = g_utf8_strlen(text.data(), static_cast<gssize>(text.size()));
  return {text.data(), g_utf8_offset_to_pointer(text.data(), count)};
}

// Returns the properties of each character of a text, such as whether a new line may start there.
std::vector<PangoLogAttr> characterProperties(std::string_view text) {
  const int size = static_cast<int>(text.size());
  std::vector<PangoLogAttr> properties(g_utf8_strlen(text.data(), size) + 1);
  constexpr int unknownLevel = -1;
  pango_get_log_attrs(text.data(), size, unknownLevel, pango_context_get_language(context()),
                      properties.data(), static_cast<int>(properties.size()));
  return properties;
}

// Returns how many bytes of a paragraph to shape at once: at most maxParagraph, and no more than
// maxWord of the same word.
int portionOf(std::string_view paragraph) {
  if (paragraph.size() <= maxWord) return static_cast<int>(paragraph.size());

  // Let Pango find the words, because Japanese, Chinese and Thai have no spaces.
  const std::string_view longest = wholeCharacters(paragraph.substr(0, maxParagraph));
  std::size_t wordStart = 0, end = 0;
  for (const PangoLogAttr& character : characterProperties(longest)) {
    const bool wordIsTooLong = end - wordStart >= maxWord;
    if (wordIsTooLong || end == longest.size()) break;
    if (character.is_line_break) wordStart = end;
    end += g_utf8_skip[static_cast<unsigned char>(longest[end])];
  }
  return static_cast<int>(end);
}

// Returns the text between two bytes, without its links.
StyledText partOf(const StyledText& text, int start, int end) {
  const std::string_view all = text.text;
  StyledText part;
  while (start < end) {
    const StyledText::Run& run = *text.runAt(start);
    const int partEnd = std::min(run.end, end);
    part.append(all.substr(start, partEnd - start), run.format);
    start = partEnd;
  }
  return part;
}

// True if a line break is allowed inside a character, as in some emoji with two skin tones.
bool mayBreakInsideCharacter(PangoLayout* layout) {
  int count = 0;
  const PangoLogAttr* places = pango_layout_get_log_attrs_readonly(layout, &count);
  return std::any_of(places, places + count, [](const PangoLogAttr& place) {
    return place.is_line_break && !place.is_char_break;
  });
}

// Breaks lines between words. Only words that are wider than a line are split.
void breakLines(PangoLayout* layout, int width) {
  int widest = 0;
  pango_layout_set_width(layout, width);
  pango_layout_get_size(layout, &widest, nullptr);
  if (widest <= width) return;

  // Before 1.56.4, Pango crashes when it splits a word and a line break is also allowed inside a
  // character. In this case, break lines between any two characters.
  const bool wouldCrash = mayBreakInsideCharacter(layout);
  pango_layout_set_wrap(layout, wouldCrash ? PANGO_WRAP_CHAR : PANGO_WRAP_WORD_CHAR);
}

// Wraps the text at a width in units of the text.
void wrapText(PangoLayout* layout, double width, double pixelSize) {
  constexpr double narrowest = 1, widest = 100000;
  const double pixels = std::clamp(width, narrowest, widest) / pixelSize;
  // Add 1, so that text always fits into its own width despite rounding.
  breakLines(layout, static_cast<int>(std::ceil(pixels * PANGO_SCALE)) + 1);
}

using Shaped = std::shared_ptr<PangoLayout>;

// Chooses and places the letters of a paragraph, which must not be empty.
Shaped shape(const StyledText& text, double pixelSize, std::optional<double> wrapWidth) {
  const Shaped layout(pango_layout_new(context()), g_object_unref);
  pango_layout_set_text(layout.get(), text.text.data(), static_cast<int>(text.text.size()));
  PangoAttrList* list = attributes(text, pixelSize);
  pango_layout_set_attributes(layout.get(), list);
  pango_attr_list_unref(list);

  if (wrapWidth) {
    const bool justified = text.runs.front().format.align == TextAlign::justify;
    pango_layout_set_justify(layout.get(), justified);
    wrapText(layout.get(), *wrapWidth, pixelSize);
  }
  return layout;
}

struct ShapeKey {
  std::string text;
  double pixelSize;
  std::optional<double> wrapWidth;
  auto operator<=>(const ShapeKey&) const = default;
};

struct CachedShape {
  std::vector<StyledText::Run> runs;
  Shaped layout;  // null in a new entry
};

// Caches the results of shape() for recent paragraphs, because a chat lays out all its messages
// again whenever one is added.
Shaped shapeOnce(const StyledText& text, double pixelSize, std::optional<double> wrapWidth) {
  constexpr std::size_t maxBytes = 2000, maxRecent = 300;
  if (text.text.size() > maxBytes) return shape(text, pixelSize, wrapWidth);

  // When `recent` is full, it becomes `older`. Paragraphs that are used again return to `recent`,
  // and the others are dropped the next time.
  static std::map<ShapeKey, CachedShape> recent, older;
  if (recent.size() == maxRecent) {
    older = std::move(recent);
    recent.clear();
  }
  const ShapeKey key{text.text, pixelSize, wrapWidth};
  recent.insert(older.extract(key));  // does nothing if `older` doesn't contain the paragraph

  CachedShape& cached = recent[key];
  const bool isUsable = cached.layout && cached.runs == text.runs;
  if (!isUsable) cached = {text.runs, shape(text, pixelSize, wrapWidth)};
  return cached.layout;
}

// Draws a line into an empty picture of this size, with its baseline starting at `origin`. Each
// pixel of the picture is returned as `oversampling` pixels next to each other.
std::vector<std::uint32_t> drawWide(PangoLayoutLine* line, int width, int height, Point origin,
                                    double scale) {
  const int wide = width * oversampling;
  std::vector<std::uint32_t> pixels(static_cast<std::size_t>(wide) * height);
  cairo_surface_t* surface = cairo_image_surface_create_for_data(
      reinterpret_cast<unsigned char*>(pixels.data()), CAIRO_FORMAT_ARGB32, wide, height, wide * 4);
  cairo_t* cairo = cairo_create(surface);
  cairo_translate(cairo, origin.x * oversampling, origin.y);
  cairo_scale(cairo, scale * oversampling, scale);
  pango_cairo_show_layout_line(cairo, line);
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
  return pixels;
}

// Selects two of a pixel's four channels, so that both can be calculated at once.
constexpr std::uint32_t twoChannels = 0x00FF00FF;

// Returns the average colour of `oversampling` pixels. This must be a power of two, so that
// dividing two channels at once only shifts them. The mask then removes the bits that have left
// their channel.
std::uint32_t average(const std::uint32_t* pixels) {
  static_assert(std::has_single_bit(unsigned{oversampling}));
  constexpr std::uint32_t half = oversampling / 2 * 0x00010001;  // rounds both channels
  std::uint32_t low = half, high = half;
  for (int i = 0; i < oversampling; ++i) {
    low += pixels[i] & twoChannels;
    high += pixels[i] >> 8 & twoChannels;
  }
  return (low / oversampling & twoChannels) | (high / oversampling & twoChannels) << 8;
}

// Returns the colour of a pixel when another one is drawn over it.
std::uint32_t blend(std::uint32_t below, std::uint32_t above) {
  const std::uint32_t transparency = 255 - (above >> 24);
  const std::uint32_t low = (below & twoChannels) * transparency >> 8 & twoChannels;
  const std::uint32_t high = (below >> 8 & twoChannels) * transparency & ~twoChannels;
  return above + low + high;
}

// Returns the distance from the start of a line to the end of a character, in Pango units. Unlike
// pango_layout_line_index_to_x(), it includes the last combining mark of a letter.
int endOfCharacter(PangoLayoutLine* line, int character) {
  const char* text = pango_layout_get_text(line->layout);
  int left = 0;
  for (GSList* at = line->runs; at; at = at->next) {
    const auto* run = static_cast<PangoLayoutRun*>(at->data);
    PangoItem* part = run->item;
    const int index = character - part->offset;
    const bool isInRun = index >= 0 && index < part->length;
    if (isInRun) {
      constexpr bool behindCharacter = true;
      int x = 0;
      pango_glyph_string_index_to_x(run->glyphs, text + part->offset, part->length, &part->analysis,
                                    index, behindCharacter, &x);
      return left + x;
    }
    left += pango_glyph_string_get_width(run->glyphs);
  }
  return left;
}

}  // namespace

struct TextLayout::ShapedLine {
  PangoLayoutLine* line;  // null if the line is empty
  int portionStart;       // Pango counts bytes from this index of the text
};

struct TextLayout::Shapes {
  double pixelSize = 1;  // size of one of Pango's pixels in units of the text
  std::optional<double> wrapWidth;
  std::vector<Shaped> portions;
  std::vector<ShapedLine> lines;

  // Converts Pango units to units of the text.
  double length(int pango) const { return pango * pixelSize / PANGO_SCALE; }
};

TextLayout::TextLayout(const StyledText& text, const TextFormat& format,
                       std::optional<double> wrapWidth)
    : shapes_(std::make_unique<Shapes>()) {
  // Shape the largest letters at shapedSize.
  double largest = 1;
  for (const auto& run : text.runs) largest = std::max(largest, run.format.size);
  shapes_->pixelSize = largest / shapedSize;
  shapes_->wrapWidth = wrapWidth;

  const std::string_view all = text.text;
  std::size_t start = 0;
  while (start <= all.size()) {  // behind a last line break, there is an empty paragraph
    const std::size_t end = std::min(all.find('\n', start), all.size());
    addParagraph(text, format, static_cast<int>(start), static_cast<int>(end));
    start = end + 1;
  }
}

TextLayout::~TextLayout() = default;

void TextLayout::addParagraph(const StyledText& text, const TextFormat& format, int start,
                              int end) {
  if (start == end) return addLine(text, format, {.line = nullptr, .portionStart = start});

  // A very long paragraph is added in several portions.
  const std::string_view all = text.text;
  while (start < end) {
    const int portionEnd = start + portionOf(all.substr(start, end - start));
    addPortion(text, format, start, portionEnd);
    start = portionEnd;
  }
}

void TextLayout::addPortion(const StyledText& text, const TextFormat& format, int start, int end) {
  const Shaped portion =
      shapeOnce(partOf(text, start, end), shapes_->pixelSize, shapes_->wrapWidth);
  shapes_->portions.push_back(portion);  // keeps its lines alive
  for (GSList* at = pango_layout_get_lines_readonly(portion.get()); at; at = at->next)
    addLine(text, format, {.line = static_cast<PangoLayoutLine*>(at->data), .portionStart = start});
}

static void makeRoomFor(const TextFormat& format, TextLayout::Line& line) {
  line.height = std::max(line.height, format.lineHeight());
  line.baseline = std::max(line.baseline, format.baseline());
}

// Returns the format of the character at this byte, or `fallback` if the text is empty.
static const TextFormat& formatAt(const StyledText& text, int byte, const TextFormat& fallback) {
  const StyledText::Run* run = text.runAt(byte);
  return run ? run->format : fallback;
}

// Returns a line with its start, end and width.
TextLayout::Line TextLayout::extentOf(const ShapedLine& shaped) const {
  Line line{};
  line.start = line.end = shaped.portionStart;
  if (!shaped.line) return line;

  line.start += shaped.line->start_index;
  line.end = line.start + shaped.line->length;
  PangoRectangle logical;
  pango_layout_line_get_extents(shaped.line, nullptr, &logical);
  // A word that can't be broken may extend beyond the field, but doesn't count towards the width.
  const double widest = shapes_->wrapWidth.value_or(INFINITY);
  line.width = std::min(shapes_->length(logical.width), widest);
  return line;
}

// `format` is used if the text is empty.
void TextLayout::addLine(const StyledText& text, const TextFormat& format,
                         const ShapedLine& shaped) {
  Line line = extentOf(shaped);

  // The largest letters determine the height of the line. An empty line uses the format at its
  // start.
  makeRoomFor(formatAt(text, line.start, format), line);
  for (int byte = line.start; byte < line.end; byte = text.runAt(byte)->end)
    makeRoomFor(text.runAt(byte)->format, line);

  // The first letter of the paragraph, or of this portion of a very long one, determines the
  // alignment and the distance between lines.
  const TextFormat& firstFormat = formatAt(text, shaped.portionStart, format);
  line.align = firstFormat.align;
  line.pitch = line.height + firstFormat.leading;

  if (!lines_.empty()) line.y = lines_.back().y + lines_.back().pitch;
  lines_.push_back(line);
  shapes_->lines.push_back(shaped);
}

double TextLayout::width() const {
  double width = 0;
  for (const Line& line : lines_) width = std::max(width, line.width);
  return width;
}

int TextLayout::lineAt(int byte) const {
  const auto next = std::upper_bound(lines_.begin(), lines_.end(), byte,
                                     [](int at, const Line& line) { return at < line.start; });
  return std::max(0, static_cast<int>(next - lines_.begin()) - 1);
}

double TextLayout::position(int line, int byte) const {
  const ShapedLine& shaped = shapes_->lines[line];
  if (!shaped.line) return 0;

  // No character starts at the end of the line, so use the end of the last one.
  const bool hasPrevious = byte != lines_[line].start;
  if (byte >= lines_[line].end && hasPrevious) return positionBehind(line, byte);

  constexpr bool behindCharacter = false;
  int x = 0;
  pango_layout_line_index_to_x(shaped.line, byte - shaped.portionStart, behindCharacter, &x);
  return shapes_->length(x);
}

// Returns the position of the end of the character before `byte`.
double TextLayout::positionBehind(int line, int byte) const {
  const ShapedLine& shaped = shapes_->lines[line];
  const bool hasPrevious = byte != lines_[line].start;
  if (!shaped.line || !hasPrevious) return position(line, byte);

  const char* const portion = pango_layout_get_text(shaped.line->layout);
  const char* const next = portion + (byte - shaped.portionStart);
  const char* const previous = g_utf8_prev_char(next);
  const int previousByte = static_cast<int>(previous - portion);
  return shapes_->length(endOfCharacter(shaped.line, previousByte));
}

bool TextLayout::isRightToLeft(int line) const {
  PangoLayoutLine* shaped = shapes_->lines[line].line;
  return shaped && pango_layout_line_get_resolved_direction(shaped) == PANGO_DIRECTION_RTL;
}

int TextLayout::byteNear(int line, double x) const {
  const ShapedLine& shaped = shapes_->lines[line];
  if (!shaped.line) return lines_[line].start;

  constexpr double widest = 1e6;  // in Pango's pixels, so that the position fits into an int
  const double wanted = std::clamp(x / shapes_->pixelSize, 0.0, widest) * PANGO_SCALE;
  int index = 0;  // first byte of the character at this position
  int after = 0;  // number of characters after `index`, if the point is closer to their end
  pango_layout_line_x_to_index(shaped.line, static_cast<int>(wanted), &index, &after);

  const char* const portion = pango_layout_get_text(shaped.line->layout);
  const char* const nearest = g_utf8_offset_to_pointer(portion + index, after);
  return shaped.portionStart + static_cast<int>(nearest - portion);
}

std::optional<int> TextLayout::byteAt(int line, double x) const {
  const ShapedLine& shaped = shapes_->lines[line];
  if (!shaped.line || x < 0 || x >= lines_[line].width) return {};

  const int wanted = static_cast<int>(x / shapes_->pixelSize * PANGO_SCALE);
  int index = 0;
  int after = 0;  // not needed here
  pango_layout_line_x_to_index(shaped.line, wanted, &index, &after);
  return shaped.portionStart + index;
}

Rect TextLayout::ink(int line) const {
  PangoLayoutLine* shaped = shapes_->lines[line].line;
  if (!shaped) return {};

  PangoRectangle ink;
  pango_layout_line_get_extents(shaped, &ink, nullptr);
  const Line& box = lines_[line];
  const Rect letters{shapes_->length(ink.x), box.baseline + shapes_->length(ink.y),
                     shapes_->length(ink.width), shapes_->length(ink.height)};
  // Combining marks can be stacked far beyond the line, so limit the area.
  return letters.intersection(Rect{0, 0, box.width, box.height}.grown(box.height));
}

// A part of a picture. `right` and `bottom` are behind its last pixels.
struct Area {
  int left, top, right, bottom;
};

// Returns the part of a picture that letters can touch. `box` is their area in units of the text,
// and `corner` is the pixel at which the text begins.
static Area areaOf(const Rect& box, Point corner, double scale, const Pixels& picture) {
  const double left = corner.x + box.x * scale, right = corner.x + box.right() * scale;
  const double top = corner.y + box.y * scale, bottom = corner.y + box.bottom() * scale;
  return {.left = std::max(0, static_cast<int>(left) - 1),
          .top = std::max(0, static_cast<int>(top) - 1),
          .right = std::min(picture.width(), static_cast<int>(std::ceil(right)) + 1),
          .bottom = std::min(picture.height(), static_cast<int>(std::ceil(bottom)) + 1)};
}

// Draws the pixels returned by drawWide() over a part of a picture. For each pixel of this part,
// `wide` contains `oversampling` pixels, row by row.
static void drawOver(Pixels& picture, const Area& area, const std::vector<std::uint32_t>& wide) {
  const std::uint32_t* next = wide.data();
  for (int y = area.top; y < area.bottom; ++y) {
    std::uint32_t* row = &picture.at(0, y);
    for (int x = area.left; x < area.right; ++x) {
      const std::uint32_t pixel = average(next);
      next += oversampling;
      if (pixel != 0) row[x] = blend(row[x], pixel);
    }
  }
}

void TextLayout::draw(int line, Pixels& to, Point corner, double scale) const {
  const Rect box = ink(line);
  if (box.empty()) return;

  // Align the baseline with whole pixels, so that it is sharp.
  const double aboveBaseline = lines_[line].baseline * scale;
  const double baseline = std::round(corner.y + aboveBaseline);
  const Point alignedCorner{corner.x, baseline - aboveBaseline};

  const Area area = areaOf(box, alignedCorner, scale, to);
  const int width = area.right - area.left, height = area.bottom - area.top;
  if (width <= 0 || height <= 0) return;

  // Draw the letters into a picture of this area only, where the baseline starts at `origin`.
  const Point origin{corner.x - area.left, baseline - area.top};
  const auto letters =
      drawWide(shapes_->lines[line].line, width, height, origin, scale * shapes_->pixelSize);
  drawOver(to, area, letters);
}
