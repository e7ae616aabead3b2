quillmark_bench(stakescreen LINK program_hand)
