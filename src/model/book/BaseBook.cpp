#include "model/book/BaseBook.h"

#include "Project.h"

void warnStaff(const std::string& text) { Project::warn(text); }
