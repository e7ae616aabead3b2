quillmark_bench(project LINK app)
