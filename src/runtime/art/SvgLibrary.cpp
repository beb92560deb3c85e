/*
 * Measures and rasterises SVG text with librsvg and cairo. Both entry points parse their text anew
 * through open(), which registers the fonts on first use, so calls share no handle. box() only
 * asks for geometry, while draw() first writes a viewBox into its copy of the text and then
 * renders into the memory of the picture it returns. Errors from librsvg go through fail() and
 * become exceptions.
 */
#include "runtime/art/SvgLibrary.h"

#include <cstring>
#include <fontconfig/fontconfig.h>
#include <librsvg/rsvg.h>
#include <memory>
#include <mutex>
#include <stdexcept>

#include "runtime/core/Numbers.h"
#include "runtime/storage/Files.h"

namespace {

struct Release {
  void operator()(RsvgHandle* handle) const { g_object_unref(handle); }
  void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
  void operator()(cairo_t* context) const { cairo_destroy(context); }
  void operator()(GError* error) const { g_error_free(error); }
};
template <class T>
using Owned = std::unique_ptr<T, Release>;

// Takes ownership of the error and frees it after its message has been copied into the exception.
[[noreturn]] void fail(GError* error) {
  const Owned<GError> owned(error);
  throw std::runtime_error(std::string("artwork: ") + (error ? error->message : "can't be drawn"));
}

// Makes the game's fonts available to drawings, because they may not be installed on the system.
void addFonts() {
  FcConfig* const currentConfig = nullptr;
  const std::string folder = Files::resource("art/fonts");
  FcConfigAppFontAddDir(currentConfig, reinterpret_cast<const FcChar8*>(folder.c_str()));
}

Owned<RsvgHandle> open(const std::string& svg) {
  static std::once_flag fontsAdded;
  // Other threads wait here until the fonts are added. If that throws, the next call tries again.
  std::call_once(fontsAdded, addFonts);

  GError* error = nullptr;
  // Without a base URL, librsvg doesn't load any external files.
  Owned<RsvgHandle> handle(
      rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(svg.data()), svg.size(), &error));
  if (!handle) fail(error);
  return handle;
}

}  // namespace

Rect SvgLibrary::box(const std::string& svg) {
  const auto handle = open(svg);
  // Without a viewBox, the size of the viewport doesn't scale the document.
  const RsvgRectangle viewport{0, 0, 1, 1};
  const char* const wholeDocument = nullptr;
  RsvgRectangle drawn{};
  GError* error = nullptr;
  // The ink rectangle includes the width of strokes. The logical one, which ignores it, isn't
  // requested.
  if (!rsvg_handle_get_geometry_for_layer(handle.get(), wholeDocument, &viewport, &drawn, nullptr,
                                          &error))
    fail(error);
  return {drawn.x, drawn.y, drawn.width, drawn.height};
}

// Adds a viewBox to the document, so that this area is stretched to the size of the picture.
static std::string showing(const Rect& area, std::string svg) {
  const std::string viewBox = decimal(area.x) + " " + decimal(area.y) + " " + decimal(area.width) +
                              " " + decimal(area.height);
  // With "none", an area of 50 x 40 in a picture of 100 x 40 is scaled by 2 across and 1 down,
  // instead of keeping its proportions.
  return svg.insert(std::strlen("<svg"),
                    " preserveAspectRatio=\"none\" viewBox=\"" + viewBox + "\"");
}

RawPicture SvgLibrary::draw(std::string svg, const Rect& area, int width, int height) {
  const auto handle = open(showing(area, std::move(svg)));
  // The pixels start at 0, which is transparent, and cairo draws directly into them.
  RawPicture picture{width, height, std::vector<std::uint32_t>(std::size_t(width) * height)};
  constexpr int bytesPerPixel = 4;
  const Owned<cairo_surface_t> surface(cairo_image_surface_create_for_data(
      reinterpret_cast<unsigned char*>(picture.data.data()), CAIRO_FORMAT_ARGB32, width, height,
      bytesPerPixel * width));
  const Owned<cairo_t> context(cairo_create(surface.get()));

  const RsvgRectangle viewport{0, 0, double(width), double(height)};
  GError* error = nullptr;
  if (!rsvg_handle_render_document(handle.get(), context.get(), &viewport, &error)) fail(error);
  // Completes any pending drawing before the pixels are read without cairo.
  cairo_surface_flush(surface.get());
  return picture;
}
