quillmark_bench(numbers LINK units)
