#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "runtime/core/Dispatcher.h"

class WebRequest;
struct WebReply;

// A file of the content: a picture, a clip, a figure or a sound. It is loaded once for all that use
// it. `change` tells that more of it has arrived, `complete` that the load has ended. What can't be
// had or read ends as an empty file. A host that is away is asked again for some seconds, and then
// whenever somebody wants the file.
class ContentFile : public Dispatcher {
 public:
  ContentFile(std::string path, bool loadLocal, bool keepOnDevice = true)
      : path_(std::move(path)), loadLocal_(loadLocal), keepOnDevice_(keepOnDevice) {}

  // Starts loading. What was asked for before, and still waits for its turn, comes sooner.
  void load();

  const std::string& path() const { return path_; }
  bool loadLocal() const { return loadLocal_; }
  const std::string& address() const { return address_; }  // once the load has started
  bool local() const { return local_; }                    // read from the installed files
  bool loaded() const { return loaded_; }
  bool failed() const { return loaded_ && !size_; }
  double loadedPerc() const { return loadedPerc_; }  // 0 to 1, and 0 while the size is unknown
  std::size_t bytesLoaded() const { return size_; }
  // Of all files, sounds included, that were loaded since the cache was last cleared.
  static inline std::int64_t allBytesLoaded = 0;

 protected:
  using Bytes = std::shared_ptr<const std::string>;
  // Makes of the bytes what the file is there for, and calls end(), now or later.
  virtual void decode(const Bytes& bytes) = 0;
  void end(bool readable);

 private:
  void fetch();
  void take(const WebReply& reply);
  void receive(std::string bytes);
  void keep() const;
  void finish(bool forGood = true);

  std::string path_, address_;
  Bytes bytes_;
  Weak<WebRequest> request_;
  std::size_t size_ = 0;
  double loadedPerc_ = 0, asked_ = 0;
  const bool loadLocal_, keepOnDevice_;
  bool local_ = false, loaded_ = false;
};
