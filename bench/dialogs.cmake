quillmark_bench(dialogs LINK gallery_screens)
