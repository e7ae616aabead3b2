#!/usr/bin/env python3
"""Checks the GNSS points of a project with other programs than ours.

    compare_project.py FOLDER/NAME EPSG:26911 [TraceGPS.txt ANTENNA_HEIGHT]

The table is read by ogr2ogr, the positions of the raw data file are converted by cs2cs. With a trace of the port, the last
measured point's mean is computed again from the sentences themselves.
"""
import json
import math
import re
import subprocess
import sys


def table(path):
    features = subprocess.run(["ogr2ogr", "-f", "GeoJSON", "/vsistdout/", path], capture_output=True, text=True, check=True)
    return {f["properties"]["NAME"]: f["properties"] for f in json.loads(features.stdout)["features"]}


def fields(line, *names):
    return [float(re.search(name + r"\s*(-?[\d.]+)", line).group(1)) for name in names]


def radians(packed):
    """92.51447 is 92 degrees 51 minutes 44.7 seconds."""
    degrees, minutes = divmod(round(packed * 100000), 100000)
    minutes, seconds = divmod(minutes, 1000)
    return math.radians(degrees + minutes / 60 + seconds / 36000)


def compare_points(project, system):
    stored = table(project + ".dbf")
    position = offset = None
    worst = count = 0
    for line in open(project + ".raw", encoding="latin-1"):
        if line.startswith("EP,"):
            position, offset = fields(line, "LA", "LN", "HT"), None
        elif line.startswith("GO,"):
            offset = fields(line, "AZ", "ZE", "SD")
        elif line.startswith("GS,") and position:
            name = re.search("PN([^,]+)", line).group(1)
            grid = subprocess.run(["cs2cs", "-f", "%.6f", "EPSG:4326", system], input="%.11f %.11f %.4f" % tuple(position),
                                  capture_output=True, text=True, check=True).stdout.split()
            east, north, height = map(float, grid)
            if offset:
                azimuth, zenith, slope = radians(offset[0]), radians(offset[1]), offset[2]
                east += slope * math.sin(zenith) * math.sin(azimuth)
                north += slope * math.sin(zenith) * math.cos(azimuth)
                height += slope * math.cos(zenith)
            point = stored[name]
            worst = max(worst, abs(east - point["EAST"]), abs(north - point["NORTH"]), abs(height - point["ELEVATION"]))
            count += 1
    print(f"{count} points, table and records differ by {worst * 1000:.3f} mm at most")
    return worst < 0.001


def epochs_of(trace, antenna_height):
    epochs = {}
    for line in open(trace, errors="replace"):
        gga = re.search(r"\$G.GGA,([\d.]+),(\d\d)([\d.]+),([NS]),(\d{3})([\d.]+),([EW]),\d+,\d+,[\d.]+,([-\d.]+),M,([-\d.]+)", line)
        if gga:
            latitude = (int(gga[2]) + float(gga[3]) / 60) * (-1 if gga[4] == "S" else 1)
            longitude = (int(gga[5]) + float(gga[6]) / 60) * (-1 if gga[7] == "W" else 1)
            epochs.setdefault(gga[1], {})["place"] = (latitude, longitude, float(gga[8]) + float(gga[9]) - antenna_height)
        gst = re.search(r"\$G.GST,([\d.]+),[^,]*,[^,]*,[^,]*,[^,]*,([\d.]+),([\d.]+),([\d.]+)", line)
        if gst:
            epochs.setdefault(gst[1], {})["sigma"] = [float(sigma) for sigma in gst.groups()[1:]]
    return [epochs[time] for time in sorted(epochs) if len(epochs[time]) == 2]


def compare_mean(project, trace, antenna_height):
    lines = open(project + ".raw", encoding="latin-1").read().splitlines()
    last = max(i for i, line in enumerate(lines) if line.startswith("EP,"))
    stored = fields(lines[last], "LA", "LN", "HT")
    wanted = int(re.search(r"Obs=(\d+)", [line for line in lines[:last] if "Statistics RT" in line][-1]).group(1))
    metres = (111000, 111000 * math.cos(math.radians(stored[0])), 1)
    epochs = epochs_of(trace, antenna_height)
    misfits = []
    for first in range(len(epochs) - wanted + 1):
        taken = epochs[first:first + wanted]
        mean = [sum(e["place"][k] / e["sigma"][k] ** 2 for e in taken) / sum(1 / e["sigma"][k] ** 2 for e in taken) for k in range(3)]
        misfits.append(max(abs(mean[k] - stored[k]) * metres[k] for k in range(3)))
    print(f"mean of {wanted} epochs differs by {min(misfits) * 1000:.3f} mm")
    return min(misfits) < 0.001


if __name__ == "__main__":
    if len(sys.argv) not in (3, 5):
        sys.exit(__doc__)
    isEqual = compare_points(sys.argv[1], sys.argv[2])
    if len(sys.argv) == 5:
        isEqual = compare_mean(sys.argv[1], sys.argv[3], float(sys.argv[4])) and isEqual
    sys.exit(0 if isEqual else 1)
