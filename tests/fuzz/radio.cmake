quillmark_fuzzer(radio LINK gnss)
