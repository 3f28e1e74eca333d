# How modules, their tests and their benchmarks are declared. Every .cpp below the folder belongs to it, without a list.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib)

option(LUMEDRA_WARNINGS_AS_ERRORS "A warning fails the build" OFF)
set(LUMEDRA_SANITIZERS "" CACHE STRING "Sanitizers to build with, as in -fsanitize=")

file(RELATIVE_PATH source_from_binary ${CMAKE_BINARY_DIR} ${CMAKE_SOURCE_DIR})
add_compile_options(-Wall -Wextra -Wno-missing-field-initializers
  # Source paths in log lines and exceptions are told from the project's folder, also where ccache made them relative.
  -ffile-prefix-map=${CMAKE_SOURCE_DIR}/= -fmacro-prefix-map=${source_from_binary}=)
if(CMAKE_BUILD_TYPE STREQUAL Release)
  # Where a text is put in front of a string, GCC 12 takes it for an overflow.
  add_compile_options(-Wno-array-bounds -Wno-restrict -Wno-stringop-overflow)
endif()
if(LUMEDRA_WARNINGS_AS_ERRORS)
  add_compile_options(-Werror)
endif()
if(LUMEDRA_SANITIZERS)
  # With sanitizers the compiler takes whole standard classes for uninitialized.
  add_compile_options(-fsanitize=${LUMEDRA_SANITIZERS} -fno-omit-frame-pointer -fno-sanitize-recover=undefined
    $<$<CXX_COMPILER_ID:GNU>:-Wno-maybe-uninitialized>)
  add_link_options(-fsanitize=${LUMEDRA_SANITIZERS})
endif()

set(LUMEDRA_STANDARD_HEADERS
  <algorithm> <array> <atomic> <cstdint> <functional> <map> <memory> <mutex> <optional> <set> <span> <string>
  <string_view> <utility> <vector>)

function(_lumedra_setup target)
  target_include_directories(${target} PUBLIC ${CMAKE_SOURCE_DIR}/sources)
  target_precompile_headers(${target} PRIVATE ${LUMEDRA_STANDARD_HEADERS})
  # No two builds of a precompiled header are equal to the byte. This text stands for it, so that the cache knows it again.
  file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum "${LUMEDRA_STANDARD_HEADERS}")
endfunction()

# lumedra_module(Name [SHARED | PROGRAM] USES libraries and lower modules...)
function(lumedra_module name)
  cmake_parse_arguments(PARSE_ARGV 1 module "SHARED;PROGRAM" "" "USES")
  file(GLOB_RECURSE files CONFIGURE_DEPENDS *.cpp *.h *.qrc)
  if(module_PROGRAM)
    add_executable(${name} ${files})
  elseif(module_SHARED)
    add_library(${name} SHARED ${files})
  else()
    add_library(${name} STATIC ${files})
  endif()
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
  _lumedra_setup(${name})
  target_link_libraries(${name} PUBLIC ${module_USES})
endfunction()

# Each test gives itself a network. Where the system refuses that, they share the one that is there.
execute_process(COMMAND sh -c "unshare --net true || unshare --user --net true" RESULT_VARIABLE no_networks ERROR_QUIET)
if(no_networks)
  message(NOTICE "This system gives the tests no networks of their own, so they run one after the other.")
  set(test_turns RUN_SERIAL ON)
endif()

# lumedra_tests(Name USES ...): all *.cpp of the folder become one test program, each test a CTest of its own.
# Test programs give themselves a network, a home and a settings store of their own; see tests/Support.
function(lumedra_tests name)
  cmake_parse_arguments(PARSE_ARGV 1 module "" "TIMEOUT" "USES")
  if(NOT module_TIMEOUT)
    set(module_TIMEOUT 300)
  endif()
  file(GLOB_RECURSE files CONFIGURE_DEPENDS *.cpp *.h)
  add_executable(${name} ${files})
  _lumedra_setup(${name})
  target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/tests)
  target_link_libraries(${name} PRIVATE ${module_USES} TestSupport)
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
    TEST_PREFIX "${name}." PROPERTIES TIMEOUT ${module_TIMEOUT} ${test_turns})
endfunction()

# lumedra_benchmarks(Name USES ...): all *.cpp of the folder become one Google Benchmark program.
function(lumedra_benchmarks name)
  cmake_parse_arguments(PARSE_ARGV 1 module "" "" "USES")
  file(GLOB_RECURSE files CONFIGURE_DEPENDS *.cpp *.h)
  add_executable(${name} ${files})
  _lumedra_setup(${name})
  target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/tests)
  # The benchmarks' main comes before the one of TestSupport, whose sandbox they may use.
  target_link_libraries(${name} PRIVATE benchmark::benchmark_main benchmark::benchmark ${module_USES})
endfunction()
include(GoogleTest)
