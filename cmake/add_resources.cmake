# cmake -DMADE=folder -DWRITTEN=resources -DRESOURCES=folder -P add_resources.cmake
# Copies a maker's output to the resources, except where resources/ has a file of the same name.
file(GLOB_RECURSE paths RELATIVE ${MADE} ${MADE}/*)
foreach(path IN LISTS paths)
  if(NOT EXISTS ${WRITTEN}/${path})
    cmake_path(GET path PARENT_PATH folder)
    file(MAKE_DIRECTORY ${RESOURCES}/${folder})
    file(COPY_FILE ${MADE}/${path} ${RESOURCES}/${path} ONLY_IF_DIFFERENT)
  endif()
endforeach()
