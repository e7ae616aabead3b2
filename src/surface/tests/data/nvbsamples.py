"""Writes the sample files beside this script: a kite with its long diagonal as a break line and a small grid, in all
three versions of the format and both byte orders. It shares nothing with the program's reader."""
import os
import struct

POINTS = [(0, 0, 0), (10, -2, 4), (20, 0, 0), (10, 2, 4)]
LISTS = [[1, 2, 3], [2, 0], [3, 0, 1], [0, 2]]
NULL = struct.unpack("<f", struct.pack("<I", 0xFF000000))[0]
SIZES = {0x0A000B05: 220, 0x0A000B14: 196, 0x0A000B04: 172}


def sample(version, order, filler):
    def pack(form, *values):
        return struct.pack(order + form, *values)

    start = pack("I", version | 0x00800000) + b"?" * 64 if filler else pack("I", version)
    start += pack("2I", 1, len(start) + 8)
    blocks = {
        "name": b"Kite.1\0", "description": b"B\xf6schung\0", "layer": b"L" * 40 + b"\0",
        "points": b"".join(pack("3d", *point) for point in POINTS + [(0, 0, 0)]),
        "ends": pack("4I", 3, 5, 8, 10), "neighbours": pack("10I", *sum(LISTS, [])),
        "marks": b"\x11\0", "starts": pack("I", 0), "vertices": pack("2I", 0, 2),
        "grid": pack("6f", 1.5, 2.5, NULL, 4.5, 5.5, 6.5), "statistics": pack("12f", *range(12))}
    if version != 0x0A000B05:
        del blocks["statistics"]
    at, data = {}, b""
    for name, block in blocks.items():
        at[name] = len(start) + SIZES[version] + len(data)
        data += block
    texts = pack("3I", at["name"], at["description"], at["layer"])
    extents = pack("12d", 0, -2, 0, 20, 2, 4, 100, 200, 1.5, 120, 204, 6.5)
    cells = pack("2d2I", 10, 4, 2, 1)
    tin = pack("4I", at["points"], 0, at["ends"], at["neighbours"])
    lines = pack("5I", at["marks"], 2, at["vertices"], 1, at["starts"])
    if version == 0x0A000B05:
        header = (texts + pack("I", 1) + extents + pack("3I", 5, 4, 0) + cells + tin + lines
                  + pack("9I", 0, at["grid"], at["statistics"], 0, 0, 0, 0, 0, 0))
    elif version == 0x0A000B14:
        header = texts + pack("I", 0) + extents + pack("2I", 5, 4) + cells + tin + lines + pack("4I", 0, at["grid"], 1, 0)
    else:
        header = texts + extents + pack("2I", 5, 4) + cells + tin + pack("4I", 0, at["grid"], 1, 0)
    assert len(header) == SIZES[version]
    return start + header + data


for version in SIZES:
    for order, word in (("<", "little"), (">", "big")):
        with open(os.path.join(os.path.dirname(__file__), "kite-%02x-%s.nvb" % (version & 0xFF, word)), "wb") as file:
            file.write(sample(version, order, filler=(version == 0x0A000B14)))
