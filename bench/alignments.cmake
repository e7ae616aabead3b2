quillmark_bench(alignments LINK datamodel)
