/*
 * Checks the conversions between text and numbers: which text toNumber() accepts, how toInt() and
 * toInt64() treat values out of range, and how decimal() writes a number.
 */
#include "runtime/core/Numbers.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(Numbers, AreReadFromDecimalAndHexadecimalText) {
  const struct {
    const char* text;
    double value;
  } cases[] = {{"12", 12},   {" -3.5 ", -3.5}, {"1e3", 1000}, {"1e999", HUGE_VAL},
               {"0x1F", 31}, {".5", 0.5},      {"+7", 7}};
  for (const auto& [text, value] : cases) EXPECT_EQ(toNumber(text), value) << text;
}

TEST(Numbers, AreZeroIfTooSmallToRepresent) {
  // With the 1 behind them, 400 zeros make 1e-401, far below the smallest double of about
  // 4.9e-324.
  const std::string manyZeros(400, '0');
  for (const std::string& text :
       {std::string("1e-999"), std::string("1E-999"), "0." + manyZeros + "1"})
    EXPECT_EQ(toNumber(text), 0) << text;
}

// These have more than 64 bits.
TEST(Numbers, AreReadFromLongHexadecimalText) {
  // A 1 with 16 zeros in base 16 is 16 to the power of 16, which equals 2 to the power of 64.
  EXPECT_EQ(toNumber("0x10000000000000000"), std::pow(2, 64));
}

TEST(Numbers, AreZeroForBlankText) {
  EXPECT_EQ(toNumber(""), 0);
  EXPECT_EQ(toNumber("  "), 0);
}

TEST(Numbers, AreNaNForOtherText) {
  for (const char* text : {"12a", "abc", "inf", "--1", "-"})
    EXPECT_TRUE(std::isnan(toNumber(text))) << text;
}

TEST(Numbers, AreTruncatedToNearestPossibleInteger) {
  EXPECT_EQ(toInt(-2.9), -2);
  EXPECT_EQ(toInt(NAN), 0);
  EXPECT_EQ(toInt(1e12), INT32_MAX);
  EXPECT_EQ(toInt(-1e12), INT32_MIN);
  EXPECT_EQ(toInt64(1e30), INT64_MAX);
}

TEST(Numbers, AreRoundedUpFromHalf) {
  // Halves go up, not away from zero, so -2.5 becomes -2 and not -3.
  EXPECT_EQ(roundHalfUp(-2.5), -2);
  EXPECT_EQ(roundHalfUp(2.5), 3);
}

TEST(Numbers, AreWrittenAsShortestExactText) {
  EXPECT_EQ(decimal(0.1 + 0.2), "0.30000000000000004");
  EXPECT_EQ(decimal(1500000), "1500000");
  EXPECT_EQ(decimal(-0.0), "0");
  EXPECT_EQ(decimal(0.000001), "0.000001");
  EXPECT_EQ(decimal(1e21), "1e+21");
}
