#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "model/gameanalytics/GameAnalyticsEventIDs.h"
#include "runtime/core/Object.h"

// Tells the analytics service what players do, in one signed batch every few seconds:
//
//   GameAnalytics::track(GameAnalyticsEventIDs::PET_FUSION, {{"pet", pet.name()}, {"fusion", 2}});
//
// Until the service has said that it wants them, events are dropped. Nothing ever waits for it.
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
  // For those who keep as a number how often an event is tracked.
  enum { TRACK_EVENT, TRACK_EVENT_DAILY, TRACK_EVENT_ONCE };

  static GameAnalytics& instance();
  // Greets the service, if the settings name one.
  void init();

  void trackEvent(std::string_view category, std::string_view id, const Data& data = {});
  // The same for a design event, as nearly all are.
  static void track(std::string_view id, const Data& data = {});
  // Once on this installation.
  void trackEventOnce(std::string_view category, std::string_view id, const Data& data = {});
  // The same for a step on the player's way: a design event without data. An empty id is none.
  static void trackOnce(std::string_view id);
  // At most once in 24 hours.
  void trackEventDaily(std::string_view category, std::string_view id, const Data& data = {});
  // Whether trackEventOnce has taken it.
  bool eventTriggered(std::string_view id) const;

  // A payload is the JSON text of one event.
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
  std::string queue_;  // the payloads with commas between them
  bool enabled_ = false;
};
