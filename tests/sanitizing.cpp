// Returns the leaks of system libraries that the leak check ignores. A test program may define its
// own list instead.
extern "C" __attribute__((weak)) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\n";
}

// The first option prevents occasional crashes of the leak check in the GL library. The second
// makes the tests faster by keeping less freed memory.
extern "C" const char* __asan_default_options() {
  return "intercept_tls_get_addr=0:quarantine_size_mb=48";
}

// Keeps all libraries loaded until the leak check, which looks up ignored libraries by name.
extern "C" int dlclose(void*) { return 0; }
