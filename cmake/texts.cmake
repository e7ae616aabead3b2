# The text tables under resources/text/en become one header of names a table (text_gnss.h for gnss.tsv)
# and the base text library that is linked into the program. Every other folder there, such as resources/text/de,
# becomes a language library beside the program: languages/de.lang.
add_executable(textpack ${CMAKE_SOURCE_DIR}/tools/textpack.cpp)
set_target_properties(textpack PROPERTIES AUTOMOC OFF)

set(TEXT_DIR ${CMAKE_BINARY_DIR}/texts)
set(LANGUAGE_DIR ${CMAKE_BINARY_DIR}/languages)
file(MAKE_DIRECTORY ${TEXT_DIR} ${LANGUAGE_DIR})
file(GLOB text_tables CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/resources/text/en/*.tsv)
set(text_headers)
foreach(table ${text_tables})
    get_filename_component(room ${table} NAME_WE)
    list(APPEND text_headers ${TEXT_DIR}/text_${room}.h)
endforeach()
add_custom_command(OUTPUT ${text_headers} ${TEXT_DIR}/base_texts.cpp
    COMMAND textpack ${PROJECT_VERSION} ${TEXT_DIR} ${text_tables}
    DEPENDS textpack ${text_tables} COMMENT "Packing the texts" VERBATIM)

set(language_libraries)
file(GLOB translated CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/resources/text/*/*.tsv)
list(REMOVE_ITEM translated ${text_tables})
set(languages ${translated})
list(TRANSFORM languages REPLACE ".*/([^/]+)/[^/]+$" "\\1")
list(REMOVE_DUPLICATES languages)
foreach(language ${languages})
    set(tables ${translated})
    list(FILTER tables INCLUDE REGEX "/text/${language}/")
    add_custom_command(OUTPUT ${LANGUAGE_DIR}/${language}.lang
        COMMAND textpack ${PROJECT_VERSION} ${LANGUAGE_DIR}/${language}.lang ${tables} -- ${text_tables}
        DEPENDS textpack ${tables} ${text_tables} COMMENT "Packing the texts in ${language}" VERBATIM)
    list(APPEND language_libraries ${LANGUAGE_DIR}/${language}.lang)
endforeach()
add_custom_target(texts ALL DEPENDS ${text_headers} ${TEXT_DIR}/base_texts.cpp ${language_libraries})
