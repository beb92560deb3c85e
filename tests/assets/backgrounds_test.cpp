#include "model/dialog/DialogBook.h"
#include "runtime/display/Clip.h"
#include "tests/assets/Host.h"
#include "ui/dialog/DialogBackground.h"

namespace {

TEST_F(Host, DialogBackgroundsLoopOrStopAtTheirEnd) {
  constexpr double frame = 1000.0 / 30;
  const std::string folder = "zembo_assets/swfs/dialog/bg/";
  files[folder + "a.svg"] =
      "<svg viewBox='0 0 9 9' data-frames='40'><rect id='b' width='9'/></svg>";
  files[folder + "b.svg"] =
      "<svg viewBox='0 0 9 9' data-frames='10'><rect id='b' width='9'/></svg>";
  const auto play = [](const char* element, double frames) {
    pugi::xml_document document;
    document.load_string(element);
    const Ref<Asset> background =
        makeDialogBackground(DialogFrameRef(0, document.document_element()));
    settle();
    static_cast<Clip&>(*background->object()).goPlay(1);
    Loop::step(frames * frame);
    return background;
  };
  const auto frameOf = [](const Ref<Asset>& asset) {
    return static_cast<Clip&>(*asset->object()).frame();
  };
  EXPECT_LT(frameOf(play("<frame bg='a.svg'/>", 45)), 10);  // plays in a loop
  EXPECT_EQ(play("<frame bg='a.svg' stop='true'/>", 34)->count(), 1);
  EXPECT_EQ(play("<frame bg='a.svg' stop='true'/>", 38)->count(), 2);
  const Ref<Asset> stopped = play("<frame bg='a.svg' stop='true'/>", 50);
  EXPECT_EQ(frameOf(stopped), 40);
  EXPECT_EQ(stopped->count(), 2);  // the clip and the shade over it

  const Ref<Asset> followed = play("<frame bg='a.svg' loop='b.svg' stop='true'/>", 50);
  EXPECT_FALSE(followed->object()->visible());
  ASSERT_EQ(followed->count(), 2);
  EXPECT_TRUE(dynamic_cast<SWFAsset*>(followed->at(1))->clip()->playing());
}

}  // namespace
