# The tests are listed anew when a script comes or goes.
file(GLOB scenes CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/tests/app/scenes tests/app/scenes/*.script)
list(TRANSFORM scenes REPLACE "(.+)\\.script" "\"\\1\",\n")
list(JOIN scenes "" scenes)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/scenes/scene_names.inc CONTENT "${scenes}")
file(CREATE_LINK ${CMAKE_SOURCE_DIR}/tests/app/scenes ${CMAKE_BINARY_DIR}/scenes/scripts SYMBOLIC)
target_include_directories(${target} PRIVATE ${CMAKE_BINARY_DIR}/scenes)
# The world drawn in software, while it is being loaded. With one for each core none would get on.
set_target_properties(${target} PROPERTIES TEST_CORES 2)
