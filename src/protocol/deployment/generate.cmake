# cmake -DSETTINGS=file -DFOLDER=folder -DPROJECT_VERSION=text -P generate.cmake
# Development keys are made once and stay in FOLDER, so what was signed with them stays valid.
cmake_minimum_required(VERSION 3.25)
include(${CMAKE_CURRENT_LIST_DIR}/settings.cmake)
file(MAKE_DIRECTORY ${FOLDER})

# Leaves what the program printed in `printed`.
function(openssl)
  execute_process(COMMAND openssl ${ARGN} WORKING_DIRECTORY ${FOLDER} RESULT_VARIABLE failed OUTPUT_VARIABLE output
                  ERROR_VARIABLE errors OUTPUT_STRIP_TRAILING_WHITESPACE)
  if(failed)
    message(FATAL_ERROR "openssl ${ARGN}: ${failed}\n${errors}")
  endif()
  set(printed "${output}" PARENT_SCOPE)
endfunction()

# Hexadecimal digits as the elements of an array.
function(byte_list variable hex)
  string(REGEX REPLACE "(..)" "0x\\1," bytes "${hex}")
  set(${variable} "${bytes}" PARENT_SCOPE)
endfunction()

function(make_key name)
  if(NOT EXISTS ${FOLDER}/${name}.key)
    openssl(genpkey ${ARGN} -out ${name}.new)
    file(RENAME ${FOLDER}/${name}.new ${FOLDER}/${name}.key)
  endif()
endfunction()

function(make_certificate name)
  make_key(${name} -algorithm EC -pkeyopt ec_paramgen_curve:P-256)
  openssl(req -new -x509 -config /dev/null -days 3650 -key ${name}.key -subj "/CN=Orvessa development ${name}"
          -out ${name}.pem ${ARGN})
endfunction()

byte_list(LOGIN_STATIC_KEY_BYTES ${LOGIN_STATIC_KEY})
byte_list(GAME_KEY_SUFFIX_BYTES ${GAME_KEY_SUFFIX})

set(SAMPLE_CONTENT_VALUE false)
if(SAMPLE_CONTENT)
  set(SAMPLE_CONTENT_VALUE true)
endif()

if(CURRENT_RELEASE_KEY AND NOT PREVIOUS_RELEASE_KEY)
  set(PREVIOUS_RELEASE_KEY ${CURRENT_RELEASE_KEY})
  set(PREVIOUS_RELEASE_KEY_ID "${CURRENT_RELEASE_KEY_ID}")
endif()

if(NOT ROOT_CERTIFICATE)
  make_certificate(root -addext basicConstraints=critical,CA:TRUE -addext keyUsage=critical,keyCertSign)
  make_certificate(server -CA root.pem -CAkey root.key -addext extendedKeyUsage=serverAuth
                   -addext subjectAltName=IP:${TRUSTED_HOST},IP:127.0.0.1,DNS:localhost)
  set(ROOT_CERTIFICATE ${FOLDER}/root.pem)
  file(READ ${FOLDER}/server.pem SERVER_CERTIFICATE_PEM)
  file(READ ${FOLDER}/server.key SERVER_KEY_PEM)
endif()
openssl(x509 -in ${ROOT_CERTIFICATE} -outform DER -out root.der)
file(SHA256 ${FOLDER}/root.der ROOT_HASH)
file(READ ${FOLDER}/root.der root HEX)
byte_list(ROOT_BYTES ${root})

foreach(name current previous)
  string(TOUPPER ${name}_RELEASE_KEY key)
  if(NOT ${key})
    make_key(${name} -algorithm RSA -pkeyopt rsa_keygen_bits:4096)
    openssl(pkey -in ${name}.key -pubout -out ${name}.pem)
    set(${key} ${FOLDER}/${name}.pem)
    if(SERVER_KEY_PEM) # else players trust an own root, and no private key goes into their program
      file(READ ${FOLDER}/${name}.key ${key}_PEM)
    endif()
  endif()
  if(NOT ${key}_ID)
    openssl(pkey -pubin -in ${${key}} -outform DER -out ${name}.der)
    file(SHA256 ${FOLDER}/${name}.der ${key}_ID)
  endif()
  require_setting(${key}_ID "0-9a-f" 64)
  openssl(rsa -pubin -in ${${key}} -noout -modulus)
  string(REPLACE "Modulus=" "" modulus ${printed})
  byte_list(${key}_MODULUS ${modulus})
endforeach()

foreach(source deployment.cpp development_keys.cpp)
  configure_file(${CMAKE_CURRENT_LIST_DIR}/${source}.in ${FOLDER}/${source} @ONLY)
  file(TOUCH ${FOLDER}/${source})
endforeach()
