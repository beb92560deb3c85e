#include "runtime/art/SvgLibrary.h"

#include <cstring>
#include <fontconfig/fontconfig.h>
#include <librsvg/rsvg.h>
#include <memory>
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

[[noreturn]] void fail(GError* error) {
  const Owned<GError> owned(error);
  throw std::runtime_error(std::string("artwork: ") + (error ? error->message : "can't be drawn"));
}

Owned<RsvgHandle> open(const std::string& svg) {
  // Add the game's fonts, because they may not be installed on the system.
  [[maybe_unused]] static const bool fonts = FcConfigAppFontAddDir(
      nullptr, reinterpret_cast<const FcChar8*>(Files::resource("art/fonts").c_str()));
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
  const RsvgRectangle viewport{0, 0, 1, 1};
  RsvgRectangle ink{};
  GError* error = nullptr;
  if (!rsvg_handle_get_geometry_for_layer(handle.get(), nullptr, &viewport, &ink, nullptr, &error))
    fail(error);
  return {ink.x, ink.y, ink.width, ink.height};
}

RawPicture SvgLibrary::draw(std::string svg, const Rect& area, int width, int height) {
  const std::string box = decimal(area.x) + " " + decimal(area.y) + " " + decimal(area.width) +
                          " " + decimal(area.height);
  svg.insert(std::strlen("<svg"), " preserveAspectRatio=\"none\" viewBox=\"" + box + "\"");
  const auto handle = open(svg);
  RawPicture picture{width, height, std::vector<std::uint32_t>(std::size_t(width) * height)};
  const Owned<cairo_surface_t> surface(
      cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(picture.data.data()),
                                          CAIRO_FORMAT_ARGB32, width, height, 4 * width));
  const Owned<cairo_t> context(cairo_create(surface.get()));
  const RsvgRectangle viewport{0, 0, double(width), double(height)};
  GError* error = nullptr;
  if (!rsvg_handle_render_document(handle.get(), context.get(), &viewport, &error)) fail(error);
  cairo_surface_flush(surface.get());
  return picture;
}
