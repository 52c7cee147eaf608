# Checks each include against the order in rooms.txt before anything is compiled. ROOMS has the lines of that file, from the
# lowest up.
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/cmake/rooms.txt)
file(STRINGS ${CMAKE_SOURCE_DIR}/cmake/rooms.txt ROOMS REGEX "^[^#]")
list(REVERSE ROOMS)

set(sources)
foreach(folder launchers lib package platform src stand-in tools)
  list(APPEND sources ${CMAKE_SOURCE_DIR}/${folder}/*.cpp ${CMAKE_SOURCE_DIR}/${folder}/*.h)
endforeach()
file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${sources})
set(checked ${CMAKE_BINARY_DIR}/rooms.checked)
set(check ${CMAKE_SOURCE_DIR}/cmake/check-rooms.py)
add_custom_command(OUTPUT ${checked} COMMAND /usr/bin/python3 ${check} COMMAND ${CMAKE_COMMAND} -E touch ${checked}
                   DEPENDS ${check} ${CMAKE_SOURCE_DIR}/cmake/rooms.txt ${sources}
                   COMMENT "Holding the includes to the order of the rooms" VERBATIM)
add_custom_target(rooms ALL DEPENDS ${checked})
