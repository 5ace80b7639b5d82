set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set_property(GLOBAL PROPERTY USE_FOLDERS ON)

option(VH_TESTS "build the tests" ON)
option(VH_BENCH "build the benchmarks" ON)
option(VH_FUZZ "build the fuzz targets (clang only)" OFF)
option(VH_CORE_ONLY "build only platform, data and simulation with a few tests; needs no library but zlib" OFF)
option(VH_PCH "share one precompiled header" ON)
option(VH_UNITY "compile up to eight sources of a folder in one step: quicker as a whole, slower after a change" OFF)
# The presets set it for developers. Whoever only wants to play may have a compiler that warns of more.
option(VH_WERROR "treat warnings as errors" OFF)
set(VH_SANITIZE "" CACHE STRING "sanitizers for every target, as in -fsanitize=")

# -O2: g++ 12 reports false -Wrestrict findings at -O3.
set(CMAKE_CXX_FLAGS_RELEASE "-O2")
set(CMAKE_C_FLAGS_RELEASE "-O2")

# Peers must agree to the last bit, so a multiply and an add may never be fused. Set for every target,
# because a precompiled header can be shared only between equal code generation options.
add_compile_options(-ffp-contract=off -Wall -Wextra -Wshadow -Wimplicit-fallthrough
                    $<$<COMPILE_LANGUAGE:CXX>:-Wnon-virtual-dtor>)
# SDL asks for this, and a precompiled header is refused where its definitions differ.
add_compile_definitions(_REENTRANT)
# Worlds of a debug build look once a second for records that contradict each other.
add_compile_definitions($<$<CONFIG:Debug>:VH_CHECK>)
if(VH_WERROR)
  add_compile_options(-Werror)
endif()

if(VH_SANITIZE)
  # Without no-recover the undefined-behaviour sanitizer prints its findings and lets the test pass.
  add_compile_options(-fsanitize=${VH_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer -O1 -g1)
  add_link_options(-fsanitize=${VH_SANITIZE})
  # An index past a vector's size but within its capacity is invisible to the address sanitizer.
  add_compile_definitions(_GLIBCXX_ASSERTIONS)
endif()

# Sixty libraries that nobody takes elsewhere: an index and the names of their objects will do.
set(CMAKE_CXX_ARCHIVE_CREATE "<CMAKE_AR> qcsT <TARGET> <OBJECTS>")
set(CMAKE_CXX_ARCHIVE_FINISH "")

find_program(VH_CCACHE ccache)
if(VH_CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env
      CCACHE_SLOPPINESS=pch_defines,time_macros
      CCACHE_BASEDIR=${CMAKE_SOURCE_DIR}
      CCACHE_NOHASHDIR=1
      ${VH_CCACHE})
endif()
find_program(VH_MOLD mold)
if(VH_MOLD AND NOT VH_FUZZ AND NOT WIN32)
  add_link_options(-fuse-ld=mold)
endif()
