#pragma once

// Calls a function when the program starts, before main(). Define an object at file scope to
// register what the file contains:
//
//   const AtStartup registration([] { JobRef::navigator = navigate; });
struct AtStartup {
  explicit AtStartup(void (*run)()) { run(); }
};
