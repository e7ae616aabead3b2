quillmark_bench(landxml LINK document EXPAT::EXPAT)
