// Part of every program with sanitizers: what graphics drivers keep until it ends is no leak.

// Memory of a library that was unloaded looks leaked then, and its name is gone: drivers come and go this way. So none is unloaded.
extern "C" int dlclose(void*) { return 0; }

// Mesa loses sight of what it keeps for an open display: from 25 on of its cache of shaders, from 26 on of everything.
extern "C" const char* __lsan_default_suppressions() { return "leak:libgallium\nleak:libEGL_mesa\n"; }

// Else the check guesses where a thread's variables lie from what stands before them, and fails when it guesses wrong.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }
