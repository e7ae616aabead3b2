quillmark_bench(project LINK project)
