quillmark_bench(exchange LINK exchange)
