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

using testing::AllOf, testing::ElementsAre, testing::Gt, testing::IsEmpty, testing::Lt;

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

// Plays the theme at half volume.
class Music : public Audio {
 protected:
  Music() {
    MusicBook::init();
    AudioManager::playMusic("theme");
    EXPECT_THAT(volumes(), IsEmpty());  // still loading
    settle();
    Loop::step(2000);
    EXPECT_THAT(volumes(), ElementsAre(50));
  }
};

TEST_F(Music, FadesIntoNextTrack) {
  AudioManager::playMusic("menu");
  EXPECT_THAT(volumes(), ElementsAre(0, 50));

  Loop::step(200);
  EXPECT_THAT(volumes(), ElementsAre(AllOf(Gt(10), Lt(40)), AllOf(Gt(10), Lt(40))));

  Loop::step(2000);
  EXPECT_THAT(volumes(), ElementsAre(50));
}

TEST_F(Music, ReturnsFromPauseWithNewVolume) {
  AudioManager::pauseMusic();
  EXPECT_THAT(volumes(), ElementsAre(0));

  Droskans::SAVE_STATE().setMusicVolume(100);
  AudioManager::unpauseMusic();
  EXPECT_THAT(volumes(), ElementsAre(100));
}

TEST_F(Music, FadesOutIfNextTrackIsUnknown) {
  AudioManager::playMusic("no such track");
  Loop::step(2100);
  EXPECT_THAT(volumes(), IsEmpty());

  AudioManager::unpauseMusic();
  EXPECT_THAT(volumes(), IsEmpty());
}

TEST_F(Audio, OnlyOneTrackStartsIfAnotherReplacedItWhileLoading) {
  MusicBook::init();
  AudioManager::playMusic("theme");
  AudioManager::playMusic("Menu");
  EXPECT_THAT(volumes(), IsEmpty());

  settle();
  Loop::step(2000);

  EXPECT_THAT(volumes(), ElementsAre(50));
}

TEST_F(Audio, NewTrackStaysSilentInBackground) {
  const BareStage stage;
  Droskans::SAVE_STATE().setMusicVolume(50);  // the stage has loaded the saved settings
  MusicBook::init();
  settle();

  Droskans::STAGE()->setActive(false);
  AudioManager::playMusic("theme");
  Loop::step(2000);
  EXPECT_THAT(volumes(), ElementsAre(0));

  Droskans::STAGE()->setActive(true);
  AudioManager::unpauseMusic();
  EXPECT_THAT(volumes(), ElementsAre(50));
}

TEST_F(Audio, TrackReplacedBeforeFadeInStopsAtOnce) {
  MusicBook::init();
  settle();
  AudioManager::playMusic("theme");
  AudioManager::playMusic("menu");
  EXPECT_THAT(volumes(), ElementsAre(0));
}

// The content host doesn't answer.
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

  unavailable = false;
  AudioManager::playMusic("theme");
  passTwentySeconds();

  EXPECT_THAT(volumes(), ElementsAre(50));
}

TEST_F(Audio, MissingFileLeavesOneWarning) {
  Project::WARNINGS.clear();
  AudioManager::playSound("lost");
  settle();
  AudioManager::playSound("lost");
  settle();
  EXPECT_THAT(Project::WARNINGS, ElementsAre("Failed to load sound : link=\"lost\", local=true, "
                                             "url=\"zembo_assets/audio/sound/lost.mp3\""));
}

TEST_F(Audio, SoundsMissingFromLaterListAreKept) {
  const auto before = SoundBook::lookup("hit");
  XMLBook::addXML("SoundBook.xml", R"(<data><sound link="click" url="click.mp3"/></data>)");
  SoundBook::init();
  EXPECT_EQ(SoundBook::lookup("hit"), before);
  EXPECT_EQ(SoundBook::lookup("click")->volume(), 0);
  EXPECT_THAT(SoundBook::lookupList({"Hit", "none"}), ElementsAre(before, nullptr));
}

}  // namespace
