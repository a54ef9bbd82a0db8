target_link_libraries(${target} PRIVATE role_writers)
add_dependencies(${target} sample_material_captures)
