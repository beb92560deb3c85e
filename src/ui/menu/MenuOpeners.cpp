/*
 * Builds the registry on the first call, so registrations at file scope may run in any order.
 */
#include "ui/menu/MenuOpeners.h"

MenuOpeners& MenuOpeners::get() {
  static auto* openers = new MenuOpeners;
  return *openers;
}
