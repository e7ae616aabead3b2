quillmark_fuzzer(stations LINK totalstation link)
