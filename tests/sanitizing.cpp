// For the leak check: what libraries of the system never free. A test program may have a list of
// its own instead.
extern "C" __attribute__((weak)) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\n";
}

// The sanitizer misreads a thread-local block of the GL library, and its leak check then crashes
// now and then. Freed memory is held back less long than usual: fresh pages took a quarter of the
// tests' time.
extern "C" const char* __asan_default_options() {
  return "intercept_tls_get_addr=0:quarantine_size_mb=48";
}

// The list names libraries, so they have to stay loaded until the check.
extern "C" int dlclose(void*) { return 0; }
