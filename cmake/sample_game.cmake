# The sample game: makers write the sources of its releases, and `sample_release` publishes them in SAMPLE_TREE, which
# the content server in the app delivers. Without SAMPLE_CONTENT in the deployment, only the target `sample_sources`
# makes them.
set(SAMPLE_SOURCES ${CMAKE_BINARY_DIR}/sample_game)
set(SAMPLE_TREE ${CMAKE_BINARY_DIR}/content)

function(orvessa_read_sample_switch)
  include(${ORVESSA_DEPLOYMENT})
  set(SAMPLE_CONTENT ${SAMPLE_CONTENT} PARENT_SCOPE)
endfunction()
orvessa_read_sample_switch()
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${ORVESSA_DEPLOYMENT})

# Adds the target `name`, which runs `program FOLDER` and then touches SAMPLE_SOURCES/name.made. Further arguments are
# commands to run before. A program that was relinked without a change does not run again.
function(orvessa_run_maker name program folder)
  set(stem ${SAMPLE_SOURCES}/${name})
  add_custom_command(
    OUTPUT ${stem}.maker
    COMMAND ${CMAKE_COMMAND} -E copy_if_different $<TARGET_FILE:${program}> ${stem}.maker
    DEPENDS ${program}
    COMMENT "Looking at ${program}")
  add_custom_command(
    OUTPUT ${stem}.made ${ARGN}
    COMMAND ${stem}.maker ${folder}
    COMMAND ${CMAKE_COMMAND} -E touch ${stem}.made
    DEPENDS ${stem}.maker
    COMMENT "Making ${name}")
  add_custom_target(${name} DEPENDS ${stem}.made)
endfunction()

# orvessa_sample_part(KIND PART PROGRAM [SOURCES]): adds the target sample_KIND_PART, which runs PROGRAM to fill an empty
# folder named PART with source files of the role or release KIND (see tools/release/README.md). All parts of a kind are
# published as one. SOURCES replaces SAMPLE_SOURCES for a kind that make_release must not find there.
function(orvessa_sample_part kind part program)
  set(folder ${SAMPLE_SOURCES}/${kind}/${part})
  if(ARGN)
    set(folder ${ARGN}/${kind}/${part})
  endif()
  orvessa_run_maker(sample_${kind}_${part} ${program} ${folder} COMMAND ${CMAKE_COMMAND} -E rm -rf ${folder})
  set_property(GLOBAL APPEND PROPERTY SAMPLE_PART_TARGETS sample_${kind}_${part})
  set_property(GLOBAL APPEND PROPERTY SAMPLE_PART_FOLDERS ${folder})
endfunction()

# orvessa_made_resources(NAME PROGRAM): adds the target NAME, which runs PROGRAM to write built-in resources to a
# folder. Files of the same name in resources/ take precedence.
function(orvessa_made_resources name program)
  set(folder ${CMAKE_BINARY_DIR}/made/${name})
  set(added ${SAMPLE_SOURCES}/${name}.added)
  orvessa_run_maker(made_${name} ${program} ${folder} COMMAND ${CMAKE_COMMAND} -E rm -rf ${folder})
  add_custom_command(
    OUTPUT ${added}
    COMMAND ${CMAKE_COMMAND} -DMADE=${folder} -DWRITTEN=${CMAKE_SOURCE_DIR}/resources -DRESOURCES=${RESOURCES} -P
            ${CMAKE_SOURCE_DIR}/cmake/add_resources.cmake
    COMMAND ${CMAKE_COMMAND} -E touch ${added}
    DEPENDS ${SAMPLE_SOURCES}/made_${name}.made ${RESOURCES}.written ${CMAKE_SOURCE_DIR}/cmake/add_resources.cmake
    COMMENT "Adding ${name}")
  add_custom_target(${name} DEPENDS ${added})
  add_dependencies(${name} made_${name})
  add_dependencies(resources ${name})
endfunction()

# Call it after all calls of orvessa_sample_part.
function(orvessa_publish_sample_game)
  get_property(parts GLOBAL PROPERTY SAMPLE_PART_TARGETS)
  get_property(folders GLOBAL PROPERTY SAMPLE_PART_FOLDERS)
  add_custom_target(sample_sources)
  add_dependencies(sample_sources ${parts})
  if(NOT SAMPLE_CONTENT OR NOT parts)
    add_custom_target(sample_release)
    return()
  endif()
  list(TRANSFORM parts REPLACE "(.+)" "${SAMPLE_SOURCES}/\\1.made" OUTPUT_VARIABLE stamps)
  add_custom_command(
    OUTPUT ${SAMPLE_TREE}/published
    COMMAND publish_sample_game ${SAMPLE_TREE} ${folders}
    COMMAND ${CMAKE_COMMAND} -E make_directory ${SAMPLE_TREE}
    COMMAND ${CMAKE_COMMAND} -E touch ${SAMPLE_TREE}/published
    DEPENDS publish_sample_game ${stamps}
    COMMENT "Publishing the sample game")
  add_custom_target(sample_release DEPENDS ${SAMPLE_TREE}/published)
  add_dependencies(sample_release ${parts})
endfunction()
