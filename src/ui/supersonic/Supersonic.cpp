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

// The current video or offer wall. Starting another one removes all listeners of the previous one.
struct AdSession : Object {
  void begin(std::function<void()> closed) {
    endBonds();
    AudioManager::pauseMusic();
    const auto end = [closed = std::move(closed)] {
      AudioManager::unpauseMusic();
      if (closed) closed();
    };
    DroskansNative& bridge = DroskansNative::instance();
    bridge.once(DroskansNativeEvent::SONICCLOSED, this, end);
    if (!bridge.hasDevice()) Loop::later(0, this, end);
  }
};

void updateCredits(const Project& session) {
  ask(CharacterDALC::doUpdateCurrency(), &session,
      [](DALCEvent& reply) {
        player().setCredits(
            reply.esob.getInteger(EsConstants::CHARACTER_CREDITS, player().credits()));
      },
      {.showError = false});
}

}  // namespace

void Supersonic::init(const std::string& userID) {
  DroskansNative::instance().initSupersonic(AppInfo::deviceSetting("supersonicKey"), userID);
}

void Supersonic::showOfferwall() {
  DialogManager::showLoadingWithoutTimeout();
  Droskans::PROJECT()->hideMenu();
  Device::service<AdSession>().begin([session = Weak(Droskans::PROJECT())] {
    if (!session || session->isRemoved()) return;
    session->showMenu();
    updateCredits(*session.get());
  });
  DroskansNative::instance().showOfferWall();
}

void Supersonic::showAd(const std::string& placement, const Object* owner,
                        std::function<void()> rewarded) {
  AdSession& video = Device::service<AdSession>();
  video.begin({});
  DroskansNative::instance().once(DroskansNativeEvent::SONICREWARD, &video,
                                  [owner = Bond(owner), rewarded = std::move(rewarded)] {
                                    if (owner.alive()) rewarded();
                                  });
  DroskansNative::instance().showAd(placement);
}
