# Builds the Windows programs on Debian, with mingw-w64. Wine runs what the tests build.
set(CMAKE_SYSTEM_NAME Windows)
set(CMAKE_SYSTEM_PROCESSOR x86_64)
set(CMAKE_C_COMPILER x86_64-w64-mingw32-gcc-posix)
set(CMAKE_CXX_COMPILER x86_64-w64-mingw32-g++-posix)
set(CMAKE_RC_COMPILER x86_64-w64-mingw32-windres)
set(CMAKE_CROSSCOMPILING_EMULATOR wine)

# scripts/windows-libraries.sh installs into this folder.
cmake_path(SET VH_WINDOWS_LIBRARIES NORMALIZE ${CMAKE_CURRENT_LIST_DIR}/../build/windows-libraries)
file(REAL_PATH ${VH_WINDOWS_LIBRARIES} VH_WINDOWS_LIBRARIES)
set(CMAKE_FIND_ROOT_PATH ${VH_WINDOWS_LIBRARIES} /usr/x86_64-w64-mingw32)
set(CMAKE_FIND_ROOT_PATH_MODE_PROGRAM NEVER)
set(CMAKE_FIND_ROOT_PATH_MODE_LIBRARY ONLY)
set(CMAKE_FIND_ROOT_PATH_MODE_INCLUDE ONLY)
set(CMAKE_FIND_ROOT_PATH_MODE_PACKAGE ONLY)
set(ENV{PKG_CONFIG_LIBDIR} ${VH_WINDOWS_LIBRARIES}/lib/pkgconfig)
# Named for every file, so that the objects are the same with these libraries and without them.
set(CMAKE_CXX_STANDARD_INCLUDE_DIRECTORIES ${VH_WINDOWS_LIBRARIES}/include)

# Everything is linked in, also the compiler's own libraries: a program is one file that needs only Windows.
# Threads get the 8 MiB of stack that they have on Linux.
set(CMAKE_EXE_LINKER_FLAGS_INIT "-static -Wl,--stack,0x800000")
set(PKG_CONFIG_ARGN --static)
set(OPENSSL_USE_STATIC_LIBS ON)
set(ZLIB_USE_STATIC_LIBS ON)
