quillmark_bench(points LINK app)
