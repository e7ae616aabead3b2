quillmark_bench(numbers LINK uikit)
