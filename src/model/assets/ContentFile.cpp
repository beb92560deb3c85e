#include "model/assets/ContentFile.h"

#include <filesystem>

#include "model/app/AppInfo.h"
#include "model/assets/AssetURL.h"
#include "runtime/core/Background.h"
#include "runtime/core/Budget.h"
#include "runtime/core/Flaws.h"
#include "runtime/display/Events.h"
#include "runtime/net/WebRequest.h"
#include "runtime/storage/Files.h"

static std::string escapePath(const std::string& path) {
  std::string escaped;
  for (char c : path) escaped += c == '/' ? "/" : escapeAddress({c});
  return escaped;
}

// True if trying again won't help, because the file is too large or the host rejects the request.
// If there were too many requests (429), a later one may succeed.
static bool isHopeless(const WebReply& reply) {
  const bool isRejected = reply.status / 100 == 4 && reply.status != 429;
  return reply.tooLarge || isRejected;
}

void ContentFile::load() {
  if (request_) request_->hurry();
  // If the host was unavailable, finish() has cleared the address, so that this call tries again.
  const bool hasStarted = !address_.empty();
  if (hasStarted || loaded_) return;

  const AssetURL::Address source = AssetURL::resolve(path_, loadLocal_);
  address_ = source.address;
  local_ = source.local;
  // Don't reset the time on later calls. Otherwise, each call would retry for another ten seconds.
  if (!firstAttempt_) firstAttempt_ = Loop::now();
  if (address_.empty())
    finish();
  else
    fetch();
}

// Downloads the file, or reads it from the disk if it is installed or cached.
void ContentFile::fetch() {
  if (!AssetURL::isRemotePath(address_)) {
    const auto read = [address = address_, installed = local_] {
      return Files::read(installed ? Files::resource(address) : std::filesystem::path(address));
    };
    Background::run(this, read, [this](std::string bytes) { receive(std::move(bytes)); });
    return;
  }

  const std::string download = AssetURL::withVersion(AppInfo::contentUrl() + escapePath(path_));
  const auto onProgress = [this](double loaded, double expected) {
    loadedPerc_ = expected > 0 ? loaded / expected : 0;
    dispatch(event::change);
  };
  request_ = WebRequest::get(download, this, [this](const WebReply& reply) { onReply(reply); },
                             {.maxSize = Budget::download, .progress = onProgress});
}

void ContentFile::onReply(const WebReply& reply) {
  if (reply.tooLarge)
    noteFlaw(path_ + " has more than " + std::to_string(Budget::download >> 20) + " MB");

  if (isHopeless(reply)) {
    constexpr bool readable = false;
    end(readable);
  } else if (reply.ok()) {
    receive(reply.body);
  } else {
    retryLater();
  }
}

// Called when the host is unavailable. Gives up after ten seconds, before the loading window times
// out and ends the session.
void ContentFile::retryLater() {
  loadedPerc_ = 0;
  const double waited = Loop::now() - firstAttempt_;
  if (waited > 10'000) {
    constexpr bool permanent = false;  // the next load() tries again
    finish(permanent);
    return;
  }

  const double delay = std::max(0.5, waited / 1000);  // seconds
  Loop::later(delay, this, [this] { fetch(); });
}

void ContentFile::receive(std::string bytes) {
  if (bytes.empty()) {
    constexpr bool readable = false;
    end(readable);
    return;
  }

  bytes_ = std::make_shared<const std::string>(std::move(bytes));
  decode(bytes_);
}

void ContentFile::end(bool readable) {
  const bool isCachedCopy = !local_ && address_ == AssetURL::getFullPath(path_);
  if (!readable && isCachedCopy) return replaceCachedCopy();

  if (readable) keep();
  finish();
}

// Counts the loaded file. On phones, also saves a downloaded file for the next time.
void ContentFile::keep() {
  size_ = bytes_->size();
  allBytesLoaded += static_cast<std::int64_t>(size_);

  const bool downloaded = AssetURL::isRemotePath(address_);
  if (AppInfo::isMobile() && keepOnDevice_ && downloaded) saveToCache();
}

// Deletes the damaged copy, and downloads the file instead. This happens only once, because the
// address is then no longer that of the copy.
void ContentFile::replaceCachedCopy() {
  std::error_code error;
  std::filesystem::remove(address_, error);
  address_ = AppInfo::contentUrl() + path_;
  fetch();
}

void ContentFile::saveToCache() const {
  const auto write = [file = AssetURL::getFullPath(path_), bytes = bytes_] {
    Files::write(file, *bytes);
    return true;  // Background::run() needs a result, which nobody uses here
  };
  constexpr const Object* noOwner = nullptr;
  Background::run(noOwner, write, [](bool) {});
}

void ContentFile::finish(bool permanent) {
  bytes_ = nullptr;
  loaded_ = permanent;
  if (!permanent) address_.clear();  // lets the next load() try again
  if (!size_) noteFlaw("failed to load " + path_);
  dispatch(event::complete);
}
