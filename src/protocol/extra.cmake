# Turns the deployment's settings into two generated sources, so that no header differs between deployments.
set(ORVESSA_DEPLOYMENT ${CMAKE_SOURCE_DIR}/deployment.cmake CACHE FILEPATH "The settings of the deployment")
set(templates ${CMAKE_CURRENT_LIST_DIR}/deployment)
set(made ${CMAKE_BINARY_DIR}/deployment)
execute_process(COMMAND ${CMAKE_COMMAND} -DSETTINGS=${ORVESSA_DEPLOYMENT} -DPROJECT_VERSION=${PROJECT_VERSION} -P
                        ${templates}/settings.cmake COMMAND_ERROR_IS_FATAL ANY)
add_custom_command(
  OUTPUT ${made}/deployment.cpp ${made}/development_keys.cpp
  COMMAND ${CMAKE_COMMAND} -DSETTINGS=${ORVESSA_DEPLOYMENT} -DFOLDER=${made} -DPROJECT_VERSION=${PROJECT_VERSION} -P
          ${templates}/generate.cmake
  DEPENDS ${ORVESSA_DEPLOYMENT} ${templates}/settings.cmake ${templates}/generate.cmake ${templates}/deployment.cpp.in
          ${templates}/development_keys.cpp.in
  COMMENT "Reading the deployment's settings")
list(APPEND sources ${made}/deployment.cpp ${made}/development_keys.cpp)
