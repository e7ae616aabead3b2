quillmark_bench(maplabels LINK mapview)
