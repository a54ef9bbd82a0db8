# The process that the tests kill.
orvessa_program(update_once SOURCES tests/content/update/victim/update_once.cpp LIBRARIES sanitizer_options
                support_content PROFILE tests)
add_dependencies(${target} update_once)
