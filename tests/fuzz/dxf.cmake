quillmark_fuzzer(dxf LINK exchange)
