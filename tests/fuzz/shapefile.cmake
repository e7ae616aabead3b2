quillmark_fuzzer(shapefile LINK exchange)
