# The tests are listed anew when a script comes or goes.
file(GLOB scenes CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/tests/app/scenes tests/app/scenes/*.script)
list(TRANSFORM scenes REPLACE "(.+)\\.script" "\"\\1\",\n")
list(JOIN scenes "" scenes)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/scenes/scene_names.inc CONTENT "${scenes}")
file(CREATE_LINK ${CMAKE_SOURCE_DIR}/tests/app/scenes ${CMAKE_BINARY_DIR}/scenes/scripts SYMBOLIC)
target_include_directories(${target} PRIVATE ${CMAKE_BINARY_DIR}/scenes)
