quillmark_fuzzer(coding LINK coding)
