// What the server tells unasked, whatever page, window or battle is on display. Each handler reads
// what it needs before it changes anything, so a message that lacks a key leaves the record whole.

#include "Droskans.h"
#include "Project.h"
#include "dalcs/AchievementDALC.h"
#include "dalcs/BundleDALC.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/FriendDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildDALC.h"
#include "dalcs/JobDALC.h"
#include "dalcs/MailDALC.h"
#include "model/achievements/Achievements.h"
#include "model/adjust/AdjustController.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/chat/Conversation.h"
#include "model/error/ErrorCode.h"
#include "model/filter/Filter.h"
#include "model/friend/FriendData.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/gamecenter/GameCenter.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "model/job/JobBook.h"
#include "model/job/Jobs.h"
#include "model/starterPack/StarterPacks.h"
#include "runtime/display/Markup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/game/GameNotification.h"
#include "ui/home/HomePageIcon.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "utility/Dates.h"
#include "utility/Markup.h"

using namespace EsConstants;

namespace {

using Message = const ServerObject&;

int errorOf(Message news) { return news.getInteger(ACTION_ERROR, 0); }

void broadcast(int charID, const std::string& name, int type, const std::string& data = {}) {
  if (GameNotification* ticker = Droskans::PROJECT()->notification())
    ticker->addToQueue(charID, name, type, data);
}

void showOverlay(const Ref<GameSprite>& notice) {
  DialogManager::showDialog(notice, nullptr, false, GameContainer::LAYER_OVERLAY);
}

JobData finishedJob(int id) {
  return {.id = id, .createDate = Util::dateToNumber(), .isLooted = true, .beenSeen = true};
}

std::shared_ptr<Jobs> readJobs(Message news) {
  return std::make_shared<Jobs>(Jobs::activeJobsFromEsObject(news),
                                Jobs::completeJobsFromEsObject(news));
}

// The questlines come first: who hears of the jobs looks at both.
void setJobs(Message news, const std::shared_ptr<Jobs>& jobs) {
  player().setQuestlinesFromEsObject(news);
  player().setJobs(jobs);
}

// What the player did today is kept.
void replaceJobs(Message news) {
  const std::shared_ptr<Jobs> jobs = readJobs(news), old = player().jobs();
  jobs->collectedFromTreasury = old->collectedFromTreasury;
  jobs->boughtFromTradingOrTraining = old->boughtFromTradingOrTraining;
  jobs->boughtSummons = old->boughtSummons;
  setJobs(news, jobs);
}

void readJobDate(Message news) {
  if (news.has(CHARACTER_LAST_DAILY_JOB_UPDATE))
    player().setDailyJobUpdateTime(
        Util::parseDate(news.getString(CHARACTER_LAST_DAILY_JOB_UPDATE)));
}

class MenuPushes : public Object {
 public:
  explicit MenuPushes(MenuScreen& menu);

 private:
  void onGlobalMessage(Message news);
  void onPrivateMessage(Message news);
  void onOneToOneMessage(Message news);
  void onNotification(Message news);
  void onSilentNotification(Message news);
  void onReceiveRequest(Message news);
  void onFriendAdded(Message news);
  void onFriendLogin(Message news);
  void onFriendLogout(Message news);
  void onFriendRemoved(Message news);
  void onFriendsOnline(Message news);
  void onGuildChange(Message news);
  void onGuildBuildingChange(Message news);
  void onJobComplete(Message news);
  void onJobUpdate(Message news);
  void onJobStart(Message news);
  void onNextJob(Message news);
  void onDailyReset(Message news);
  void onJobSlideOut(Message news);
  void onAchieveReward(Message news);
  void onNewMailMessage(Message news);
  void onNewStarterPack(Message news);
  void onUpdateBundles(Message news);

  HomePageIcon& chat() const { return menu_.chatButton().homePageIcon(); }

  MenuScreen& menu_;
  bool countersRefused_ = false;  // the last time that the purchase counters were asked for
  double lastJobUpdate_;
};

MenuPushes::MenuPushes(MenuScreen& menu)
    : menu_(menu), lastJobUpdate_(player().dailyJobUpdateTime()) {
  using P = MenuPushes;
  constexpr bool errorsToo = true;
  const struct {
    DataAccess& access;
    Name event;
    void (P::*handler)(Message);
    bool takesErrors = false;  // else a message with an error code is passed over
  } rows[] = {
      {ChatDALC::access, ChatDALCEvent::GLOBAL_MESSAGE, &P::onGlobalMessage, errorsToo},
      {ChatDALC::access, ChatDALCEvent::PRIVATE_MESSAGE, &P::onPrivateMessage, errorsToo},
      {ChatDALC::access, ChatDALCEvent::ONE_TO_ONE_MESSAGE, &P::onOneToOneMessage},
      {GameDALC::access, GameDALCEvent::NOTIFICATION, &P::onNotification},
      {GameDALC::access, GameDALCEvent::SILENT_NOTIFICATION, &P::onSilentNotification},
      {FriendDALC::access, FriendDALCEvent::RECEIVE_REQUEST, &P::onReceiveRequest},
      {FriendDALC::access, FriendDALCEvent::FRIEND_ADDED, &P::onFriendAdded},
      {FriendDALC::access, FriendDALCEvent::FRIEND_LOGIN, &P::onFriendLogin},
      {FriendDALC::access, FriendDALCEvent::FRIEND_LOGOUT, &P::onFriendLogout},
      {FriendDALC::access, FriendDALCEvent::FRIEND_REMOVED, &P::onFriendRemoved},
      {FriendDALC::access, FriendDALCEvent::FRIENDS_ONLINE, &P::onFriendsOnline},
      {GuildDALC::access, GuildDALCEvent::GUILD_CHANGE, &P::onGuildChange},
      {GuildDALC::access, GuildDALCEvent::GUILD_BUILDING_CHANGE, &P::onGuildBuildingChange},
      {JobDALC::access, JobDALCEvent::GET_LOOT, &P::onJobComplete, errorsToo},
      {JobDALC::access, JobDALCEvent::UPDATE_PROGRESS, &P::onJobUpdate},
      {JobDALC::access, JobDALCEvent::LOAD_START_JOBS, &P::onJobStart},
      {JobDALC::access, JobDALCEvent::NEXT_JOB, &P::onNextJob, errorsToo},
      {JobDALC::access, JobDALCEvent::DAILY_JOB_RESET, &P::onDailyReset, errorsToo},
      {JobDALC::access, JobDALCEvent::JOB_SLIDEOUT, &P::onJobSlideOut},
      {AchievementDALC::access, AchievementDALCEvent::GET_REWARD, &P::onAchieveReward},
      {MailDALC::access, MailDALCEvent::NEW_MESSAGE, &P::onNewMailMessage},
      {CharacterDALC::access, CharacterDALCEvent::NEW_STARTERPACK, &P::onNewStarterPack},
      {BundleDALC::access, BundleDALCEvent::UPDATE_BUNDLES, &P::onUpdateBundles, errorsToo},
  };
  for (const auto& row : rows) {
    row.access.on(row.event, this, [this, row](DALCEvent& news) {
      if (row.takesErrors || !errorOf(news.esob)) (this->*row.handler)(news.esob);
    });
  }
}

void MenuPushes::onGlobalMessage(Message news) {
  if (!chat().windowToDisplay()) return menu_.persistentChatMessages.push_back(news);
  chat().tellWindow(ChatDALCEvent::GLOBAL_MESSAGE, news);
  if (!chat().iconWindowAlreadyOnScreen()) menu_.chatMessagesOnHold.push_back(news);
}

void MenuPushes::onPrivateMessage(Message news) {
  const int error = errorOf(news);
  if (error && !news.has(CHAT_PLAYER_CHAR_ID)) return void(DialogManager::showErrorCode(error));
  const int partner = news.getInteger(CHAT_PLAYER_CHAR_ID);
  const bool own = news.getInteger(CHARACTER_ID) == player().id();
  const std::string line =
      colored(Util::stripHTML(news.getString(CHARACTER_NAME)), own ? "BD0068" : "00A9E8") + ": " +
      Filter::filter(Util::stripHTML(news.getString(CHAT_MESSAGE)));

  Ref<Conversation> conversation = player().getConversation(partner);
  if (conversation)
    conversation->addText(line);
  else
    conversation = player().addConversation(make<Conversation>(
        Droskans::CENTER(), partner, Util::stripHTML(news.getString(CHAT_PLAYER_NAME)), line));
  if (error) conversation->addText(colored(ErrorCode::getErrorMessage(error), "CCCCCC"));
  DialogManager::showConversation(conversation);
}

void MenuPushes::onOneToOneMessage(Message news) {
  if (!news.has(CHARACTER_ID) || !news.has(MESSAGE_RECIPIENT)) return;
  const Ref<FriendData> sender = player().getFriendData(news.getInteger(CHARACTER_ID));
  if (sender && news.getInteger(MESSAGE_RECIPIENT) == player().id()) sender->messageReceived();
  chat().makeIndicatorVisible(ChatNotificationManager::hasDirectMessageNotification());
}

void MenuPushes::onNotification(Message news) {
  const int type = news.getInteger(NOTIFICATION_TYPE);
  broadcast(news.getInteger(CHARACTER_ID, 0), news.getString(CHARACTER_NAME, ""), type,
            news.getString(NOTIFICATION_DATA, ""));
  if (type == GameNotification::TYPE_GLOBAL_MESSAGE && player().globalChatEnabled())
    chat().tellWindow(GameDALCEvent::NOTIFICATION, news);
}

void MenuPushes::onSilentNotification(Message news) {
  if (news.getInteger(NOTIFICATION_TYPE) == GuildDALC::GUILD_BOOST_UPDATED)
    menu_.doGetCurrentElementalBoosts();
}

void MenuPushes::onReceiveRequest(Message news) {
  const RequestData request = RequestData::fromEsObject(news);
  player().addRequestData(request);
  broadcast(request.charID, request.name, GameNotification::TYPE_FRIEND_REQUEST);
  chat().makeIndicatorVisible(true);
}

void MenuPushes::onFriendAdded(Message news) {
  const Ref<FriendData> added = FriendData::fromEsObject(news);
  player().addFriendData(added);
  broadcast(added->charID(), added->name(), GameNotification::TYPE_FRIEND_ACCEPT);
}

void MenuPushes::onFriendLogin(Message news) {
  if (!news.has(CHARACTER_ID)) return;
  const Ref<FriendData> known = player().getFriendData(news.getInteger(CHARACTER_ID));
  if (!known) return;
  player().setFriendOnline(known->charID(), true);
  broadcast(known->charID(), known->name(), GameNotification::TYPE_FRIEND_LOGIN);
}

void MenuPushes::onFriendLogout(Message news) {
  player().setFriendOnline(news.getInteger(CHARACTER_ID), false);
}

void MenuPushes::onFriendRemoved(Message news) {
  if (news.has(CHARACTER_ID)) player().removeFriendData(news.getInteger(CHARACTER_ID));
}

void MenuPushes::onFriendsOnline(Message news) {
  if (!news.has(FRIEND_CHARID)) return;
  for (int id : news.getIntegers(FRIEND_CHARID)) player().setFriendOnline(id, true);
}

void MenuPushes::onGuildChange(Message news) {
  if (news.has(GUILD_RANK)) {
    if (news.getInteger(GUILD_RANK) != GuildRankData::RANK_NONE) return;
    player().setGuildData(nullptr, nullptr);
    if (menu_.pageID() == Page::PAGE_GUILD || menu_.pageID() == Page::PAGE_GUILD_ZONE)
      menu_.setPage(Page::PAGE_HOME);
    return;
  }
  auto guild = GuildData::fromEsObject(news);
  auto member = GuildPlayerData::fromEsObject(news);
  if (!guild || !member || member->guildID == 0) guild = nullptr, member = nullptr;

  const auto oldGuild = player().guildData();
  const auto oldMember = oldGuild ? player().guildPlayerData() : nullptr;
  if (member && !oldMember) {
    GameAnalytics::track(GameAnalyticsEventIDs::JOIN_GUILD);
    AdjustController::trackEvent(AdjustActions::JOIN_GUILD());
    broadcast(player().id(), guild->name, GameNotification::TYPE_GUILD_ADDED);
  } else if (oldMember && !member) {
    broadcast(player().id(), oldGuild->name, GameNotification::TYPE_GUILD_REMOVED);
  } else if (member && member->rank != oldMember->rank) {
    broadcast(player().id(), GuildRankData::getRankName(member->rank),
              GameNotification::TYPE_GUILD_RANK_CHANGED);
  }
  if (guild && oldGuild && guild->announcements != oldGuild->announcements)
    member->lastAnnouncementSeen = guild->announcementUpdate_DtTm - 1000;
  player().setGuildData(guild, member);
}

void MenuPushes::onGuildBuildingChange(Message news) {
  GuildBuildingData::updateFromEsObject(news.getObject(GUILD_BUILDING));
}

void MenuPushes::onJobComplete(Message news) {
  DialogManager::hideLoading();
  if (news.has(ACTION_ERROR)) return void(DialogManager::showErrorCode(errorOf(news)));
  creditReward(news);
  const std::vector<int> done = Jobs::completeJobsFromEsObject(news);
  const std::size_t known = player().jobs()->completeJobs().size();
  replaceJobs(news);
  readJobDate(news);
  for (std::size_t i = done.size(); i > known; --i) {
    const JobData job = finishedJob(done[i - 1]);
    const Record<JobRef> record = job.jobRef();
    if (!record || JobBook::isDaily(job.id)) continue;
    if (JobRef::isJobABattle(*record) || JobRef::isJobATrainEquipOrFuse(*record))
      menu_.justCompletedJobs().push_back(std::make_shared<JobData>(job));
    else
      showOverlay(MenuOpeners::get().jobComplete(job));
  }
}

void MenuPushes::onJobUpdate(Message news) {
  bool anyNew = false;
  for (const ServerObject& entry : news.getObjects(JOBS_UPDATED)) {
    const auto job = JobData::fromEsObject(entry);
    player().jobs()->updateActiveJobProgress(*job);
    anyNew |= job->createDate > lastJobUpdate_;
  }
  player().dispatch(CharacterEvent::JOB_CHANGE);
  if (anyNew) menu_.displayNewJobFlag();
  readJobDate(news);
  lastJobUpdate_ = player().dailyJobUpdateTime();
}

void MenuPushes::onJobStart(Message news) {
  replaceJobs(news);
  readJobDate(news);
  lastJobUpdate_ = player().dailyJobUpdateTime();
}

void MenuPushes::onNextJob(Message news) {
  if (!news.has(ACTION_ERROR)) replaceJobs(news);
  readJobDate(news);
}

void MenuPushes::onDailyReset(Message news) {
  if (news.has(ACTION_ERROR)) {
    DialogManager::showErrorCode(errorOf(news), true);
  } else {
    setJobs(news, readJobs(news));
    readJobDate(news);
  }
  DALCEvent reset(MenuScreen::DAILY_RESET, news);
  menu_.dispatch(reset);
}

void MenuPushes::onJobSlideOut(Message news) {
  const JobData job = finishedJob(news.getInteger(JOB_ID));
  if (job.jobRef()) showOverlay(MenuOpeners::get().questSlideOut(job));
}

void MenuPushes::onAchieveReward(Message news) {
  const ItemList items = creditReward(news);
  player().checkAutoAssignPet(news);
  const Ref<AchievementData> achievement = AchievementData::fromEsObject(news);
  if (!achievement->achievementRef()) return;
  GameCenter::submitAchievement(*achievement);
  announce(menu_, [=] { return MenuOpeners::get().achievementComplete(achievement, items); });
}

void MenuPushes::onNewMailMessage(Message) {
  menu_.mailBtn().homePageIcon().makeIndicatorVisible(true);
}

void MenuPushes::onNewStarterPack(Message news) {
  player().starterPacks()->addPack(StarterPackData::fromEsObject(news), true);
}

// BundleChecker takes the counters over. A shop tile that is refused asks again and again; the
// player is told once.
void MenuPushes::onUpdateBundles(Message news) {
  const bool told = std::exchange(countersRefused_, news.has(ACTION_ERROR));
  if (countersRefused_ && !told) DialogManager::showErrorCode(errorOf(news));
}

}  // namespace

void MenuScreen::listenToPushes() { pushes_ = make<MenuPushes>(*this); }
