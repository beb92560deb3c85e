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

enum Index { HELP, WHISPER, CLEAR };
const struct {
  std::vector<std::string> words;  // the command's name, followed by its aliases
  const char* desc;
} commands[] = {
    {{"help", "h", "info", "i", "all", "options"}, "shows a list of all commands"},
    {{"whisper", "w", "message", "m", "tell", "t"}, "message a player"},
    {{"clear"}, "clears chat log"},
};

int getCommand(const std::string& word) {
  for (int i = 0; i < std::ssize(commands); ++i)
    if (std::ranges::count(commands[i].words, word)) return i;
  return -1;
}

std::string help() {
  std::string text = "Commands:";
  for (const auto& [words, desc] : commands) text += "<br> - " + words[0] + " - (" + desc + ")";
  return text;
}

void whisper(ChatPane& pane, std::string name, const std::string& message) {
  // Remove the guild's initials, which the log shows before the name.
  name.erase(0, name.find(']') + 1);
  int known = MenuPushes::of<ChatPushes>()->findByName(name);
  // The player may have entered an id instead of a name.
  if (!known && name.find_first_not_of("0123456789") == name.npos) known = toInt(name);
  if (known) return void(ChatDALC::doPrivateMessage(message, known));
  const auto findAmong = [=, &pane](const std::vector<GuildMemberData>& members) {
    const auto found = std::ranges::find_if(
        members, [&](const auto& member) { return sameIgnoringCase(member.name, name); });
    if (found == members.end())
      pane.refuse("Couldn't find anybody called " + Util::escapeHTML(name) + ".");
    else
      ChatDALC::doPrivateMessage(message, found->charID);
  };
  if (!player().guildData()) return findAmong({});
  ask(GuildDALC::doLoadMembers(), &pane,
      [=](DALCEvent& reply) { findAmong(GuildMemberData::listFromEsObject(reply.esob)); },
      {.loading = false, .showError = false, .failed = [&pane] {
         pane.refuse("Your message was not sent. Please try again.");
       }});
}

}  // namespace

bool runChatCommand(ChatPane& pane, const std::string& line) {
  if (!line.starts_with('/')) return false;
  std::istringstream words(line.substr(1));
  std::string command, target, message;
  std::getline(words >> command >> target >> std::ws, message);
  switch (getCommand(lowerCase(command))) {
    case HELP:
      pane.showError(help());
      break;
    case WHISPER:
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
