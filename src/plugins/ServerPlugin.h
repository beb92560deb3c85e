#pragma once

#include <string>

#include "runtime/core/Loop.h"
#include "runtime/net/ServerConnection.h"

namespace event {
inline constexpr Name timer{"timer"};
// No connection could be made.
inline constexpr Name unreachable{"unreachable"};
// The server has not answered for too long: the connection is about to end.
inline constexpr Name silence{"silence"};
}  // namespace event

// The one door to the game server: carries the requests of the data-access classes and hands every
// answer and push to the class that it belongs to.
class ServerPlugin {
 public:
  // What tells the data-access classes apart.
  enum {
    BATTLE_PLUGIN = -1,  // no class: marks the battle as the origin of an undelivered request
    GAME_DALC = 1,
    CHARACTER_DALC = 2,
    MERCHANT_DALC = 3,
    ADMIN_DALC = 4,
    CHAT_DALC = 5,
    FRIEND_DALC = 6,
    LEADERBOARD_DALC = 7,
    PET_DALC = 8,
    JOB_DALC = 9,
    PVP_DALC = 10,
    GUILD_DALC = 11,
    GVG_DALC = 12,
    ACHIEVEMENT_DALC = 13,
    PVE_DALC = 14,
    FVF_DALC = 15,
    GVE_DALC = 16,
    EQUIPMENT_DALC = 17,
    MAIL_DALC = 18,
    BUNDLE_DALC = 19,
    GUILDRAID_DALC = 20,
    EVENT_DALC = 21,
    XML_DALC = 23,
    REFRESH_STORE_DALC = 24,
    VIDEO_OFFER_DALC = 25,
    BATTLEFIELD_DALC = 27,
  };

  // The data-access classes, which stand above the channel, enter themselves here.
  static inline struct {
    void (*take)(const ServerObject& message);
    void (*forgetRequests)();
    void (*takeLeave)();  // the last word to a silent server
  } receiver;

  // Called once at the start. The salt is a setting that the server shares.
  static void init(int platform, const std::string& hashSalt);

  static void connect(const std::string& settingsAddress);
  static void login(const std::string& userName);
  // Dropped while there is no connection.
  static void send(const ServerObject& request);
  // Closes the connection, or raises event::unreachable on the engine when there is none.
  static void disconnect();

  // For how many milliseconds the player waits for anything. Each wait has a timer of its own,
  // which only what is waited for can stop or start again.
  static constexpr double TIMEOUT = 60000;
  // What follows then: the session ends.
  static void timeOut();

  // The server's clock in milliseconds since 1970; before the log-in the device's.
  static double getDate();
  static void setDate(double date, const std::string& version);
  static const std::string& getVersion();

  // Raises event::timer each second.
  static Dispatcher& globalTimer();

  static std::string generateHash(const std::string& text);

  static const Room* getRoom(int zoneId, int roomId);
  static void leaveRoom(int zoneId, int roomId);

  // The connection itself, for its events and for what is sent to rooms.
  static ServerConnection& engine();
};
