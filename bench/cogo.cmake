quillmark_bench(cogo LINK program_hand)
target_include_directories(bench_cogo_code PRIVATE ${CMAKE_SOURCE_DIR}/tests/program)
