quillmark_bench(corrections LINK gnss sim)
