quillmark_bench(stakeout LINK survey_stakeout)
