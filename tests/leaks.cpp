// For the leak check: what libraries of the system never free. A test program may have a list of
// its own instead.
extern "C" __attribute__((weak)) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\n";
}

// The list names libraries, so they have to stay loaded until the check.
extern "C" int dlclose(void*) { return 0; }
