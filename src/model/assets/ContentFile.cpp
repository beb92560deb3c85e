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
  if (AssetURL::isRemotePath(address_)) {
    // Like `address_`, but with escaped characters and the version of the content.
    const std::string address = AssetURL::withVersion(AppInfo::contentUrl() + escapePath(path_));
    const auto onProgress = [this](double loaded, double expected) {
      loadedPerc_ = expected > 0 ? loaded / expected : 0;
      dispatch(event::change);
    };
    request_ = WebRequest::get(address, this, [this](const WebReply& reply) { onReply(reply); },
                               {.maxSize = Budget::download, .progress = onProgress});
    return;
  }

  const auto read = [address = address_, installed = local_] {
    return Files::read(installed ? Files::resource(address) : std::filesystem::path(address));
  };
  Background::run(this, read, [this](std::string bytes) { receive(std::move(bytes)); });
}

void ContentFile::onReply(const WebReply& reply) {
  if (reply.tooLarge)
    noteFlaw(path_ + " has more than " + std::to_string(Budget::download >> 20) + " MB");
  // Trying again won't help if the host rejects the request, except if there were too many (429).
  const bool rejected = reply.status / 100 == 4 && reply.status != 429;
  if (reply.tooLarge || rejected) {
    constexpr bool readable = false;
    end(readable);
    return;
  }
  if (reply.ok()) {
    receive(reply.body);
    return;
  }

  // The host is unavailable. Give up after ten seconds, before the loading window times out and
  // ends the session.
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
  const std::string cachedCopy = AssetURL::getFullPath(path_);
  const bool readFromCache = !local_ && address_ == cachedCopy;
  if (!readable && readFromCache) {
    // The cached copy is damaged. Download the file instead, but only once, because its address is
    // no longer that of the copy.
    std::error_code error;
    std::filesystem::remove(cachedCopy, error);
    address_ = AppInfo::contentUrl() + path_;
    fetch();
    return;
  }

  if (readable) {
    size_ = bytes_->size();
    allBytesLoaded += static_cast<std::int64_t>(size_);

    const bool downloaded = AssetURL::isRemotePath(address_);
    if (AppInfo::isMobile() && keepOnDevice_ && downloaded) saveToCache();
  }
  finish();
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
