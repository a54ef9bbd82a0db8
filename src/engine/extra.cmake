# The faces of the program's own font come from the package fonts-noto-core.
find_path(FONT_FOLDER NotoSans-Regular.ttf PATHS /usr/share/fonts PATH_SUFFIXES truetype/noto noto REQUIRED)
set(faces)
foreach(face NotoSans-Regular NotoSans-Bold NotoSansSymbols2-Regular NotoSansMath-Regular)
  add_custom_command(
    OUTPUT ${RESOURCES}/Fonts/${face}.ttf
    COMMAND ${CMAKE_COMMAND} -E copy ${FONT_FOLDER}/${face}.ttf ${RESOURCES}/Fonts/${face}.ttf
    DEPENDS ${FONT_FOLDER}/${face}.ttf
    COMMENT "Copying ${face}")
  list(APPEND faces ${RESOURCES}/Fonts/${face}.ttf)
endforeach()
add_custom_target(font_faces DEPENDS ${faces})
add_dependencies(resources font_faces)
