/*
 * Decides whether a file comes from the installation, the disk cache or the content host. Only
 * phones use the cache, and renewDiskCache() empties it when its stamp differs from
 * contentVersion(). withVersion() puts the same text into remote addresses, so a new version
 * bypasses old copies in both places.
 */
#include "model/assets/AssetURL.h"

#include <filesystem>

#include "model/app/AppInfo.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Errors.h"
#include "runtime/net/WebRequest.h"
#include "runtime/storage/Files.h"

static std::string contentVersion() {
  return AppInfo::swfVersion() + AppInfo::getVersion() + VariableBook::loadingTag();
}

// Clears a folder unless its file "version" contains the current version.
static void clearOutdatedFiles(const std::filesystem::path& folder) {
  const std::filesystem::path stamp = folder / "version";
  std::error_code error;
  const bool current =
      std::filesystem::exists(stamp, error) && Files::read(stamp) == contentVersion();
  if (current) return;

  // The stamp lies inside the folder, so it must be written after the deletion. A missing stamp
  // counts as outdated, so the first start creates it too.
  std::filesystem::remove_all(folder, error);
  Files::write(stamp, contentVersion());
}

AssetURL::Address AssetURL::resolve(std::string_view path, bool loadLocal) {
  if (!isSafe(path)) return {};

  const bool installed = AppInfo::isDesktop() || (AppInfo::isMobile() && loadLocal);
  if (installed) return {.address = AppInfo::LOCAL_URL() + std::string(path), .local = true};

  const std::string remote = AppInfo::contentUrl() + std::string(path);
  if (!AppInfo::isMobile()) return {.address = remote};

  // Only phones have a disk cache. Its files were downloaded, so they don't count as local.
  const std::string cached = getFullPath(path);
  std::error_code error;
  if (std::filesystem::exists(cached, error)) return {.address = cached, .local = false};
  return {.address = remote, .save = true};
}

bool AssetURL::isSafe(std::string_view path) {
  if (path.starts_with('/') || path.find('\\') != path.npos || path.find('\0') != path.npos)
    return false;
  // Compares whole folder names: "a/../b.png" is rejected, but "a..b.png" is accepted.
  for (const std::filesystem::path& folder : std::filesystem::path(path))
    if (folder == "..") return false;
  return true;
}

bool AssetURL::isRemotePath(std::string_view address) {
  return address.find("http://") != address.npos || address.find("https://") != address.npos;
}

std::string AssetURL::withVersion(const std::string& address) {
  if (!isRemotePath(address)) return address;
  // Expects an address without a query, because this starts one. The version is escaped so that
  // its characters can't break the address.
  return address + "?v=" + escapeAddress(contentVersion());
}

std::string AssetURL::getFullPath(std::string_view path) {
  return Files::storage("content/" + std::string(path));
}

void AssetURL::renewDiskCache() {
  if (!AppInfo::isMobile()) return;

  // A full disk must not prevent the player from logging in.
  guarded([] { clearOutdatedFiles(getFullPath(PREFIX)); });
}
