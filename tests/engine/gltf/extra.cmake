# Files of other people's exporters are read where the package assimp-testmodels has put them.
find_path(SAMPLE_MODELS glTF2 PATHS /usr/share/assimp/models REQUIRED)
target_compile_definitions(${target} PRIVATE SAMPLE_MODELS="${SAMPLE_MODELS}")
