target_link_libraries(${target} PRIVATE orvessa_sandbox)
add_dependencies(${target} sample_release)
