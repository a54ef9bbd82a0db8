target_link_libraries(${target} PRIVATE orvessa_sandbox lz4)
add_dependencies(${target} sample_release)
