/*
 * Passes each staff warning on twice, to noteFlaw() and to Project::warn().
 */
#include "model/book/BaseBook.h"

#include "Project.h"
#include "runtime/core/Flaws.h"

void warnStaff(const std::string& text) {
  noteFlaw("staff warning: " + text);
  Project::warn(text);
}
