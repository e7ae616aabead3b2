quillmark_bench(receivers LINK gnss sim)
