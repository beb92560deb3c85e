#include "ui/supersonic/Supersonic.h"

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "extensions/DroskansNative.h"
#include "model/app/AppInfo.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "runtime/device/Device.h"
#include "ui/dialog/DialogManager.h"

namespace {

// The current video or offer wall.
struct AdSession : Object {
  // Pauses the music until the video or offer wall closes, and then calls `closed`.
  void begin(std::function<void()> closed = [] {}) {
    endBonds();  // removes the listeners of the previous session
    AudioManager::pauseMusic();
    const auto end = [closed = std::move(closed)] {
      AudioManager::unpauseMusic();
      closed();
    };

    DroskansNative& bridge = DroskansNative::instance();
    bridge.once(DroskansNativeEvent::SONICCLOSED, this, end);
    if (!bridge.hasDevice()) Loop::later(0, this, end);
  }
};

// Requests the player's diamonds, because the offer wall may have paid some.
void updateCredits(const Project& session) {
  const auto take = [](DALCEvent& reply) {
    const int before = player().credits();
    player().setCredits(reply.esob.getInteger(EsConstants::CHARACTER_CREDITS, before));
  };
  ask(CharacterDALC::doUpdateCurrency(), &session, take, {.showError = false});
}

}  // namespace

void Supersonic::init(const std::string& userID) {
  DroskansNative::instance().initSupersonic(AppInfo::deviceSetting("supersonicKey"), userID);
}

void Supersonic::showOfferwall() {
  DialogManager::showLoadingWithoutTimeout();
  Droskans::PROJECT()->hideMenu();

  const auto returnToGame = [session = Weak(Droskans::PROJECT())] {
    if (!session || session->isRemoved()) return;
    session->showMenu();
    updateCredits(*session.get());  // also closes the loading window
  };
  Device::service<AdSession>().begin(returnToGame);
  DroskansNative::instance().showOfferWall();
}

void Supersonic::showAd(const std::string& placement, const Object* owner,
                        std::function<void()> rewarded) {
  AdSession& video = Device::service<AdSession>();
  video.begin();

  const auto reward = [owner = Bond(owner), rewarded = std::move(rewarded)] {
    if (owner.alive()) rewarded();
  };
  DroskansNative::instance().once(DroskansNativeEvent::SONICREWARD, &video, reward);
  DroskansNative::instance().showAd(placement);
}
