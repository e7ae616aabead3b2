quillmark_bench(mapfollow LINK mapview_ui)
