# Third-party libraries, named by their purpose. Their packages are listed in scripts/packages.txt.
find_package(PkgConfig REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)

function(orvessa_library name)
  pkg_check_modules(${name} REQUIRED QUIET IMPORTED_TARGET GLOBAL ${ARGN})
  add_library(${name} ALIAS PkgConfig::${name})
endfunction()

orvessa_library(Crypto openssl)
orvessa_library(Curl libcurl)
orvessa_library(Icu icu-i18n icu-uc)
orvessa_library(Zip libzip zlib)
orvessa_library(Sqlite sqlite3)
orvessa_library(Window sdl2)
orvessa_library(Gles glesv2 egl)
orvessa_library(Png libpng)
orvessa_library(Jpeg libjpeg)
orvessa_library(Fonts freetype2)
orvessa_library(Collision bullet)
orvessa_library(Sound openal vorbisfile)
orvessa_library(VoiceCoding opus)

# These load a hundred more libraries, so only programs that play videos link them.
pkg_check_modules(FFmpeg REQUIRED QUIET libavformat libavcodec libavutil libswscale libswresample)
add_library(Video INTERFACE)
list(JOIN FFmpeg_LDFLAGS , flags)
target_link_libraries(Video INTERFACE -Wl,--push-state,--as-needed,${flags},--pop-state)

find_package(simdjson REQUIRED)
add_library(Json INTERFACE)
target_link_libraries(Json INTERFACE simdjson::simdjson)
