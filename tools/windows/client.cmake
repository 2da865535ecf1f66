# The client itself is compiled by clang, which takes half the time, and linked by GCC, whose standard library it uses.
include(${CMAKE_CURRENT_LIST_DIR}/toolchain.cmake)
include(${CMAKE_CURRENT_LIST_DIR}/../../cmake/clang.cmake)
set(CMAKE_CXX_COMPILER_TARGET x86_64-w64-mingw32)
file(GLOB QM_STANDARD_HEADERS /usr/lib/gcc/x86_64-w64-mingw32/*-posix/include/c++)
set(CMAKE_CXX_FLAGS_INIT "-nostdinc++ -isystem ${QM_STANDARD_HEADERS} -isystem ${QM_STANDARD_HEADERS}/x86_64-w64-mingw32 -femulated-tls")
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -DNDEBUG" CACHE STRING "")
set(CMAKE_TRY_COMPILE_TARGET_TYPE STATIC_LIBRARY)
