quillmark_fuzzer(landxml LINK document)
