// Options that the sanitizers read when the program starts, so that a test behaves the same however it is started.

extern "C" const char* __asan_default_options() {
  return "detect_stack_use_after_return=1:check_initialization_order=1";
}
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1"; }
extern "C" const char* __tsan_default_options() { return "halt_on_error=1:second_deadlock_stack=1"; }

// The standard library counts the owners of an exception in code that the thread sanitizer does not see. So it reports
// the last owner's release as a race with a thread that has read the exception before. Nor does it see the atomics by
// which OpenAL and Mesa's software driver talk to threads of their own; neither calls back.
extern "C" const char* __tsan_default_suppressions() {
  return "race:std::__exception_ptr::exception_ptr::_M_release\n"
         "race:std::__exception_ptr::__dest_thunk\n"
         "race:runtime::Error::~Error\n"
         "race:__cxa_end_catch\n"
         "race:libopenal.so\n"
         "race:swrast_dri.so\n";
}

// Keeps Mesa's driver loaded. It never frees a few tables, which after unloading would be leaks of an unknown library.
extern "C" int dlclose(void*) { return 0; }

// Without a desktop bus, the window library leaks a block when it tries to connect. The lookup of a host may still be
// running when the program ends.
extern "C" const char* __lsan_default_suppressions() { return "leak:libdbus-1.so\nleak:__res_context_send\n"; }
