configure_file(tests/app/visit/visit.script ${CMAKE_BINARY_DIR}/scripts/visit.script COPYONLY)
