#include "utility/Random.h"

#include <gtest/gtest.h>
#include <stdexcept>

// The client and the server must generate the same random numbers to pick the same targets.
TEST(BattleRandom, DrawsSameNumbersAsServer) {
  ZQMRandom states(1), floats(1);
  for (int state : {35652689, 135156033, 583991501}) EXPECT_EQ(states.nextInt(), state);
  for (int draw : {2098257, 938305, 13566157}) EXPECT_EQ(floats.nextFloat() * 16777216, draw);

  ZQMRandom top(-77), whole(-77);
  for (int i = 0; i < 100; ++i) EXPECT_EQ(top.nextIntRange(8), (whole.nextInt() & 0x7FFF) >> 12);
  ZQMRandom rest(5), draws(5);
  for (int i = 0; i < 100; ++i) EXPECT_EQ(rest.nextIntRange(10), (draws.nextInt() & 0x7FFF) % 10);
  EXPECT_THROW(rest.nextIntRange(0), std::invalid_argument);
}

TEST(BattleRandom, SingleChoiceDrawsNoNumber) {
  ZQMRandom generator(1);
  EXPECT_EQ(Util::randomInt(3, 3, &generator), 3);
  EXPECT_EQ(generator.nextInt(), 35652689);
}

TEST(DeviceRandom, IncludesBothLimits) {
  Util::seedRandom(1);
  int seen[5] = {};
  for (int i = 0; i < 1000; ++i) {
    const int pick = Util::randomInt(1, 3);
    ASSERT_TRUE(pick >= 1 && pick <= 3);
    ++seen[pick];
  }
  for (int pick = 1; pick <= 3; ++pick) EXPECT_GT(seen[pick], 250);
  EXPECT_EQ(Util::randomInt(0, -1), 0);  // an index into an empty list
}
