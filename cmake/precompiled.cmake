# Most of a compiler run goes into the same Qt and standard headers, so they are compiled once for all targets.
# There are four sets, put together from the lists in cmake/precompiled/. They hold none of our own headers: those
# change, and a changed set would build everything anew.
option(QUILLMARK_PRECOMPILE "Use the shared precompiled headers" ON)

function(quillmark_precompiled_set name)
    cmake_parse_arguments(SET "" "" "LISTS;LINK" ${ARGN})
    set(source ${CMAKE_BINARY_DIR}/precompiled/${name}.cpp)
    file(CONFIGURE OUTPUT ${source} CONTENT "")
    add_library(precompiled_${name} OBJECT EXCLUDE_FROM_ALL ${source})
    set_target_properties(precompiled_${name} PROPERTIES AUTOMOC OFF)
    target_link_libraries(precompiled_${name} PRIVATE ${SET_LINK})
    foreach(list ${SET_LISTS})
        set(path ${CMAKE_SOURCE_DIR}/cmake/precompiled/${list}.txt)
        set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${path})
        file(STRINGS ${path} headers)
        list(TRANSFORM headers REPLACE "(.+)" "<\\1>")
        target_precompile_headers(precompiled_${name} PRIVATE ${headers})
    endforeach()
endfunction()

if(QUILLMARK_PRECOMPILE)
    quillmark_precompiled_set(core LISTS core LINK Qt6::Core)
    quillmark_precompiled_set(widgets LISTS core widgets LINK Qt6::Widgets)
    quillmark_precompiled_set(core_tests LISTS core tests LINK Qt6::Core GTest::gmock)
    quillmark_precompiled_set(widgets_tests LISTS core widgets tests LINK Qt6::Widgets GTest::gmock)
endif()

# quillmark_precompile(target set): the set is core, widgets, core_tests or widgets_tests.
function(quillmark_precompile target set)
    if(QUILLMARK_PRECOMPILE)
        target_precompile_headers(${target} REUSE_FROM precompiled_${set})
    endif()
endfunction()
