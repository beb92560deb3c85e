#pragma once

#include <random>
#include <string>

#include "localserver/Wire.h"

// Spoils messages at random: one value somewhere in them goes missing, is of another type or is
// extreme. What tells the kind of a message stays.
class Garbler {
 public:
  Garbler(unsigned seed, unsigned oneIn) : random_(seed), oneIn_(oneIn) {}

  // Tells what it did; empty when this message is spared.
  std::string garble(ServerObject& message);

 private:
  localserver::Json wrongValueFor(const localserver::Json& value);
  localserver::Json pick(const std::vector<localserver::Json>& all);

  std::mt19937 random_;
  unsigned oneIn_;
};
