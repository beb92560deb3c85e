#include "dalcs/ChatDALC.h"
#include "es/Lists.h"
#include "model/character/CurrentPlayer.h"
#include "model/chat/ChatLine.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "ui/chat/ChatBox.h"
#include "ui/chat/ChatCommands.h"
#include "ui/chat/ChatPushes.h"

namespace {

// Shows the messages of the player's guild, starting with the server's log. Reloads the log when
// the player joins another guild.
class GuildChat : public ChatPane {
 public:
  GuildChat() : ChatPane("ChatPane", MAX_MESSAGE_LOG_SIZE) {
    player().on(CharacterEvent::GUILD_CHANGE, this, &GuildChat::onGuildChange);
    ChatDALC::on(ChatDALCEvent::GUILD_MESSAGE, this, &GuildChat::onMessage);
    onGuildChange();
  }

 private:
  static constexpr int MAX_MESSAGE_LOG_SIZE = 100, NO_GUILD = -1;

  void onGuildChange() {
    const int id = player().guildData() ? player().guildData()->guildID : NO_GUILD;
    if (id == guildID_) return;

    guildID_ = id;
    membership_ = make<Object>();
    clearChat();
    if (id == NO_GUILD) {
      close(LangBook::lookupString("chat", "guild_chat_error"));
    } else {
      open();
      loadLog();
    }
  }

  void loadLog() {
    showError("Loading messages...");
    const auto show = [this](DALCEvent& reply) { showLog(reply.esob); };
    const auto sayFailed = [this] {
      clearChat();
      showError("Earlier messages could not be loaded.");
    };
    // Don't show the loading window, because the player may be in a battle.
    ask(ChatDALC::doLoadGuildLogs(), membership_, show,
        {.loading = false, .showError = false, .failed = sayFailed});
  }

  // Replaces all messages, because the log also contains the latest ones.
  void showLog(const ServerObject& reply) {
    clearChat();
    eachObject(reply, EsConstants::GUILD_MSG_OBJ, [this](const ServerObject& entry) {
      const auto line = ChatLine::fromHistory(entry, EsConstants::GUILD_MSG_TIME);
      if (!line) return;

      addText(line->markup());
      if (line->isSinceLastLogin()) MenuPushes::of<ChatPushes>()->offerToTicker(*line);
    });
  }

  void onMessage(DALCEvent& message) {
    if (message.error()) return refuse(ChatLine::refusal(message.esob));

    const auto line = ChatLine::fromEsObject(message.esob);
    if (!line || guildID_ == NO_GUILD) return;

    addText(line->markup());
    MenuPushes::of<ChatPushes>()->offerToTicker(*line);
  }

  void send(const std::string& text) override {
    if (!runChatCommand(*this, text)) ChatDALC::doGuildMessage(text);
  }

  int guildID_ = 0;  // the guild whose log is shown
  // Owns the request for the log, so that the log of a former guild is never shown.
  Ref<Object> membership_;
};

}  // namespace

Ref<ChatPane> makeGuildChat() { return make<GuildChat>(); }
