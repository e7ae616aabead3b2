quillmark_bench(table LINK kit_table)
