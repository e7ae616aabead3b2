quillmark_bench(program LINK program_hand)
target_sources(bench_program_code PRIVATE day.cpp)
add_dependencies(bench_program quillmark)
target_compile_definitions(bench_program_code PRIVATE PROGRAM_PATH="$<TARGET_FILE:quillmark>")
