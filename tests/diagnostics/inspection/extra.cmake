target_link_libraries(${target} PRIVATE role_writers)
