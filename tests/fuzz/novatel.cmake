quillmark_fuzzer(novatel LINK gnss link)
