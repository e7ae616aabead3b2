quillmark_bench(gnss LINK gnss sim)
