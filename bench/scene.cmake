quillmark_bench(scene LINK kit_scene)
