#include <SDL_mixer.h>

#include "Droskans.h"
#include "Project.h"
#include "model/audio/AudioManager.h"
#include "model/audio/MusicBook.h"
#include "model/audio/SoundBook.h"
#include "model/utility/SaveState.h"
#include "model/xml/XMLBook.h"
#include "runtime/storage/Files.h"
#include "tests/BareStage.h"
#include "tests/assets/Host.h"

namespace {

using testing::ElementsAre, testing::IsEmpty, testing::SizeIs;

class Audio : public Host {
 protected:
  static void SetUpTestSuite() {
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    Sound::open();
  }
  Audio() {
    const std::string folder = "zembo_assets/audio/";
    const std::string sound =
        Files::read(Files::project("localserver/content/zembo_assets/audio/sound/hit.mp3"));
    for (const char* name :
         {"sound/click.mp3", "sound/hit.mp3", "music/Menu.mp3", "music/Theme.mp3"})
      files[folder + name] = sound;
    XMLBook::addXML("SoundBook.xml", R"(<data>
        <sound link="Click" url="click.mp3" volume="0.5"/>
        <sound link="hit" url="hit.mp3" volume="1"/>
        <sound link="lost" url="lost.mp3" volume="1" loadLocal="TRUE"/></data>)");
    SoundBook::init();
    Droskans::SAVE_STATE().setMusicVolume(50);
    Droskans::SAVE_STATE().setSoundVolume(50);
  }
  ~Audio() override {
    // Let the music fade out, so that the next test starts in silence.
    AudioManager::playMusic("no such track");
    Loop::step(2100);
    Mix_HaltChannel(-1);
  }

  // Returns the volumes of all playing sounds in per cent, in ascending order.
  static std::vector<int> volumes() {
    std::vector<int> found;
    for (int channel = 0; channel < Mix_AllocateChannels(-1); ++channel)
      if (Mix_Playing(channel)) found.push_back(Mix_Volume(channel, -1) * 100 / MIX_MAX_VOLUME);
    std::ranges::sort(found);
    return found;
  }
};

const std::string click = "zembo_assets/audio/sound/click.mp3";

TEST_F(Audio, EffectsLoadOnceOnFirstUse) {
  Droskans::SAVE_STATE().setSoundVolume(100);
  EXPECT_EQ(asked(click), 0);

  for (int i = 0; i < 3; ++i) AudioManager::playClick();
  settle();

  EXPECT_EQ(asked(click), 1);
  EXPECT_TRUE(SoundBook::lookup("CLICK")->sound());
  EXPECT_GT(ContentFile::allBytesLoaded, 0);
}

TEST_F(Audio, EffectsDoNotLoadWhileSoundIsOff) {
  Droskans::SAVE_STATE().setSoundVolume(0);

  AudioManager::playClick();
  settle();

  EXPECT_EQ(asked(click), 0);
}

TEST_F(Audio, UnknownEffectsAreIgnored) {
  AudioManager::playSound("unknown");
  AudioManager::stopSound();

  EXPECT_THAT(volumes(), IsEmpty());
}

// Two tracks that can be told apart by their volumes.
class Music : public Audio {
 protected:
  Music() {
    Droskans::SAVE_STATE().setMusicVolume(100);
    settle();
  }
  static void passFadeTime() { Loop::step(2100); }
  // Loads the track, and waits until it has reached its full volume.
  static void playFromStart(const Ref<MusicRef>& track) {
    AudioManager::playMusic(track);
    settle();
    passFadeTime();
  }

  static constexpr int LOUD = 100, QUIET = 50;  // in per cent
  const std::string folder = "zembo_assets/audio/music/";
  const Ref<MusicRef> loudTrack = make<MusicRef>("loud", folder + "Theme.mp3", 1, false);
  const Ref<MusicRef> quietTrack = make<MusicRef>("quiet", folder + "Menu.mp3", 0.5, false);
};

TEST_F(Music, FadesIntoNextTrack) {
  quietTrack->load();
  playFromStart(loudTrack);

  AudioManager::playMusic(quietTrack);
  Loop::step(200);
  EXPECT_THAT(volumes(), SizeIs(2)) << "both tracks are playing";

  passFadeTime();
  EXPECT_THAT(volumes(), ElementsAre(QUIET));
}

TEST_F(Music, ReturnsFromPauseWithNewVolume) {
  playFromStart(loudTrack);
  AudioManager::pauseMusic();
  EXPECT_THAT(volumes(), ElementsAre(0));

  Droskans::SAVE_STATE().setMusicVolume(50);
  AudioManager::unpauseMusic();

  EXPECT_THAT(volumes(), ElementsAre(50));
}

TEST_F(Music, FadesOutIfNextTrackIsUnknown) {
  playFromStart(loudTrack);

  AudioManager::playMusic("no such track");
  passFadeTime();

  EXPECT_THAT(volumes(), IsEmpty());
}

TEST_F(Music, OnlyLastTrackStartsIfBothWereLoading) {
  AudioManager::playMusic(loudTrack);
  AudioManager::playMusic(quietTrack);

  settle();
  passFadeTime();

  EXPECT_THAT(volumes(), ElementsAre(QUIET));
}

// Each track fades in, so it is still silent when the next one replaces it.
TEST_F(Music, StopsAtOnceIfReplacedBeforeItCanBeHeard) {
  quietTrack->load();
  loudTrack->load();
  settle();

  AudioManager::playMusic(quietTrack);
  AudioManager::playMusic(loudTrack);

  EXPECT_THAT(volumes(), SizeIs(1)) << "only the second track is playing";
}

// The player has switched to another program.
struct MusicInBackground : Music {
  MusicInBackground() {
    Droskans::SAVE_STATE().setMusicVolume(100);  // starting the game has loaded other settings
    game.stage->setActive(false);
  }
  void returnToGame() {
    game.stage->setActive(true);
    AudioManager::unpauseMusic();  // the whole game does this itself
  }
  const BareStage game;
};

TEST_F(MusicInBackground, StaysSilentUntilPlayerReturns) {
  playFromStart(loudTrack);
  EXPECT_THAT(volumes(), ElementsAre(0));

  returnToGame();

  EXPECT_THAT(volumes(), ElementsAre(LOUD));
}

// The content host doesn't answer until a test sets `unavailable` to false.
class Outage : public Audio {
 protected:
  Outage() {
    Loop::step(1);  // a start time of 0 means "not started"
    MusicBook::init();
    unavailable = true;
  }
  // A file is requested again for ten seconds. After that, its loading has failed.
  static void passTwentySeconds() {
    for (int i = 0; i < 40; ++i) settle();  // half a second each
  }
};

TEST_F(Outage, CausesNoLateSounds) {
  AudioManager::playClick();
  passTwentySeconds();
  const int requests = asked(click);

  unavailable = false;  // the outage is over
  passTwentySeconds();

  EXPECT_EQ(asked(click), requests);
  EXPECT_THAT(volumes(), IsEmpty());
}

TEST_F(Outage, LetsEffectsLoadAgainWhenTheyAreNeeded) {
  AudioManager::playClick();
  passTwentySeconds();
  const int requests = asked(click);

  AudioManager::playClick();
  passTwentySeconds();

  EXPECT_GT(asked(click), requests);
}

TEST_F(Outage, LetsMusicStartAfterwards) {
  AudioManager::playMusic("theme");
  passTwentySeconds();
  EXPECT_THAT(volumes(), IsEmpty());

  unavailable = false;  // the outage is over
  AudioManager::playMusic("theme");
  passTwentySeconds();

  EXPECT_THAT(volumes(), SizeIs(1));
}

TEST_F(Audio, MissingFileLeavesOneWarning) {
  Project::WARNINGS.clear();

  for (int i = 0; i < 2; ++i) {
    AudioManager::playSound("lost");
    settle();
  }

  EXPECT_THAT(Project::WARNINGS, ElementsAre("Failed to load sound : link=\"lost\", local=true, "
                                             "url=\"zembo_assets/audio/sound/lost.mp3\""));
}

TEST_F(Audio, SoundsMissingFromLaterListAreKept) {
  const auto hit = SoundBook::lookup("hit");

  XMLBook::addXML("SoundBook.xml", R"(<data><sound link="click" url="click.mp3"/></data>)");
  SoundBook::init();

  EXPECT_EQ(SoundBook::lookup("hit"), hit);
}

TEST_F(Audio, UnknownSoundIsNullInList) {
  EXPECT_THAT(SoundBook::lookupList({"Hit", "none"}),
              ElementsAre(SoundBook::lookup("hit"), nullptr));
}

}  // namespace
