target_link_libraries(${target} PUBLIC role_writers orvessa_sample_game)
