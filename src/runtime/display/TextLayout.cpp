#include "runtime/display/TextLayout.h"

#include <algorithm>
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

// Uses the game's own fonts, and the system's fonts for characters that they don't contain.
PangoContext* makeContext() {
  FcConfig* config = FcInitLoadConfigAndFonts();
  for (const char* font : {"LilitaOne-Regular", "Nunito-SemiBold", "Nunito-ExtraBold"}) {
    try {
      const std::string path = Files::resource(std::string("art/fonts/") + font + ".ttf");
      FcConfigAppFontAddFile(config, reinterpret_cast<const FcChar8*>(path.c_str()));
    } catch (const std::exception& error) {
      reportError(error);
    }
  }
  PangoFontMap* map = pango_cairo_font_map_new_for_font_type(CAIRO_FONT_TYPE_FT);
  pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), config);
  PangoContext* context = pango_font_map_create_context(map);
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

PangoAttrList* attributes(const StyledText& text, double unit) {
  PangoAttrList* list = pango_attr_list_new();
  int at = 0;
  for (const StyledText::Run& run : text.runs) {
    const TextFormat& format = run.format;
    const auto add = [&](PangoAttribute* attribute) {
      attribute->start_index = at;
      attribute->end_index = run.end;
      pango_attr_list_insert(list, attribute);
    };
    PangoFontDescription* font = pango_font_description_new();
    pango_font_description_set_family_static(font, format.font == "Lilita One"
                                                       ? "Lilita One,Nunito ExtraBold"
                                                   : format.bold ? "Nunito ExtraBold"
                                                                 : "Nunito SemiBold");
    pango_font_description_set_absolute_size(font, format.size / unit * PANGO_SCALE);
    if (format.italic) pango_font_description_set_style(font, PANGO_STYLE_ITALIC);
    add(pango_attr_font_desc_new(font));
    pango_font_description_free(font);
    const auto channel = [&](int shift) {
      return static_cast<guint16>((format.color >> shift & 255) * 257);
    };
    add(pango_attr_foreground_new(channel(16), channel(8), channel(0)));
    // Don't insert hyphens, because they would look like part of the text.
    add(pango_attr_insert_hyphens_new(FALSE));
    if (format.underline) add(pango_attr_underline_new(PANGO_UNDERLINE_SINGLE));
    at = run.end;
  }
  return list;
}

// Returns how many bytes of a paragraph to shape at once. Splits a word only if it is too long.
int portionOf(std::string_view paragraph) {
  if (paragraph.size() <= maxWord) return static_cast<int>(paragraph.size());
  const char* start = paragraph.data();
  const long letters = g_utf8_strlen(start, std::min<long>(paragraph.size(), maxParagraph));
  const char* end = g_utf8_offset_to_pointer(start, letters);
  std::vector<PangoLogAttr> places(letters + 1);
  pango_get_log_attrs(start, end - start, -1, pango_context_get_language(context()), places.data(),
                      letters + 1);
  const char *at = start, *word = start;
  for (int i = 0; at < end && at - word < maxWord; ++i, at = g_utf8_next_char(at))
    if (places[i].is_line_break) word = at;
  return static_cast<int>(at - start);
}

StyledText partOf(const StyledText& text, int start, int end) {
  StyledText part;
  for (const StyledText::Run* run = text.runAt(start); start < end; start = run++->end)
    part.append(std::string_view(text.text).substr(start, std::min(run->end, end) - start),
                run->format);
  return part;
}

// Breaks lines between words. Only words that are wider than a line are split.
void breakLines(PangoLayout* layout, int width) {
  int widest, count;
  pango_layout_set_width(layout, width);
  pango_layout_get_size(layout, &widest, nullptr);
  if (widest <= width) return;
  // Before 1.56.4, Pango crashes when it breaks a long word and a line break is also allowed inside
  // a character, as in some emoji with two skin tones.
  const PangoLogAttr* places = pango_layout_get_log_attrs_readonly(layout, &count);
  const bool withinLetter = std::any_of(places, places + count, [](const PangoLogAttr& place) {
    return place.is_line_break && !place.is_char_break;
  });
  pango_layout_set_wrap(layout, withinLetter ? PANGO_WRAP_CHAR : PANGO_WRAP_WORD_CHAR);
}

using Shaped = std::shared_ptr<PangoLayout>;

Shaped shape(const StyledText& text, double unit, std::optional<double> wrapWidth) {
  const Shaped layout(pango_layout_new(context()), g_object_unref);
  pango_layout_set_text(layout.get(), text.text.data(), static_cast<int>(text.text.size()));
  PangoAttrList* list = attributes(text, unit);
  pango_layout_set_attributes(layout.get(), list);
  pango_attr_list_unref(list);
  if (wrapWidth) {
    // Add 1, so that text always fits into its own width despite rounding.
    const double width = std::clamp(*wrapWidth, 1.0, 100000.0) / unit;
    pango_layout_set_justify(layout.get(), text.runs[0].format.align == TextAlign::justify);
    breakLines(layout.get(), static_cast<int>(std::ceil(width * PANGO_SCALE)) + 1);
  }
  return layout;
}

// Caches the results of shape() for recent paragraphs. A chat lays out all its messages again
// whenever one is added.
Shaped shapeOnce(const StyledText& text, double unit, std::optional<double> wrapWidth) {
  struct Known {
    std::vector<StyledText::Run> runs;
    Shaped layout;
  };
  static std::map<std::tuple<std::string, double, std::optional<double>>, Known> recent, older;
  if (text.text.size() > 2000) return shape(text, unit, wrapWidth);
  if (recent.size() == 300) older = std::exchange(recent, {});
  const std::tuple key(text.text, unit, wrapWidth);
  recent.insert(older.extract(key));
  Known& known = recent[key];
  if (known.runs != text.runs) known = {text.runs, shape(text, unit, wrapWidth)};
  return known.layout;
}

// Blends a line of text over a row of the picture. The line was drawn `oversampling` times wider.
void layOver(std::uint32_t* to, const std::uint32_t* from, int width) {
  constexpr std::uint32_t even = 0x00FF00FF, half = oversampling / 2 * 0x00010001;
  for (int x = 0; x < width; ++x, from += oversampling) {
    std::uint32_t low = half, high = half;
    for (int part = 0; part < oversampling; ++part) {
      low += from[part] & even;
      high += from[part] >> 8 & even;
    }
    const std::uint32_t pixel = (low / oversampling & even) | (high / oversampling & even) << 8;
    if (pixel == 0) continue;
    const std::uint32_t rest = 255 - (pixel >> 24);
    to[x] = pixel + (((to[x] & even) * rest >> 8) & even) + (((to[x] >> 8 & even) * rest) & ~even);
  }
}

}  // namespace

struct TextLayout::Shapes {
  struct Line {
    PangoLayoutLine* line;  // null if the line is empty
    int start;              // start of the paragraph, in bytes
  };
  double unit = 1;  // size of a Pango unit in units of the text
  std::optional<double> wrapWidth;
  std::vector<Shaped> paragraphs;
  std::vector<Line> lines;

  double length(int pango) const { return pango * unit / PANGO_SCALE; }
};

TextLayout::TextLayout(const StyledText& text, const TextFormat& format,
                       std::optional<double> wrapWidth)
    : shapes_(std::make_unique<Shapes>()) {
  double largest = 1;
  for (const auto& run : text.runs) largest = std::max(largest, run.format.size);
  shapes_->unit = largest / shapedSize;
  shapes_->wrapWidth = wrapWidth;

  const std::string_view all = text.text;
  for (std::size_t start = 0; start <= all.size();) {
    const std::size_t paragraph = std::min(all.find('\n', start), all.size()) - start;
    const std::size_t portion = portionOf(all.substr(start, paragraph));
    addParagraph(text, format, start, start + portion);
    start += portion + (portion == paragraph);
  }
}

TextLayout::~TextLayout() = default;

void TextLayout::addParagraph(const StyledText& text, const TextFormat& format, int start,
                              int end) {
  const StyledText::Run* first = text.runAt(start);
  const TextFormat& paragraph = first ? first->format : format;
  const auto add = [&](PangoLayoutLine* shaped) {
    const int lineStart = start + (shaped ? shaped->start_index : 0);
    const int lineEnd = lineStart + (shaped ? shaped->length : 0);
    PangoRectangle logical{};
    if (shaped) pango_layout_line_get_extents(shaped, nullptr, &logical);
    // A word that can't be broken may extend beyond the field, but doesn't count towards the width.
    const double width =
        std::min(shapes_->length(logical.width), shapes_->wrapWidth.value_or(INFINITY));
    Line line{lineStart, lineEnd, 0, 0, 0, 0, width, paragraph.align};
    const auto makeRoomFor = [&line](const TextFormat& part) {
      line.height = std::max(line.height, part.lineHeight());
      line.baseline = std::max(line.baseline, part.baseline());
    };
    const StyledText::Run* run = text.runAt(lineStart);
    makeRoomFor(run ? run->format : format);
    while (run && run->end < lineEnd) makeRoomFor((++run)->format);
    if (!lines_.empty()) line.y = lines_.back().y + lines_.back().pitch;
    line.pitch = line.height + paragraph.leading;
    lines_.push_back(line);
    shapes_->lines.push_back({shaped, start});
  };
  if (start == end) return add(nullptr);
  const Shaped& shaped = shapes_->paragraphs.emplace_back(
      shapeOnce(partOf(text, start, end), shapes_->unit, shapes_->wrapWidth));
  for (GSList* at = pango_layout_get_lines_readonly(shaped.get()); at; at = at->next)
    add(static_cast<PangoLayoutLine*>(at->data));
}

double TextLayout::width() const {
  double width = 0;
  for (const Line& line : lines_) width = std::max(width, line.width);
  return width;
}

int TextLayout::lineAt(int place) const {
  const auto next = std::upper_bound(lines_.begin(), lines_.end(), place,
                                     [](int at, const Line& line) { return at < line.start; });
  return std::max(0, static_cast<int>(next - lines_.begin()) - 1);
}

double TextLayout::position(int line, int place, bool behind) const {
  const auto& shape = shapes_->lines[line];
  if (!shape.line) return 0;
  const char* text = pango_layout_get_text(shape.line->layout);
  int x = 0, index = place - shape.start;
  if ((!behind && place < lines_[line].end) || place == lines_[line].start) {
    pango_layout_line_index_to_x(shape.line, index, false, &x);
    return shapes_->length(x);
  }
  // Don't use pango_layout_line_index_to_x() here, because it ignores the last combining mark of a
  // letter.
  index = static_cast<int>(g_utf8_prev_char(text + index) - text);
  int left = 0;
  for (GSList* at = shape.line->runs; at; at = at->next) {
    const auto* run = static_cast<PangoLayoutRun*>(at->data);
    PangoItem* part = run->item;
    if (index >= part->offset && index < part->offset + part->length) {
      pango_glyph_string_index_to_x(run->glyphs, text + part->offset, part->length, &part->analysis,
                                    index - part->offset, true, &x);
      break;
    }
    left += pango_glyph_string_get_width(run->glyphs);
  }
  return shapes_->length(left + x);
}

bool TextLayout::isRightToLeft(int line) const {
  const auto& shape = shapes_->lines[line];
  return shape.line && pango_layout_line_get_resolved_direction(shape.line) == PANGO_DIRECTION_RTL;
}

int TextLayout::placeAt(int line, double x) const {
  const auto& shape = shapes_->lines[line];
  if (!shape.line) return lines_[line].start;
  int index = 0, trailing = 0;
  const double wanted = std::clamp(x / shapes_->unit, 0.0, 1e6) * PANGO_SCALE;
  pango_layout_line_x_to_index(shape.line, static_cast<int>(wanted), &index, &trailing);
  const char* text = pango_layout_get_text(shape.line->layout);
  return shape.start + static_cast<int>(g_utf8_offset_to_pointer(text + index, trailing) - text);
}

std::optional<int> TextLayout::characterAt(int line, double x) const {
  const auto& shape = shapes_->lines[line];
  if (!shape.line || x < 0 || x >= lines_[line].width) return {};
  int index = 0, trailing = 0;
  const int wanted = static_cast<int>(x / shapes_->unit * PANGO_SCALE);
  pango_layout_line_x_to_index(shape.line, wanted, &index, &trailing);
  return shape.start + index;
}

Rect TextLayout::ink(int line) const {
  const auto& shape = shapes_->lines[line];
  if (!shape.line) return {};
  PangoRectangle ink;
  pango_layout_line_get_extents(shape.line, &ink, nullptr);
  const Rect letters{shapes_->length(ink.x), lines_[line].baseline + shapes_->length(ink.y),
                     shapes_->length(ink.width), shapes_->length(ink.height)};
  // Combining marks can be stacked far beyond the line, so limit the area.
  const Line& box = lines_[line];
  return letters.intersection(Rect{0, 0, box.width, box.height}.grown(box.height));
}

void TextLayout::draw(int line, Pixels& to, Point corner, double scale) const {
  const Rect box = ink(line);
  if (box.empty()) return;
  // Align the baseline with whole pixels, so that it is sharp.
  const double base = std::round(corner.y + lines_[line].baseline * scale);
  const double top = base - lines_[line].baseline * scale;
  const int left = std::max(0, static_cast<int>(corner.x + box.x * scale) - 1);
  const int right =
      std::min(to.width(), static_cast<int>(std::ceil(corner.x + box.right() * scale)) + 1);
  const int upper = std::max(0, static_cast<int>(top + box.y * scale) - 1);
  const int lower =
      std::min(to.height(), static_cast<int>(std::ceil(top + box.bottom() * scale)) + 1);
  if (left >= right || upper >= lower) return;

  const int width = (right - left) * oversampling, height = lower - upper;
  static std::vector<std::uint32_t> drawn;
  drawn.assign(static_cast<std::size_t>(width) * height, 0);
  cairo_surface_t* surface =
      cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(drawn.data()),
                                          CAIRO_FORMAT_ARGB32, width, height, width * 4);
  cairo_t* cairo = cairo_create(surface);
  cairo_translate(cairo, (corner.x - left) * oversampling, base - upper);
  const double unit = scale * shapes_->unit;
  cairo_scale(cairo, unit * oversampling, unit);
  pango_cairo_show_layout_line(cairo, shapes_->lines[line].line);
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
  for (int y = 0; y < height; ++y)
    layOver(&to.at(left, upper + y), &drawn[static_cast<std::size_t>(y) * width], right - left);
}
