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
  if (!address_.empty() || loaded_) return;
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

void ContentFile::fetch() {
  if (AssetURL::isRemotePath(address_)) {
    request_ = WebRequest::get(
        AssetURL::withVersion(AppInfo::contentUrl() + escapePath(path_)), this,
        [this](const WebReply& reply) { onReply(reply); },
        {.maxSize = Budget::download, .progress = [this](double loaded, double expected) {
           loadedPerc_ = expected > 0 ? loaded / expected : 0;
           dispatch(event::change);
         }});
  } else {
    Background::run(
        this,
        [address = address_, local = local_] {
          return Files::read(local ? Files::resource(address) : std::filesystem::path(address));
        },
        [this](std::string bytes) { receive(std::move(bytes)); });
  }
}

void ContentFile::onReply(const WebReply& reply) {
  if (reply.tooLarge) {
    noteFlaw(path_ + " has more than " + std::to_string(Budget::download >> 20) + " MB");
    receive("");
    return;
  }
  if (reply.ok()) {
    receive(reply.body);
    return;
  }

  // Trying again won't help if the host rejects the request, except if there were too many (429).
  const bool rejected = reply.status / 100 == 4 && reply.status != 429;
  if (rejected) {
    receive("");
    return;
  }

  // The host is unavailable. Give up after ten seconds, before the loading window times out and
  // ends the session.
  loadedPerc_ = 0;
  const double waited = Loop::now() - firstAttempt_;
  if (waited > 10'000) {
    finish(false);
    return;
  }
  const double delay = std::max(0.5, waited / 1000);  // seconds
  Loop::later(delay, this, [this] { fetch(); });
}

void ContentFile::receive(std::string bytes) {
  if (bytes.empty()) return end(false);
  bytes_ = std::make_shared<const std::string>(std::move(bytes));
  decode(bytes_);
}

void ContentFile::end(bool readable) {
  const bool cached = !local_ && address_ == AssetURL::getFullPath(path_);
  if (!readable && cached) {
    // The cached copy is damaged, so download the file again.
    std::error_code error;
    std::filesystem::remove(address_, error);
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
  Background::run(
      nullptr,
      [file = AssetURL::getFullPath(path_), bytes = bytes_] {
        Files::write(file, *bytes);
        return true;
      },
      [](bool) {});
}

void ContentFile::finish(bool permanent) {
  bytes_ = nullptr;
  loaded_ = permanent;
  if (!permanent) address_.clear();  // lets the next load() try again
  if (!size_) noteFlaw("failed to load " + path_);
  dispatch(event::complete);
}
