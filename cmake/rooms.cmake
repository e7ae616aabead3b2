# quillmark_room(LINK target...): builds the current folder as one library, named after its path below src/
# (gnss/ui becomes gnss_ui). Sources and headers lie in the folder itself; tests/*.cpp become one test program.
# TEST_LINK names what only the tests need.
function(quillmark_room)
    cmake_parse_arguments(ROOM "" "" "LINK;TEST_LINK" ${ARGN})
    file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
    string(REPLACE "/" "_" room ${path})
    file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
    list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
    add_library(${room} STATIC ${sources})
    target_include_directories(${room} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR})
    target_link_libraries(${room} PUBLIC ${ROOM_LINK})
    add_dependencies(${room} texts)

    file(GLOB tests CONFIGURE_DEPENDS tests/*.cpp tests/*.h)
    if(tests)
        add_executable(${room}_test ${tests})
        target_link_libraries(${room}_test PRIVATE ${room} ${ROOM_TEST_LINK} Qt6::Test GTest::gmock GTest::gtest)
        if(NOT "${tests}" MATCHES "/tests/main\\.cpp")
            target_sources(${room}_test PRIVATE ${CMAKE_SOURCE_DIR}/tests/support/gtest_main.cpp)
        endif()
        target_compile_definitions(${room}_test PRIVATE TEST_DATA="${CMAKE_CURRENT_SOURCE_DIR}/tests/data")
        add_test(NAME ${room} COMMAND ${room}_test)
        set_tests_properties(${room} PROPERTIES TIMEOUT 600
            ENVIRONMENT "QT_QPA_PLATFORM=offscreen;QT_LOGGING_RULES=qt.qpa.*=false;LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/support/lsan.supp")
    endif()
endfunction()
