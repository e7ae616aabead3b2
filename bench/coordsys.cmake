quillmark_bench(coordsys LINK coordsys)
