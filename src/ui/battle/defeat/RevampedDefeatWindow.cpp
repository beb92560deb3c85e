/*
 * Passes the defeat symbol and sound to ResultWindow, and answers `close` with `clear`.
 */
#include "ui/battle/defeat/RevampedDefeatWindow.h"

#include "model/audio/AudioRef.h"

RevampedDefeatWindow::RevampedDefeatWindow()
    : ResultWindow("RevampedDefeatWindow", SoundRef::BATTLE_DEFEAT) {
  once(event::close, this, [this] { dispatch(event::clear); });
}
