# Compiler, linker and the libraries that come from Debian.

if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE RelWithDebInfo CACHE STRING "" FORCE)
endif()
set(CMAKE_CXX_STANDARD 17)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O2 -g1")

# An installation as a customer has it. Its programs find each other in this folder.
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)
# The programs that only a developer has, such as the one that plays the simulated machine.
set(TOOLS_DIRECTORY ${CMAKE_BINARY_DIR}/tools)

find_program(CCACHE ccache)
if(CCACHE)
  # Paths are taken relative to the checkout, so that a second one in another folder finds the same objects.
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
      CCACHE_SLOPPINESS=time_macros ${CCACHE})
endif()

add_compile_options(-Wall -Wextra -Werror=switch -Wpedantic -Wformat=2 -Wno-format-nonliteral -Wnon-virtual-dtor
                    "-ffile-prefix-map=${CMAKE_SOURCE_DIR}/=")
if(WARNINGS_AS_ERRORS)
  add_compile_options(-Werror)
endif()
if(SANITIZE)
  # Undefined behaviour only raises a signal, and the address sanitizer then says where (see ./test). With a text for each
  # place, every program would start slowly.
  add_compile_options(-fsanitize=address,undefined -fsanitize-undefined-trap-on-error -fno-omit-frame-pointer)
  # GCC wrongly warns about code that the sanitizers add, above all in std::regex.
  add_compile_options($<$<CXX_COMPILER_ID:GNU>:-Wno-maybe-uninitialized>)
  add_link_options(-fsanitize=address,undefined)
endif()
if(FUZZ)
  # RapidJSON adds to a null pointer, which does no harm.
  add_compile_options(-fsanitize=fuzzer-no-link -fno-sanitize=pointer-overflow)
endif()
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

find_package(Threads REQUIRED)
find_package(OpenSSL REQUIRED)
find_package(liblzf REQUIRED)
find_package(SQLite3 REQUIRED)
find_package(Boost 1.74 REQUIRED)
find_package(Qt5 5.15 REQUIRED COMPONENTS Core Network Svg Test WebSockets Widgets)
find_package(Catch2 2.13 REQUIRED)
find_package(benchmark REQUIRED)
find_package(spdlog REQUIRED)
find_package(CURL REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(LIBDW REQUIRED IMPORTED_TARGET libdw)
pkg_check_modules(PIXMAN REQUIRED IMPORTED_TARGET pixman-1)
