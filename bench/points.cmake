quillmark_bench(points LINK exchange project)
