#pragma once

#include <random>
#include <string>

#include "localserver/Wire.h"

// Damages random messages by removing a value, or by replacing it with an extreme value or a value
// of another type. The fields that identify the kind of message don't change.
class Garbler {
 public:
  Garbler(unsigned seed, unsigned oneIn) : random_(seed), oneIn_(oneIn) {}

  // Returns a description of the damage, or an empty string if the message is unchanged.
  std::string garble(ServerObject& message);

 private:
  // Returns the path of a random field at any depth. Returns an empty path if there is none.
  localserver::Json::json_pointer choosePlace(const localserver::Json& message);
  localserver::Json wrongValueFor(const localserver::Json& value);
  localserver::Json pick(const std::vector<localserver::Json>& all);

  std::mt19937 random_;
  unsigned oneIn_;
};
