# Functions for the project's kinds of targets.

# Compiles a target with a profile of compiler.cmake. Call it in the CMakeLists.txt that creates the target.
function(orvessa_compile target profile)
  set(pch ${CMAKE_BINARY_DIR}/precompiled/${profile}.pch)
  target_compile_options(${target} PRIVATE ${PROFILE_${profile}} "SHELL:-include-pch \"${pch}\"")
  target_include_directories(${target} PRIVATE ${CMAKE_SOURCE_DIR}/src)
  get_target_property(sources ${target} SOURCES)
  set_property(SOURCE ${sources} APPEND PROPERTY OBJECT_DEPENDS ${pch})
  add_dependencies(${target} precompiled_${profile})
  if(NOT profile STREQUAL "maker")
    target_link_options(${target} PRIVATE ${SANITIZERS})
  endif()
endfunction()

# orvessa_program(NAME SOURCES ... [LIBRARIES ...] [PROFILE code|tests|maker])
# A maker cannot link the libraries of src/, which may be sanitized.
function(orvessa_program name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" PROFILE "SOURCES;LIBRARIES")
  if(NOT arg_PROFILE)
    set(arg_PROFILE code)
  endif()
  add_executable(${name} ${arg_SOURCES})
  target_link_libraries(${name} PRIVATE ${arg_LIBRARIES})
  orvessa_compile(${name} ${arg_PROFILE})
endfunction()

# orvessa_archive(NAME [SOURCES ...] [ON public ...] [LIBRARIES private ...] [PROFILE ...])
# Without sources it only passes on the libraries in ON.
function(orvessa_archive name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" PROFILE "SOURCES;ON;LIBRARIES")
  if(NOT arg_PROFILE)
    set(arg_PROFILE code)
  endif()
  if(arg_SOURCES)
    add_library(${name} STATIC ${arg_SOURCES})
    target_link_libraries(${name} PUBLIC ${arg_ON} PRIVATE ${arg_LIBRARIES})
    orvessa_compile(${name} ${arg_PROFILE})
  else()
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE ${arg_ON})
  endif()
endfunction()

# orvessa_folder(FOLDER [ON folders ...] [LIBRARIES ...] [PROFILE ...])
# Creates the library orvessa_FOLDER from all sources in src/FOLDER that no earlier call has used.
# The folder's extra.cmake, if it has one, runs first and may add generated files to `sources`.
function(orvessa_folder folder)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" PROFILE "ON;LIBRARIES")
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS src/${folder}/*.cpp)
  get_property(taken GLOBAL PROPERTY ORVESSA_TAKEN)
  list(REMOVE_ITEM sources ${CMAKE_SOURCE_DIR}/src/app/main.cpp ${taken})
  set_property(GLOBAL APPEND PROPERTY ORVESSA_TAKEN ${sources})
  file(GLOB extra CONFIGURE_DEPENDS src/${folder}/extra.cmake)
  if(extra)
    include(${extra})
  endif()
  list(TRANSFORM arg_ON REPLACE "/" "_")
  list(TRANSFORM arg_ON PREPEND orvessa_)
  string(REPLACE "/" "_" name ${folder})
  orvessa_archive(orvessa_${name} SOURCES ${sources} ON ${arg_ON} LIBRARIES ${arg_LIBRARIES} PROFILE ${arg_PROFILE})
endfunction()

# Programs load files by path from RESOURCES, next to their own folder. The target `resources` copies resources/ there.
# If a target generates more files, add it: add_dependencies(resources my_target).
set(RESOURCES ${CMAKE_BINARY_DIR}/resources)
file(GLOB_RECURSE written_resources CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/resources resources/*)
list(FILTER written_resources EXCLUDE REGEX "^Localization/en/")
foreach(path IN LISTS WRITTEN_RESOURCES_BEFORE)
  if(NOT path IN_LIST written_resources)
    file(REMOVE ${RESOURCES}/${path})
  endif()
endforeach()
set(WRITTEN_RESOURCES_BEFORE "${written_resources}" CACHE INTERNAL "")
file(CONFIGURE OUTPUT ${RESOURCES}.written CONTENT "${written_resources}")
set(copies)
foreach(path IN LISTS written_resources)
  add_custom_command(
    OUTPUT ${RESOURCES}/${path}
    COMMAND ${CMAKE_COMMAND} -E copy ${CMAKE_SOURCE_DIR}/resources/${path} ${RESOURCES}/${path}
    DEPENDS ${CMAKE_SOURCE_DIR}/resources/${path}
    COMMENT "Copying ${path}")
  list(APPEND copies ${RESOURCES}/${path})
endforeach()
# Each feature has its own file of English texts, but the client reads a single pack.
file(GLOB english CONFIGURE_DEPENDS resources/Localization/en/*.json)
add_custom_command(
  OUTPUT ${RESOURCES}/Localization/en.json
  COMMAND ${CMAKE_SOURCE_DIR}/scripts/join-language en ${english} > ${RESOURCES}/Localization/en.json
  DEPENDS ${english} ${CMAKE_SOURCE_DIR}/scripts/join-language
  COMMENT "Joining the English texts")
list(APPEND copies ${RESOURCES}/Localization/en.json)
add_custom_target(written_resources DEPENDS ${copies})
add_custom_target(resources)
add_dependencies(resources written_resources)
