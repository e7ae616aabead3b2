#!/usr/bin/env python3
"""compare_recording.py RECEIVERPOSITIONS sbf|oem FILE: reads the positions of a recording by itself and compares them
with those of the drivers' parsers. Leap seconds come from the time zone database."""
import binascii
import datetime
import math
import re
import struct
import subprocess
import sys
import zlib

GPS_ORIGIN = datetime.datetime(1980, 1, 6)
NTP_ORIGIN = datetime.datetime(1900, 1, 1)
TAI_AHEAD_OF_GPS = 19


def utc(week, seconds):
    time = GPS_ORIGIN + datetime.timedelta(weeks=week, seconds=int(seconds))
    with open("/usr/share/zoneinfo/leap-seconds.list") as leaps:
        rows = [line.split() for line in leaps if line[0].isdigit()]
    ahead = max(int(row[1]) for row in rows if NTP_ORIGIN + datetime.timedelta(seconds=int(row[0])) <= time)
    return (time - datetime.timedelta(seconds=ahead - TAI_AHEAD_OF_GPS)).isoformat() + "Z"


def oem_crc(data):
    return zlib.crc32(data, 0xFFFFFFFF) ^ 0xFFFFFFFF


def sbf_positions(data):
    for start in (found.start() for found in re.finditer(rb"\$@", data[:-8])):
        crc, number, length = struct.unpack_from("<HHH", data, start + 2)
        if number & 0x1FFF == 4007 and binascii.crc_hqx(data[start + 4:start + length], 0) == crc:
            ms, week, mode, _, latitude, longitude, height = struct.unpack_from("<IHBBddd", data, start + 8)
            if mode & 15:
                yield utc(week, ms / 1000), math.degrees(latitude), math.degrees(longitude), height


def oem_positions(data):
    for found in re.finditer(rb"#(BESTPOSA,[^*]*)\*([0-9a-f]{8})|\xaa\x44\x12\x1c\x2a\x00", data):
        if found[1]:
            header, body = (part.split(",") for part in found[1].decode().split(";"))
            if oem_crc(found[1]) == int(found[2], 16) and body[0] == "SOL_COMPUTED":
                yield utc(int(header[5]), float(header[6])), float(body[2]), float(body[3]), float(body[4]) + float(body[5])
            continue
        log = data[found.start():found.start() + 104]
        status, _, latitude, longitude, height, undulation = struct.unpack_from("<IIdddf", log, 28)
        week, ms = struct.unpack_from("<HI", log, 14)
        if oem_crc(log) == 0 and status == 0:
            yield utc(week, ms / 1000), latitude, longitude, height + undulation


tool, kind, path = sys.argv[1:]
with open(path, "rb") as recording:
    expected = ["%s %.10f %.10f %.4f" % row for row in (sbf_positions if kind == "sbf" else oem_positions)(recording.read())]
read = subprocess.run([tool, kind, path], check=True, capture_output=True, text=True).stdout.splitlines()
print(len(expected), "positions here,", len(read), "by the parser:", "equal" if read == expected else "DIFFERENT")
sys.exit(read != expected)
