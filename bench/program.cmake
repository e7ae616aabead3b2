quillmark_bench(program LINK program_hand)
target_sources(bench_program_code PRIVATE day.cpp)
add_dependencies(bench_program quillmark)
# ./test runs it to see what grows faster than the job.
set_target_properties(bench_program PROPERTIES EXCLUDE_FROM_ALL FALSE)
add_test(NAME growth COMMAND bench_program growth)
set_tests_properties(growth PROPERTIES TIMEOUT 1800)
target_compile_definitions(bench_program_code PRIVATE PROGRAM_PATH="$<TARGET_FILE:quillmark>")
