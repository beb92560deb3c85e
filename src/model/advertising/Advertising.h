#pragma once

#include "model/character/CharacterEvent.h"

// Requests the device's advertising id.
class Advertising : public Dispatcher {
 public:
  // Dispatches CharacterEvent::ADVERTISING when the device answers. If the answer is invalid or
  // doesn't arrive in time, the event has an empty id.
  void getID();

 private:
  void answer(const std::string& json);
};
