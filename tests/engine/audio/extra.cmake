# The cases make their own Ogg Vorbis files.
orvessa_library(VorbisEncoder vorbisenc vorbis ogg)
target_link_libraries(${target} PRIVATE VorbisEncoder)
