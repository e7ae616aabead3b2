quillmark_fuzzer(nvb LINK surface)
