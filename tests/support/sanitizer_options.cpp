// What the sanitizers ask the program at its start, so that a test behaves the same however it is started.

extern "C" const char* __asan_default_options() {
  return "detect_stack_use_after_return=1:check_initialization_order=1";
}
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1"; }
extern "C" const char* __tsan_default_options() { return "halt_on_error=1:second_deadlock_stack=1"; }

// The standard library counts the owners of an exception in code that the thread sanitizer does not see. So it takes
// the last owner's release for a race with whoever looked at the exception before. Nor does it see the
// atomics by which OpenAL and Mesa's software driver talk to threads of their own; neither calls back.
extern "C" const char* __tsan_default_suppressions() {
  return "race:std::__exception_ptr::exception_ptr::_M_release\n"
         "race:std::__exception_ptr::__dest_thunk\n"
         "race:runtime::Error::~Error\n"
         "race:__cxa_end_catch\n"
         "race:libopenal.so\n"
         "race:swrast_dri.so\n";
}

// Mesa's driver keeps a few tables for good. Unloaded, it would leave them behind as leaks of an unknown library.
extern "C" int dlclose(void*) { return 0; }

// Where there is no desktop bus, the window library's attempt to reach it leaves a block behind. A host may still be
// looked up when the program ends.
extern "C" const char* __lsan_default_suppressions() { return "leak:libdbus-1.so\nleak:__res_context_send\n"; }
