/*
 * Decodes sound files in the background and passes the outcome to ContentFile::end().
 */
#include "model/audio/AudioRef.h"

#include <optional>

#include "model/book/BaseBook.h"
#include "runtime/core/Background.h"
#include "runtime/core/Text.h"
#include "runtime/display/Events.h"

// Sounds that aren't installed are not saved on phones, so they are downloaded again after a
// restart.
static constexpr bool keepOnDevice = false;

AudioRef::AudioRef(std::string link, std::string url, double volume, bool loadLocal)
    : ContentFile(std::move(url), loadLocal, keepOnDevice),
      link_(lowerCase(link)),
      volume_(volume) {
  on(event::complete, this, [this] {
    // `complete` is also dispatched when the host is unavailable, but then failed() is false.
    if (!failed()) return;
    warnStaff("Failed to load sound : link=\"" + link_ +
              "\", local=" + (this->loadLocal() ? "true" : "false") + ", url=\"" + path() + "\"");
  });
}

void AudioRef::decode(const Bytes& bytes) {
  Background::run(
      this, [bytes] { return std::optional(Sound::read(*bytes)); },
      [this](const std::optional<Sound>& sound) {
        // Must precede end(), whose listeners may play the sound at once.
        if (sound) sound_ = *sound;
        end(sound.has_value());
      });
}
