#include "runtime/core/Numbers.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(Numbers, TextIsParsedOrBecomesNaN) {
  const struct {
    const char* text;
    double value;
  } cases[] = {{"12", 12},   {" -3.5 ", -3.5}, {"", 0},    {"  ", 0},          {"1e3", 1000},
               {"0x1F", 31}, {".5", 0.5},      {"+7", 7},  {"12a", NAN},       {"abc", NAN},
               {"inf", NAN}, {"--1", NAN},     {"-", NAN}, {"1e999", HUGE_VAL}};
  for (const auto& [text, value] : cases) {
    const double read = toNumber(text);
    EXPECT_TRUE(std::isnan(value) ? std::isnan(read) : read == value) << text << " gave " << read;
  }
}

TEST(Numbers, TruncationSaturatesAndHalvesRoundUp) {
  EXPECT_EQ(toInt(-2.9), -2);
  EXPECT_EQ(toInt(NAN), 0);
  EXPECT_EQ(toInt(1e12), 2147483647);
  EXPECT_EQ(toInt(-1e12), -2147483648);
  EXPECT_EQ(toInt64(1e30), INT64_MAX);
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
