quillmark_bench(figures LINK project)
