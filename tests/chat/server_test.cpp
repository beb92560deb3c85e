#include "localserver/game/Shop.h"
#include "tests/chat/Talk.h"
#include "tools/Client.h"

namespace {

using ChatServer = Talk;

TEST_F(ChatServer, MessageReachesOnlyItsRecipients) {
  play({"server friends Fennel Pip",
        "server set Odo cha55 1",
        "as Pip enter",
        "as Odo enter",
        R"(as Fennel ask 5 1 {"chat0": "all", "cha1": "Warden", "cha30": true})",
        R"(as Pip heard 5 1 {"cha1": "Fennel", "cha30": false, "chat0": "all"})",
        "as Odo unheard 5 1",

        R"(as Fennel ask 5 11 {"cha0": $Pip, "chat0": "secret"})",
        R"(as Pip heard 5 11 {"cha0": $Fennel, "mes02": $Pip})",
        "as Odo unheard 5 11",
        R"(as Odo refused 21 5 11 {"cha0": $Pip, "chat0": "let me in"})",
        R"(as Odo ask 5 12 {"cha0": $Fennel, "mes02": $Pip, "fre1": ""})",
        R"(as Odo heard 5 12 {"chat5": null})",

        R"(as Odo ask 5 2 {"cha0": $Pip, "chat0": "psst"})",
        R"(as Odo heard 5 2 {"cha0": $Odo, "chat1": "Pip"})",
        R"(as Pip heard 5 2 {"cha0": $Odo, "chat1": "Odo"})",
        "as Fennel unheard 5 2",
        R"(as Odo refused 22 5 2 {"cha0": $veteran, "chat0": "psst"})",
        R"(as Odo refused 23 5 2 {"cha0": $Odo, "chat0": "psst"})",
        R"(as Odo refused 13 5 2 {"cha0": 0, "chat0": "psst"})"});
}

TEST_F(ChatServer, MessagesAreLimitedInLengthAndRate) {
  const auto send = [&](const std::string& text) {
    return errorOf(game.as("Fennel").ask(5, 1, ServerObject().setString("chat0", text)));
  };
  EXPECT_EQ(send(std::string(2001, 'a')), 149);
  int passed = 0;
  for (int i = 0; i < 30; ++i) passed += send("spam") == 0;
  EXPECT_EQ(passed, 12);
  game.skip(1000);
  EXPECT_EQ(send("one more"), 0);
  EXPECT_EQ(send("too many"), 24);
}

TEST_F(ChatServer, InvalidBytesDoNotBreakHistory) {
  play({"server friends Fennel Pip", "as Pip enter"});
  for (const char* text : {"\xff\xc3", "fine"})
    game.as("Fennel").ask(5, 11,
                          ServerObject().setInteger("cha0", idOf("Pip")).setString("chat0", text));
  play({R"(as Pip ask 5 12 {"cha0": $Pip, "mes02": $Fennel, "fre1": ""})",
        R"(as Pip heard 5 12 {"chat5": [{"chat0": "fine"}]})"});
}

TEST_F(ChatServer, OnlyStaffCanMuteAndMutesExpire) {
  game.server().data.put("VariableBook.xml", R"(<x><variables><chatMuteSeconds>60, 300
      </chatMuteSeconds><chatMuteReasons>spam,spite</chatMuteReasons></variables></x>)");
  const auto mute = [](const std::string& who, int seconds = 300) {
    return R"( 5 7 {"cha0": $)" + who + R"(, "cha53": )" + std::to_string(seconds) +
           R"(, "cha56": 1, "chat4": ""})";
  };
  play({"server set Fennel cha52 true", "server friends Pip Odo", "as Odo refused 46" + mute("Pip"),
        "as Odo refused 46 5 9", "as Fennel refused 46" + mute("staff"),
        "as Fennel refused 149" + mute("Pip", 999999999), "as Fennel ask" + mute("Pip"),
        R"(as Odo refused 46 5 8 {"cha0": $Pip})", R"(as Pip refused 46 5 8 {"cha0": $Pip})"});
  for (const std::string action : {"1", "2", "11"})
    play({"as Pip refused 93 5 " + action + R"( {"cha0": $Odo, "chat0": "hi"})",
          "as Pip heard 5 " + action + R"( {"cha53": 300, "cha56": 1})",
          "as Odo unheard 5 " + action});
  play({"server clock +300", R"(as Pip ask 5 1 {"chat0": "back"})", "as Fennel ask 5 9",
        R"(as Fennel heard 5 9 {"chat3": null})"});
}

TEST_F(ChatServer, FriendshipNeedsConsentOfBoth) {
  play({"server set Odo cha58 false", R"(as Fennel refused 13 6 1 {"cha35": "nobody"})",
        R"(as Fennel refused 17 6 1 {"cha35": $Fennel/cha35})",
        R"(as Fennel refused 96 6 1 {"cha35": $Odo/cha35})",
        R"(as Fennel refused 18 6 3 {"cha0": $Pip})", R"(as Fennel ask 6 1 {"cha35": $Pip/cha35})",
        R"(as Fennel refused 16 6 15 {"cha0": $Pip})", R"(as Fennel heard 6 1 {"act1": 16})",
        R"(as Pip refused 15 6 15 {"cha0": $Fennel})", R"(as Fennel refused 18 6 3 {"cha0": $Pip})",
        R"(as Pip ask 6 3 {"cha0": $Fennel})", R"(as Fennel heard 6 5 {"fre1": "Pip"})",
        R"(as Pip refused 18 6 3 {"cha0": $Fennel})", R"(as Fennel refused 14 6 15 {"cha0": $Pip})",
        R"(as Odo refused 21 6 8 {"cha0": $Pip})", R"(as Odo refused 21 6 17 {"cha0": $Pip})",
        R"(as Pip ask 6 8 {"cha0": $Fennel})", R"(as Fennel heard 6 9 {"cha0": $Pip})",
        R"(as Fennel refused 21 6 8 {"cha0": $Pip})"});
}

TEST_F(ChatServer, GiftCanBeSentOncePerDayAndClaimedOnce) {
  const std::string gift = R"( 6 10 {"fre0": $Pip, "fre5": false})";
  play({"as Fennel refused 21" + gift, "server friends Fennel Pip", "as Fennel ask" + gift,
        "as Fennel refused 78" + gift, R"(as Fennel ask 6 8 {"cha0": $Pip})",
        "server friends Fennel Pip", "as Fennel refused 78" + gift, "server clock +86400",
        "as Fennel ask" + gift, "as Pip ask 6 11",
        R"(as Pip heard 6 11 {"ite4": [{"ite3": 1000}]})", "as Pip refused 77 6 11"});
}

TEST_F(ChatServer, LegendaryPetIsAnnouncedToOthers) {
  play({"as Pip enter", "as Odo enter"});
  pugi::xml_document prize;
  prize.load_string(R"(<item type="pet" id="9" qty="1"/><item type="pet" id="36" qty="1"/>)");
  localserver::Server& host = game.server();
  host.change([&] { giveRewards(host, *host.accounts.withName("Pip"), prize); });
  play({R"(as Odo heard 1 2 {"not0": 4, "cha1": "Pip", "not1": "36,1"})", "as Odo unheard 1 2",
        "as Pip unheard 1 2"});
}

}  // namespace
