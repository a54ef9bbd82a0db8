configure_file(tests/app/scenes/visit.script ${CMAKE_BINARY_DIR}/scripts/visit.script COPYONLY)
