# Most of a compiler run goes into the same Qt and standard headers, so they are compiled once for all targets.
# There are four sets, put together from the lists in cmake/precompiled/. They hold none of our own headers: those
# change, and a changed set would build everything anew.
#
# The presets choose clang, because it keeps the templates of a set instantiated; g++ does that anew for each file.
# CMake's own precompiled headers are not used: they hold the checkout's path, so that no two checkouts could share a
# compiler cache.
include(CMakeDependentOption)
cmake_dependent_option(QUILLMARK_PRECOMPILE "Use the shared precompiled headers" ON
    "CMAKE_CXX_COMPILER_ID STREQUAL Clang" OFF)

# Optimising the tests' own code would take longer than running it.
function(quillmark_options_of_set target set)
    if(set MATCHES "_tests$")
        target_compile_options(${target} PRIVATE -O0)
    endif()
endfunction()

function(quillmark_precompiled_set name)
    cmake_parse_arguments(SET "" "" "LISTS;LINK" ${ARGN})
    set(folder ${CMAKE_BINARY_DIR}/precompiled)
    # Never built; it gathers the options that the libraries of the set ask for.
    set(model precompiled_${name}_options)
    file(CONFIGURE OUTPUT ${folder}/empty.cpp CONTENT "")
    add_library(${model} OBJECT EXCLUDE_FROM_ALL ${folder}/empty.cpp)
    set_target_properties(${model} PROPERTIES AUTOMOC OFF)
    target_link_libraries(${model} PRIVATE ${SET_LINK})
    quillmark_options_of_set(${model} ${name})

    set(includes)
    foreach(list ${SET_LISTS})
        set(path ${CMAKE_SOURCE_DIR}/cmake/precompiled/${list}.txt)
        set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${path})
        file(STRINGS ${path} headers)
        list(TRANSFORM headers PREPEND "-include;")
        list(APPEND includes ${headers})
    endforeach()
    string(TOUPPER "${CMAKE_BUILD_TYPE}" type)
    separate_arguments(flags UNIX_COMMAND "${CMAKE_CXX_FLAGS} ${CMAKE_CXX_FLAGS_${type}}")
    set(folders "$<FILTER:$<TARGET_PROPERTY:${model},INCLUDE_DIRECTORIES>,EXCLUDE,^/usr/include$>")
    add_custom_command(OUTPUT ${folder}/${name}.pch
        COMMAND ${CMAKE_CXX_COMPILER} -std=c++${CMAKE_CXX_STANDARD} ${flags} "$<TARGET_PROPERTY:${model},COMPILE_OPTIONS>"
            "-D$<JOIN:$<TARGET_PROPERTY:${model},COMPILE_DEFINITIONS>,;-D>" "-isystem$<JOIN:${folders},;-isystem>"
            -fdebug-compilation-dir=. -fpch-instantiate-templates -Xclang -fno-pch-timestamp ${includes}
            -x c++-header ${NEUTRAL_HEADER} -o precompiled/${name}.pch -MD -MF precompiled/${name}.d
        DEPFILE ${folder}/${name}.d COMMENT "Precompiling the headers of ${name}" COMMAND_EXPAND_LISTS VERBATIM)
    add_custom_target(precompiled_${name} DEPENDS ${folder}/${name}.pch)
endfunction()

if(QUILLMARK_PRECOMPILE)
    find_file(NEUTRAL_HEADER stdc-predef.h REQUIRED) # clang wants a file to compile; this one lies in no checkout
    quillmark_precompiled_set(core LISTS core LINK Qt6::Core)
    quillmark_precompiled_set(widgets LISTS core widgets LINK Qt6::Widgets)
    quillmark_precompiled_set(core_tests LISTS core tests LINK Qt6::Core GTest::gmock)
    quillmark_precompiled_set(widgets_tests LISTS core widgets tests LINK Qt6::Widgets GTest::gmock)
endif()

# quillmark_precompile(target set): the set is core, widgets, core_tests or widgets_tests.
function(quillmark_precompile target set)
    quillmark_options_of_set(${target} ${set})
    if(QUILLMARK_PRECOMPILE)
        target_compile_options(${target} PRIVATE "SHELL:-include-pch precompiled/${set}.pch")
        add_dependencies(${target} precompiled_${set})
    endif()
endfunction()

# Qt compiles a module's resources in targets of their own, which take over its options but not what it waits for.
function(quillmark_resources_wait_in folder)
    get_property(targets DIRECTORY ${folder} PROPERTY BUILDSYSTEM_TARGETS)
    list(FILTER targets INCLUDE REGEX "_resources_[0-9]+$")
    if(QUILLMARK_PRECOMPILE)
        foreach(target ${targets})
            add_dependencies(${target} precompiled_core precompiled_widgets)
        endforeach()
    endif()
endfunction()
