#pragma once

#include "model/job/JobRef.h"

// Describes where to find a pet's shards, and can take the player there.
class PetShardLocatorRef : public JobRef {
 public:
  explicit PetShardLocatorRef(const pugi::xml_node& locator)
      : JobRef(BaseRef(0, "", XMLReader::text(locator, "text")), locator, 1) {}
};
