quillmark_bench(figures LINK app)
