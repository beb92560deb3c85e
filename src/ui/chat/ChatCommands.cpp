/*
 * Parses slash commands typed into a chat pane and runs them. Help and error texts go back to the
 * pane, while whispers go to the server. A whisper needs a character id, which is looked up first
 * among the players that the chat knows, then as a typed number, and finally in the member list of
 * the player's guild, which takes a request.
 */
#include "ui/chat/ChatCommands.h"

#include <sstream>

#include "dalcs/ChatDALC.h"
#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildData.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "ui/chat/ChatPane.h"
#include "ui/chat/ChatPushes.h"
#include "utility/UntrustedText.h"

namespace {

// The values are indexes into `commands`, so both must keep the same order. UNKNOWN comes last and
// has no entry.
enum Command { HELP, WHISPER, CLEAR, UNKNOWN };

// The commands in the order of the enum.
const struct {
  std::vector<std::string> words;  // the command's name, followed by its aliases
  const char* desc;
} commands[] = {
    {{"help", "h", "info", "i", "all", "options"}, "shows a list of all commands"},
    {{"whisper", "w", "message", "m", "tell", "t"}, "message a player"},
    {{"clear"}, "clears chat log"},
};

// Expects a lower-case word, since the comparison with the listed words is exact.
int getCommand(const std::string& word) {
  for (int i = 0; i < std::ssize(commands); ++i)
    if (std::ranges::count(commands[i].words, word)) return i;
  return UNKNOWN;
}

std::string help() {
  std::string text = "Commands:";
  for (const auto& [words, desc] : commands) text += "<br> - " + words[0] + " - (" + desc + ")";
  return text;
}

// Returns the id of a player that the chat knows, or 0. The player may also have entered an id.
int findPlayer(const std::string& nameOrID) {
  // A known name wins over a number, so a player called "123" is found by name before 123 is tried
  // as an id.
  const int known = MenuPushes::of<ChatPushes>()->findByName(nameOrID);
  if (known) return known;

  const bool isID = nameOrID.find_first_not_of("0123456789") == std::string::npos;
  return isID ? toInt(nameOrID) : 0;
}

// The log shows names with the initials of the guild, such as "[ABC]Rex".
std::string withoutInitials(const std::string& name) {
  const std::size_t bracket = name.find(']');
  return bracket == name.npos ? name : name.substr(bracket + 1);
}

void refuseUnknown(ChatPane& pane, const std::string& name) {
  pane.refuse("Couldn't find anybody called " + Util::escapeHTML(name) + ".");
}

// Sends to the first member whose name matches, ignoring case.
void whisperToMember(ChatPane& pane, const std::vector<GuildMemberData>& members,
                     const std::string& name, const std::string& message) {
  for (const GuildMemberData& member : members) {
    if (sameIgnoringCase(member.name, name)) {
      ChatDALC::doPrivateMessage(message, member.charID);
      return;
    }
  }
  refuseUnknown(pane, name);
}

void whisper(ChatPane& pane, const std::string& recipient, const std::string& message) {
  const std::string name = withoutInitials(recipient);
  if (const int charID = findPlayer(name)) {
    ChatDALC::doPrivateMessage(message, charID);
    return;
  }
  // Without a guild there is nowhere left to search, so the whisper is refused without a request.
  if (!player().guildData()) return refuseUnknown(pane, name);

  // The recipient may be a member of the player's guild.
  const auto search = [&pane, name, message](DALCEvent& reply) {
    whisperToMember(pane, GuildMemberData::listFromEsObject(reply.esob), name, message);
  };
  const auto giveUp = [&pane] { pane.refuse("Your message was not sent. Please try again."); };
  // The pane reports a failure itself through `giveUp`, so the usual error display is switched
  // off.
  ask(GuildDALC::doLoadMembers(), &pane, search,
      {.loading = false, .showError = false, .failed = giveUp});
}

}  // namespace

bool runChatCommand(ChatPane& pane, const std::string& line) {
  if (!line.starts_with('/')) return false;

  std::istringstream words(line.substr(1));
  std::string command, target, message;
  // "/w Rex hi there" gives the command "w", the target "Rex" and the message "hi there". Skipping
  // the whitespace after the target keeps the message from starting with a space, and getline
  // preserves the spaces inside it.
  words >> command >> target >> std::ws;
  std::getline(words, message);
  switch (getCommand(lowerCase(command))) {
    case HELP:
      pane.showError(help());
      break;
    case WHISPER:
      // The message is also empty if the target is missing, so this one test covers both. The hint
      // repeats the alias that the player typed.
      if (message.empty())
        pane.refuse("Correct format: '/" + command + " name message'");
      else
        whisper(pane, target, message);
      break;
    case CLEAR:
      pane.clearChat();
      break;
    default:
      pane.refuse("Unknown command");
  }
  return true;
}
