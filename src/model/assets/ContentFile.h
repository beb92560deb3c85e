#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "runtime/core/Dispatcher.h"

class WebRequest;
struct WebReply;

// A file from the content host, such as a picture or a sound. Dispatches `change` while it is
// loading, and `complete` when it has loaded or failed. If the host is unavailable, retries for ten
// seconds.
class ContentFile : public Dispatcher {
 public:
  ContentFile(std::string path, bool loadLocal, bool keepOnDevice = true)
      : path_(std::move(path)), loadLocal_(loadLocal), keepOnDevice_(keepOnDevice) {}

  // Starts loading. If the download is already waiting in the queue, moves it to the front.
  void load();

  const std::string& path() const { return path_; }
  bool loadLocal() const { return loadLocal_; }
  const std::string& address() const { return address_; }  // empty before load()
  bool local() const { return local_; }                    // true if read from the installed files
  bool loaded() const { return loaded_; }
  bool failed() const { return loaded_ && !size_; }
  double loadedPerc() const { return loadedPerc_; }  // 0 to 1; 0 while the size is unknown
  std::size_t bytesLoaded() const { return size_; }
  // Total size in bytes of all files loaded since the cache was last cleared.
  static inline std::int64_t allBytesLoaded = 0;

 protected:
  using Bytes = std::shared_ptr<const std::string>;
  // Decodes the file. The implementation must call end() when it has finished.
  virtual void decode(const Bytes& bytes) = 0;
  void end(bool readable);

 private:
  void fetch();
  void onReply(const WebReply& reply);
  void receive(std::string bytes);
  void retryLater();
  void keep();
  void replaceCachedCopy();
  void saveToCache() const;
  void finish(bool permanent = true);

  std::string path_, address_;
  Bytes bytes_;
  Weak<WebRequest> request_;
  std::size_t size_ = 0;
  double loadedPerc_ = 0, firstAttempt_ = 0;
  const bool loadLocal_, keepOnDevice_;
  bool local_ = false, loaded_ = false;
};
