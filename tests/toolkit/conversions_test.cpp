/*
 * Checks that points and numbers read from text are written back alike, that decompression obeys a
 * size limit, and that shuffling loses no element and favours none. Each case calls the functions
 * directly, without a fixture. The last one seeds the random generator before it counts.
 */
#include "model/utility/Conversions.h"

#include <gmock/gmock.h>

#include "utility/Random.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAreArray;

TEST(Conversions, PointsSurviveRoundTrip) {
  for (const char* text : {"", "[1:2,3:-4] [5:6]", "[7:8]"})
    EXPECT_EQ(Util::pointVectorsToString(Util::stringToPointVectors(text)), text);
  // A bad entry keeps its place as nullopt: empty, one number or three numbers. An unreadable
  // number counts as 0 and 7.9 loses its fraction, so x:7.9 becomes (0, 7).
  EXPECT_THAT(Util::stringToPoints("1:2,,3,4:5:6,x:7.9"),
              ElementsAre(Point{1, 2}, std::nullopt, std::nullopt, std::nullopt, Point{0, 7}));
  EXPECT_EQ(Util::pointsToString(Util::stringToPoints("1:2,,3:4")), "1:2,,3:4");
}

TEST(Conversions, NumbersAreReadAndWrittenAsList) {
  EXPECT_THAT(Util::getIntVectorFromString("4,,6.7"), ElementsAre(4, 0, 6));
  EXPECT_EQ(Util::getStringFromIntArray({4, 0, -6}), "4,0,-6");
}

TEST(Conversions, OnlyExactWordsAreBooleans) {
  EXPECT_TRUE(Util::parseBoolean("1", false));
  EXPECT_FALSE(Util::parseBoolean("false"));
  EXPECT_TRUE(Util::parseBoolean("FALSE"));
}

TEST(Conversions, TextIsDecompressedUpToLimit) {
  const std::string text = "a short text";
  const std::vector<std::uint8_t> compressed = Util::compressString(text);

  // The limit is inclusive: the 12 bytes pass with 12 and throw with 11.
  EXPECT_EQ(Util::uncompressString(compressed, text.size()), text);
  EXPECT_THROW(Util::uncompressString(compressed, text.size() - 1), std::runtime_error);
}

TEST(Random, ShuffleKeepsAllElements) {
  const std::vector<int> list = {1, 2, 3, 4};

  EXPECT_THAT(Util::randomize(list), UnorderedElementsAreArray(list));
}

TEST(Random, ShufflePutsEachElementFirstEquallyOften) {
  Util::seedRandom(1);
  const std::vector<std::string> pets = {"fox", "owl", "cat", "elk"};

  std::map<std::string, int> timesFirst;
  for (int i = 0; i < 400; ++i) ++timesFirst[Util::randomize(pets).front()];

  // 400 shuffles of four pets put each first about 100 times, so 60 to 140 passes.
  for (const std::string& pet : pets) EXPECT_NEAR(timesFirst[pet], 100, 40) << pet;
}

}  // namespace
