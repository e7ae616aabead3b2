quillmark_bench(pointtable LINK datamodel)
