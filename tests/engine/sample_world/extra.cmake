target_link_libraries(${target} PRIVATE sample_cast)
