quillmark_bench(totalstation LINK totalstation sim)
target_include_directories(bench_totalstation_code PRIVATE ${CMAKE_SOURCE_DIR}/tests)
