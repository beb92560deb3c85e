#pragma once

#include "model/character/CharacterEvent.h"

// Requests the device's advertising id.
class Advertising : public Dispatcher {
 public:
  // Dispatches CharacterEvent::ADVERTISING when the device answers. The log-in waits for this
  // event, so it is also dispatched, with an empty id, after an invalid answer or a timeout.
  void getID();

 private:
  void answer(const std::string& json);
};
