quillmark_fuzzer(packetreceivers LINK gnss)
