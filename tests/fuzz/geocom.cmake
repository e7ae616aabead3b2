quillmark_fuzzer(geocom LINK totalstation link)
