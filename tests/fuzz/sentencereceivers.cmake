quillmark_fuzzer(sentencereceivers LINK gnss link)
