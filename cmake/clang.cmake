# The clang that tools/steps.sh installs: on Debian 12 the newer one beside the system's own.
find_program(QM_CLANG NAMES clang++-16 clang++ REQUIRED)
set(CMAKE_CXX_COMPILER ${QM_CLANG})
