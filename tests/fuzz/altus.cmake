quillmark_fuzzer(altus LINK gnss link)
