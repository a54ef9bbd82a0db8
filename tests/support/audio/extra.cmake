target_compile_definitions(${target} PRIVATE SAMPLE_BANK="${SAMPLE_SOURCES}/audio/bank")
add_dependencies(${target} sample_audio_bank)
