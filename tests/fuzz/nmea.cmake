quillmark_fuzzer(nmea LINK gnss link)
