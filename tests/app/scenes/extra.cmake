# CMake lists the scenes again when a script is added or removed.
file(GLOB scenes CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/tests/app/scenes tests/app/scenes/*.script)
list(TRANSFORM scenes REPLACE "(.+)\\.script" "\"\\1\",\n")
list(JOIN scenes "" scenes)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/scenes/scene_names.inc CONTENT "${scenes}")
file(CREATE_LINK ${CMAKE_SOURCE_DIR}/tests/app/scenes ${CMAKE_BINARY_DIR}/scenes/scripts SYMBOLIC)
target_include_directories(${target} PRIVATE ${CMAKE_BINARY_DIR}/scenes)
# Each scene draws the world in software while it loads it, so one scene per core would be too many.
set_target_properties(${target} PROPERTIES TEST_CORES 2)
