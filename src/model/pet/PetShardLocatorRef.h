#pragma once

#include "model/job/JobRef.h"

// A hint where a pet's shards are found, which leads there as a job does.
class PetShardLocatorRef : public JobRef {
 public:
  explicit PetShardLocatorRef(const pugi::xml_node& locator)
      : JobRef(BaseRef(0, "", XMLReader::text(locator, "text")), locator, 1) {}
};
