# One folder below src/ is one library, and may use only the layers that it names and those that they need. Layers are
# named from the lowest up. A folder within a layer belongs to it, unless it was named before as a layer of its own.
#
#   qm_layer(rules NEEDS model)
#   qm_layer(server/store NEEDS server/common characters)
#   qm_layer(engine NEEDS base LIBRARIES SDL2::SDL2)
#
# The linker alone lets an include in the wrong direction through, so tools/check_layers.sh holds the includes against
# the list that is written here.
set(QM_LAYER_LIST ${CMAKE_BINARY_DIR}/layers.txt)
file(WRITE ${QM_LAYER_LIST} "")

function(qm_layer name)
  cmake_parse_arguments(LAYER "" "" "NEEDS;LIBRARIES" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${name}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "_main\\.cpp$")
  get_property(earlier GLOBAL PROPERTY QM_LAYERS)
  foreach(layer ${earlier})
    list(FILTER sources EXCLUDE REGEX "/src/${layer}/")
  endforeach()
  set_property(GLOBAL APPEND PROPERTY QM_LAYERS ${name})

  qm_layers_below(below ${LAYER_NEEDS})
  set_property(GLOBAL PROPERTY QM_BELOW_${name} ${below})
  list(JOIN below " " below)
  file(APPEND ${QM_LAYER_LIST} "${name} ${below}\n")

  string(REPLACE "/" "_" target qm_${name})
  add_library(${target} STATIC ${sources})
  target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  qm_use(${target} PUBLIC ${LAYER_NEEDS})
  target_link_libraries(${target} PUBLIC ${LAYER_LIBRARIES})
  qm_precompile(${target} ${LAYER_NEEDS})
endfunction()

# These layers and all that they need.
function(qm_layers_below result)
  set(all ${ARGN})
  foreach(layer ${ARGN})
    get_property(below GLOBAL PROPERTY QM_BELOW_${layer})
    list(APPEND all ${below})
  endforeach()
  list(REMOVE_DUPLICATES all)
  set(${result} ${all} PARENT_SCOPE)
endfunction()

function(qm_use target scope)
  foreach(layer ${ARGN})
    string(REPLACE "/" "_" library qm_${layer})
    target_link_libraries(${target} ${scope} ${library})
  endforeach()
endfunction()

# Headers are precompiled once for all who share them: by the lowest layer, and with the event loop by the client's
# connection. Tests have a third set.
function(qm_precompile target)
  qm_layers_below(below ${ARGN})
  if(target STREQUAL "qm_base")
    target_precompile_headers(qm_base PRIVATE ${PROJECT_SOURCE_DIR}/src/base/precompiled.h)
  elseif(target STREQUAL "qm_net")
    target_precompile_headers(qm_net PRIVATE ${PROJECT_SOURCE_DIR}/src/net/precompiled.h)
  elseif("net" IN_LIST below)
    target_precompile_headers(${target} REUSE_FROM qm_net)
  else()
    target_precompile_headers(${target} REUSE_FROM qm_base)
  endif()
endfunction()

# A program of one file: qm_program(tools/pack_data FROM tools/pack_data.cpp NEEDS base)
function(qm_program path)
  cmake_parse_arguments(PROGRAM "" "FROM" "NEEDS;LIBRARIES" ${ARGN})
  get_filename_component(name ${path} NAME)
  get_filename_component(folder ${path} DIRECTORY)
  add_executable(${name} ${PROJECT_SOURCE_DIR}/${PROGRAM_FROM})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/${folder})
  qm_use(${name} PRIVATE ${PROGRAM_NEEDS})
  target_link_libraries(${name} PRIVATE ${PROGRAM_LIBRARIES})
  qm_precompile(${name} ${PROGRAM_NEEDS})
endfunction()

# The same for one that uses what the tests have: their headers, the checkout, and a server that it may start.
function(qm_test_program path)
  qm_program(${path} ${ARGN})
  get_filename_component(name ${path} NAME)
  target_link_libraries(${name} PRIVATE qm_test_kit)
  add_dependencies(${name} QuillMarrowfenServer)
endfunction()

# The tests of one folder and of those in it: tests/<name>/, run in parallel by ctest, one process for each case.
function(qm_tests name)
  cmake_parse_arguments(TESTS "STARTS_SERVER" "" "NEEDS;LIBRARIES" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${name}/*.cpp)
  string(REPLACE "/" "_" name ${name})
  add_executable(${name}_tests ${sources})
  set_target_properties(${name}_tests PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
  qm_use(${name}_tests PRIVATE ${TESTS_NEEDS})
  target_link_libraries(${name}_tests PRIVATE ${TESTS_LIBRARIES} qm_test_headers GTest::gtest_main)
  target_precompile_headers(${name}_tests REUSE_FROM qm_test_headers)
  if(TESTS_STARTS_SERVER)
    add_dependencies(${name}_tests QuillMarrowfenServer)
  endif()
  gtest_discover_tests(${name}_tests TEST_PREFIX "${name}." DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 300)
endfunction()
