#include "utility/Random.h"

#include <gtest/gtest.h>
#include <map>
#include <stdexcept>

namespace {

// The client and the server must generate the same random numbers to pick the same targets. These
// are the server's first numbers for the seed 1.
constexpr int SERVER_NUMBERS[] = {35652689, 135156033, 583991501};

// Returns the 15 random bits from which the server picks its next number in a range.
int nextBits(ZQMRandom& generator) { return generator.nextInt() & 0x7FFF; }

}  // namespace

TEST(BattleRandom, DrawsSameIntegersAsServer) {
  ZQMRandom generator(1);

  for (const int number : SERVER_NUMBERS) EXPECT_EQ(generator.nextInt(), number);
}

TEST(BattleRandom, DrawsSameFractionsAsServer) {
  ZQMRandom generator(1);

  for (const int number : SERVER_NUMBERS)  // their lowest 24 bits
    EXPECT_EQ(generator.nextFloat(), number % 0x1000000 / double(0x1000000));
}

TEST(BattleRandom, UsesHighestBitsForRangeOfPowerOfTwo) {
  ZQMRandom generator(-77), same(-77);

  for (int i = 0; i < 100; ++i) EXPECT_EQ(generator.nextIntRange(8), nextBits(same) >> 12);
}

TEST(BattleRandom, UsesRemainderForOtherRanges) {
  ZQMRandom generator(5), same(5);

  for (int i = 0; i < 100; ++i) EXPECT_EQ(generator.nextIntRange(10), nextBits(same) % 10);
}

TEST(BattleRandom, RejectsEmptyRange) {
  ZQMRandom generator(1);

  EXPECT_THROW(generator.nextIntRange(0), std::invalid_argument);
}

TEST(BattleRandom, DrawsNothingForSingleChoice) {
  ZQMRandom generator(1);

  EXPECT_EQ(Util::randomInt(3, 3, &generator), 3);

  EXPECT_EQ(generator.nextInt(), SERVER_NUMBERS[0]);
}

TEST(DeviceRandom, IsEvenlyDistributedBetweenBothLimits) {
  Util::seedRandom(1);
  std::map<int, int> counts;

  for (int i = 0; i < 1000; ++i) ++counts[Util::randomInt(1, 3)];

  EXPECT_EQ(counts.size(), 3u);
  for (int number = 1; number <= 3; ++number) EXPECT_GT(counts[number], 250) << number;
}

TEST(DeviceRandom, IsZeroForIndexIntoEmptyList) {
  const int last = -1;

  EXPECT_EQ(Util::randomInt(0, last), 0);
}
