quillmark_bench(cogo LINK program_hand)
target_include_directories(bench_cogo PRIVATE ${CMAKE_SOURCE_DIR}/tests/program)
