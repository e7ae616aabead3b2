quillmark_bench(codes LINK program_hand)
