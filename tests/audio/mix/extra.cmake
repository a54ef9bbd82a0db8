target_link_libraries(${target} PRIVATE orvessa_sandbox_packets)
