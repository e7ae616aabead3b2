# CMake 3.25 does not look for meta objects in a file that is new since the last build; without the time stamp it does.
function(quillmark_look_for_meta_objects target files)
    set(list ${CMAKE_CURRENT_BINARY_DIR}/${target}_files.txt)
    set(known)
    if(EXISTS ${list})
        file(READ ${list} known)
    endif()
    if(NOT "${known}" STREQUAL "${files}")
        file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${target}_autogen/timestamp)
        file(WRITE ${list} "${files}")
    endif()
endfunction()

# quillmark_test(name SOURCES file... LINK target... [WINDOWS]): the program name_test, which ctest runs as `name`
# without a screen. WINDOWS says that it shows widgets.
function(quillmark_test name)
    cmake_parse_arguments(TEST "WINDOWS" "" "SOURCES;LINK" ${ARGN})
    add_executable(${name}_test ${TEST_SOURCES})
    set_target_properties(${name}_test PROPERTIES AUTOMOC OFF) # no test declares a Q_OBJECT; scripts/check looks
    target_link_libraries(${name}_test PRIVATE ${TEST_LINK} Qt6::Test GTest::gmock GTest::gtest)
    target_include_directories(${name}_test PRIVATE ${CMAKE_SOURCE_DIR}/tests)
    target_compile_definitions(${name}_test PRIVATE TEST_DATA="${CMAKE_CURRENT_SOURCE_DIR}/tests/data")
    if(TEST_WINDOWS)
        quillmark_precompile(${name}_test widgets_tests)
    else()
        quillmark_precompile(${name}_test core_tests)
    endif()
    add_test(NAME ${name} COMMAND ${name}_test)
    set(suppressions ${CMAKE_SOURCE_DIR}/tests/support/lsan.supp)
    set_tests_properties(${name} PROPERTIES TIMEOUT 600
        ENVIRONMENT "XDG_CONFIG_HOME=${CMAKE_BINARY_DIR}/test-config;QT_QPA_PLATFORM=offscreen;QT_LOGGING_RULES=qt.qpa.*=false;LSAN_OPTIONS=suppressions=${suppressions};TSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/support/tsan.supp")
endfunction()

# For builds that begin from nothing: the libraries then take two fifths of the processor's time. Afterwards each changed
# source compiles five others with it.
option(QUILLMARK_UNITY "Compile six sources of a library as one" OFF)

# quillmark_module(LINK target... TEST_LINK target...): builds the current folder as one library, named after its path
# below src/ (gnss/ui becomes gnss_ui). Sub-folders without a CMakeLists.txt belong to it; all tests/*.cpp in it become
# one test program. LINK names every module whose headers it includes, TEST_LINK what only the tests need.
function(quillmark_module)
    cmake_parse_arguments(MODULE "" "" "LINK;TEST_LINK" ${ARGN})
    file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
    string(REPLACE "/" "_" module ${path})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp *.h)
    file(GLOB_RECURSE nested RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} */CMakeLists.txt)
    list(FILTER nested INCLUDE REGEX "/")
    list(TRANSFORM nested REPLACE "CMakeLists.txt$" "")
    foreach(folder ${nested})
        list(FILTER sources EXCLUDE REGEX "^${folder}")
    endforeach()
    set(tests ${sources})
    list(FILTER tests INCLUDE REGEX "(^|/)tests/")
    list(FILTER sources EXCLUDE REGEX "(^|/)tests/|^main\\.cpp$")

    add_library(${module} STATIC ${sources})
    target_include_directories(${module} PUBLIC ${CMAKE_SOURCE_DIR}/src)
    quillmark_look_for_meta_objects(${module} "${sources}")
    set_target_properties(${module} PROPERTIES UNITY_BUILD ${QUILLMARK_UNITY} UNITY_BUILD_BATCH_SIZE 6)
    target_link_libraries(${module} PUBLIC ${MODULE_LINK})
    add_dependencies(${module} texts)
    set(windows)
    if(path MATCHES "/ui$")
        set(windows WINDOWS)
        quillmark_precompile(${module} widgets)
    else()
        quillmark_precompile(${module} core)
    endif()

    if(tests)
        if(NOT "tests/main.cpp" IN_LIST tests)
            list(APPEND tests ${CMAKE_SOURCE_DIR}/tests/support/gtest_main.cpp)
        endif()
        quillmark_test(${module} SOURCES ${tests} LINK ${module} ${MODULE_TEST_LINK} ${windows})
    endif()
endfunction()
