# The text tables under resources/text/en become one header of names a table (text_gnss.h for gnss.tsv)
# and the base text library that is linked into the program.
add_executable(textpack ${CMAKE_SOURCE_DIR}/tools/textpack.cpp)
set_target_properties(textpack PROPERTIES AUTOMOC OFF)

set(TEXT_DIR ${CMAKE_BINARY_DIR}/texts)
file(MAKE_DIRECTORY ${TEXT_DIR})
file(GLOB text_tables CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/resources/text/en/*.tsv)
set(text_headers)
foreach(table ${text_tables})
    get_filename_component(room ${table} NAME_WE)
    list(APPEND text_headers ${TEXT_DIR}/text_${room}.h)
endforeach()
add_custom_command(OUTPUT ${text_headers} ${TEXT_DIR}/base_texts.cpp
    COMMAND textpack ${TEXT_DIR} ${text_tables}
    DEPENDS textpack ${text_tables} COMMENT "Packing the texts" VERBATIM)
add_custom_target(texts DEPENDS ${text_headers} ${TEXT_DIR}/base_texts.cpp)
