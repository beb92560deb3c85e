#pragma once

#include "model/character/CharacterEvent.h"

// One request for the device's advertising id.
class Advertising : public Dispatcher {
 public:
  // Raises CharacterEvent::ADVERTISING, later. The log-in waits for that, so it comes also when the
  // device answers nonsense or nothing: then without an id.
  void getID();

 private:
  void answer(const std::string& json);
};
