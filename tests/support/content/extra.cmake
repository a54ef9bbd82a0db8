target_link_libraries(${target} PUBLIC release_maker)
