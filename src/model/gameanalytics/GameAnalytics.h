#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "model/gameanalytics/GameAnalyticsEventIDs.h"
#include "runtime/core/Object.h"

// Sends events to the analytics service, in a signed batch every few seconds:
//
//   GameAnalytics::track(GameAnalyticsEventIDs::PET_FUSION, {{"pet", pet.name()}, {"fusion", 2}});
//
// Events are dropped until the service has replied that it accepts them.
class GameAnalytics : public Object {
 public:
  struct Field {
    Field(std::string key, bool value) : key(std::move(key)), value(value) {}
    Field(std::string key, int value) : key(std::move(key)), value(value) {}
    Field(std::string key, double value) : key(std::move(key)), value(value) {}
    Field(std::string key, std::string_view text) : key(std::move(key)), value(std::string(text)) {}
    Field(std::string key, const char* text) : Field(std::move(key), std::string_view(text)) {}

    std::string key;
    std::variant<bool, int, double, std::string> value;
  };
  using Data = std::vector<Field>;

  static constexpr int SEND_SECONDS_DELAY = 3;
  static constexpr const char *SAVE_PREFIX = "GameAnalytics_",
                              *SAVE_TIME_PREFIX = "GameAnalytics_Time_";
  enum { TRACK_EVENT, TRACK_EVENT_DAILY, TRACK_EVENT_ONCE };

  static GameAnalytics& instance();
  // Registers with the service. Does nothing if the settings don't contain its address.
  void init();

  void trackEvent(std::string_view category, std::string_view id, const Data& data = {});
  // Tracks an event in the category DESIGN.
  static void track(std::string_view id, const Data& data = {});
  // Tracks an event at most once per installation.
  void trackEventOnce(std::string_view category, std::string_view id, const Data& data = {});
  // Tracks a design event without data, at most once per installation. Does nothing if the id is
  // empty.
  static void trackOnce(std::string_view id);
  // Tracks an event at most once in 24 hours.
  void trackEventDaily(std::string_view category, std::string_view id, const Data& data = {});
  // True if trackEventOnce() has already tracked the event.
  bool eventTriggered(std::string_view id) const;

  // Tracks an event that is already in JSON format.
  void trackEventWithPayload(const std::string& payload);
  static std::string createEventPayload(const std::string& sessionID, std::string_view category,
                                        std::string_view id, const Data& data = {});
  const std::string& sessionID() const { return sessionID_; }

 private:
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);
  GameAnalytics();

  void flush();
  void post(const char* request, const std::string& body,
            std::function<void(const std::string& reply)> done = {});

  const std::string sessionID_;
  std::string queue_;  // payloads separated by commas
  bool enabled_ = false;
};
