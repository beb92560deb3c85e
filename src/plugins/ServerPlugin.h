#pragma once

#include <string>

#include "runtime/core/Loop.h"
#include "runtime/net/ServerConnection.h"

namespace event {
inline constexpr Name timer{"timer"};
// Dispatched if no connection could be established.
inline constexpr Name unreachable{"unreachable"};
// Dispatched when the server hasn't answered for too long, just before the connection is closed.
inline constexpr Name silence{"silence"};
}  // namespace event

// The connection to the game server. Sends the requests of the data-access classes, and passes each
// answer or push to the class it belongs to.
class ServerPlugin {
 public:
  // Ids of the data-access classes.
  enum {
    // Not an id of the server. Stands for messages of a battle in reports, scripts and tests.
    BATTLE_PLUGIN = -1,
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

  // Callbacks that the data-access layer registers here, because this layer can't include its
  // headers.
  static inline struct {
    void (*handle)(const ServerObject& message);
    void (*forgetRequests)();
    void (*sendDisconnect)();  // sends a last message to a server that doesn't answer
  } receiver;

  // Called once at startup. The game server must use the same salt.
  static void init(int platform, const std::string& hashSalt);

  static void connect(const std::string& settingsAddress);
  static void login(const std::string& userName);
  // Does nothing if there is no connection.
  static void send(const ServerObject& request);
  // Closes the connection. If there is none, dispatches event::unreachable on the engine.
  static void disconnect();

  // The maximum time that the player has to wait for an answer, in milliseconds.
  static constexpr double TIMEOUT = 60000;
  // Ends the session because the server hasn't answered within TIMEOUT.
  static void timeOut();

  // Returns the server time in milliseconds since 1970. The game takes it from the server when it
  // connects, and uses the device's time before that.
  static double getDate();
  static void setDate(double date, const std::string& version);
  static const std::string& getVersion();

  // Dispatches event::timer every second.
  static Dispatcher& globalTimer();

  static std::string generateHash(const std::string& text);

  static const Room* getRoom(int zoneId, int roomId);
  static void leaveRoom(int zoneId, int roomId);

  // Returns the connection itself, which is needed for its events and for messages to rooms.
  static ServerConnection& engine();
};
