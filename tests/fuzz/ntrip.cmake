quillmark_fuzzer(ntrip LINK gnss)
