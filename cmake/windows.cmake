# What a build for Windows has other than Debian's packages would give: static libraries, so that a player gets one file
# that needs nothing but Windows. tools/windows/libraries.sh makes them.
enable_language(RC)
add_compile_definitions(_WIN32_WINNT=0x0A00 UNICODE)
# GCC links what clang has compiled, since it knows its own libraries. Both have one function of the standard library.
set(CMAKE_CXX_LINK_EXECUTABLE "x86_64-w64-mingw32-g++-posix <LINK_FLAGS> <OBJECTS> -o <TARGET> <LINK_LIBRARIES>")
add_link_options(-static -mwindows -Wl,--allow-multiple-definition)

function(qm_static_library name)
  find_library(QM_${name}_FILE ${name} REQUIRED)
  add_library(${name} INTERFACE IMPORTED GLOBAL)
  target_link_libraries(${name} INTERFACE ${QM_${name}_FILE} ${ARGN})
endfunction()
qm_static_library(SDL2 winmm imm32 setupapi version ole32 oleaut32 uuid gdi32 user32 shell32 advapi32)
qm_static_library(webp)
qm_static_library(webpdemux webp)
qm_static_library(SDL2_image webpdemux SDL2)
qm_static_library(SDL2_mixer SDL2)
qm_static_library(freetype ZLIB::ZLIB)
qm_static_library(SDL2_ttf freetype SDL2)
qm_static_library(epoxy opengl32)

find_path(QM_BOOST_HEADERS boost/json.hpp REQUIRED)
add_library(Boost::headers INTERFACE IMPORTED GLOBAL)
target_include_directories(Boost::headers INTERFACE ${QM_BOOST_HEADERS})
target_link_libraries(Boost::headers INTERFACE ws2_32 mswsock)
set_property(TARGET OpenSSL::Crypto APPEND PROPERTY INTERFACE_LINK_LIBRARIES ws2_32 crypt32)
