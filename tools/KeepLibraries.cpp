// Part of every test program with sanitizers. Memory of a library that was unloaded looks leaked when the program ends,
// and its name is gone: graphics drivers come and go this way. So none is unloaded.
extern "C" int dlclose(void*) { return 0; }
