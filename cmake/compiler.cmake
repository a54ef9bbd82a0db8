# Compiler settings for everything. KIND is one of
#   test     address and undefined-behaviour sanitizers, assertions on
#   race     thread sanitizer, assertions on
#   release  optimised: what players and benchmarks run
set(KIND release CACHE STRING "test, race or release")

if(NOT CMAKE_CXX_COMPILER_ID STREQUAL "Clang" OR CMAKE_CXX_COMPILER_VERSION VERSION_LESS 19)
  message(FATAL_ERROR "Orvessa needs clang 19 or newer: GCC 12 frees the captures of a lambda inside co_await twice.")
endif()

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

add_compile_options(-Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers -Wno-deprecated-declarations)
# A newer library that causes warnings must not keep players from building the game.
if(NOT KIND STREQUAL "release")
  add_compile_options(-Werror)
endif()
add_link_options(-fuse-ld=lld -pthread)

# No fused multiply-add, so that Arm and x86 compute the same numbers.
set(common -pthread -fPIE -ffp-contract=off -gline-tables-only -fdebug-compilation-dir=. -fno-omit-frame-pointer)
if(KIND STREQUAL "test")
  set(SANITIZERS -fsanitize=address,undefined,float-cast-overflow -fno-sanitize-recover=all)
elseif(KIND STREQUAL "race")
  set(SANITIZERS -fsanitize=thread)
elseif(NOT KIND STREQUAL "release")
  message(FATAL_ERROR "KIND is test, race or release, not '${KIND}'")
endif()

# A profile is a set of flags with the standard headers precompiled for it.
#   code   the program
#   tests  test cases: not optimised, because they compile three times as fast
#   maker  programs that make data during the build: always optimised, never sanitized
set(PROFILE_maker ${common} -O2 -DNDEBUG)
if(SANITIZERS)
  set(PROFILE_code ${common} ${SANITIZERS} -O1 -D_GLIBCXX_ASSERTIONS)
  set(PROFILE_tests ${common} ${SANITIZERS} -O0 -D_GLIBCXX_ASSERTIONS)
else()
  set(PROFILE_code ${PROFILE_maker})
  set(PROFILE_tests ${common} -O0 -DNDEBUG)
endif()

set(standard_headers
    algorithm array atomic bit charconv chrono cmath concepts condition_variable coroutine cstdint cstring deque
    exception filesystem functional limits list map memory mutex numeric optional set source_location span string
    string_view thread tuple unordered_map unordered_set utility variant vector any)

# The headers are read from standard input in the root folder, so the result contains no path of this checkout. It is
# the same in every checkout, and ccache can reuse what another one has compiled.
# Upgraded packages install headers and compilers with old timestamps. So the headers are precompiled again after every
# change of the installed packages, but code that uses them is rebuilt only if the result differs.
file(GLOB installed_packages /var/lib/dpkg/status)
foreach(profile code tests maker)
  set(headers ${standard_headers})
  set(defines)
  if(profile STREQUAL "tests")
    list(APPEND headers gtest/gtest.h gmock/gmock.h)
    set(defines -DGTEST_HAS_PTHREAD=1)
  endif()
  list(TRANSFORM headers REPLACE "(.+)" "#include <\\1>\n")
  list(JOIN headers "" text)
  set(stem ${CMAKE_BINARY_DIR}/precompiled/${profile})
  file(CONFIGURE OUTPUT ${stem}.h CONTENT "${text}")
  add_custom_command(
    OUTPUT ${stem}.pch
    COMMAND ${CMAKE_CXX_COMPILER} -std=c++20 ${PROFILE_${profile}} ${defines} -w -fpch-instantiate-templates -Xclang
            -fno-pch-timestamp -x c++-header - -o ${stem}.new -MD -MT ${stem}.pch -MF ${stem}.d < ${stem}.h
    COMMAND ${CMAKE_COMMAND} -E copy_if_different ${stem}.new ${stem}.pch
    DEPENDS ${stem}.h ${CMAKE_CXX_COMPILER} ${installed_packages}
    DEPFILE ${stem}.d
    WORKING_DIRECTORY /
    COMMENT "Precompiling the standard headers (${profile})")
  add_custom_target(precompiled_${profile} DEPENDS ${stem}.pch)
endforeach()

# CCACHE_SLOPPINESS must not ignore the timestamps of headers: if a header changed during a compilation, ccache would
# store the object of its old text for the new one.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
      CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()
