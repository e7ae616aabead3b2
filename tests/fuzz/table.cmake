quillmark_fuzzer(table LINK coding)
