/*
 * Gives PetRef records their own catalogue, which init() fills.
 */
#pragma once

#include "model/pet/PetRef.h"

class PetBook : public Catalogue<PetRef> {
 public:
  static void init();
};
