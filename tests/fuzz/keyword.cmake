quillmark_fuzzer(keyword LINK gnss link)
