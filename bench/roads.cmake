quillmark_bench(roads LINK survey_roads mapview)
