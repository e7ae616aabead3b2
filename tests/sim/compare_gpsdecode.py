#!/usr/bin/env python3
"""Compares our NMEA decoder with gpsdecode (Debian package gpsd-tools) on recordings.

compare_gpsdecode.py path/to/nmeastates recording...
For each position of gpsdecode there must be one of ours with the same time and place (the day may differ, since
gpsdecode moves old recordings by 1024 weeks); standard deviations must be
those of its GST report, and satellites in view and in use those of its last sky report of that epoch.

What differs in gpsd's own recordings, and why:
positions  gpsd also takes them from RMC, GLL and $PASHR; we take them from GGA, with a valid check value, alone.
heights    where GGA has no geoid separation, gpsd takes one from a model of its own.
skies      a cycle that is incomplete (a lost sentence, the recording's beginning) counts for gpsd, not for us;
           satellites of Galileo and BeiDou above 32 it takes for SBAS; it doesn't find the used ones in GSA sentences
           with a system's number; and where GSV comes before GSA, the used ones can be those of the second before.
"""
import collections
import json
import re
import subprocess
import sys

SYSTEMS = {0: 2, 1: 32, 2: 8, 3: 16, 6: 4}  # gpsd's numbers of satellite systems and ours


def ours(program, path):
    with open(path, "rb") as recording:
        sentences = re.sub(rb"(?<!\r)\n", b"\r\n", recording.read())  # many recordings have lost their line ends
    text = subprocess.run([program], input=sentences, capture_output=True, check=True).stdout.decode()
    states = collections.defaultdict(list)
    for line in text.splitlines():
        time, latitude, longitude, height, solution, north, east, up, used, *satellites = line.split()
        states[time[11:19]].append({
            "lat": float(latitude), "lon": float(longitude), "height": float(height), "solution": int(solution),
            "sigma": (float(north), float(east), float(up)), "used": int(used),
            "satellites": {tuple(map(int, s.split(":"))) for s in satellites}})
    return states


def theirs(path):
    with open(path, "rb") as recording:
        text = subprocess.run(["gpsdecode", "-j"], stdin=recording, capture_output=True).stdout.decode(errors="replace")
    for line in text.splitlines():
        try:
            yield json.loads(line)
        except ValueError:
            pass


def sky_of(report, least):
    """Satellites in view as we count them: system, number, used. Empty fields of those that are heard, but not in the
    sky yet, are 0 there."""
    satellites = set()
    for s in report.get("satellites", []):
        if (s.get("el", 0) and 1) + (s.get("az", 0) and 1) < least:
            continue
        system = SYSTEMS.get(s.get("gnssid"), 1)
        number = s["PRN"] if system in (1, 4) else s["svid"]
        satellites.add((system, number, int(s["used"])))
    return frozenset(satellites)


def main(program, paths):
    total = collections.Counter()
    for path in paths:
        count = collections.Counter()
        states = ours(program, path)
        skies = {frozenset(state["satellites"]) for second in states.values() for state in second}
        sky = None
        examples = []
        for report in theirs(path):
            kind = report["class"]
            candidates = states.get(str(report.get("time"))[11:19], [])
            if kind == "GST" and "time" in report and all(k in report for k in ("lat", "lon", "alt")):
                wanted = (report["lat"], report["lon"], report["alt"])
                if candidates:
                    same = any(all(abs(a - b) < 0.0006 for a, b in zip(s["sigma"], wanted)) for s in candidates)
                    count["sigmas equal" if same else "sigmas differ"] += 1
                    if not same and len(examples) < 2:
                        examples.append(("sigmas", wanted, [s["sigma"] for s in candidates]))
            if kind == "SKY" and "satellites" in report:
                sky = [sky_of(report, least) for least in range(3)]
            if kind == "TPV" and sky and skies:
                same = not skies.isdisjoint(sky)
                count["skies equal" if same else "skies differ"] += 1
                if not same and len(examples) < 2 and candidates:
                    mine = candidates[-1]["satellites"]
                    examples.append(("sky: only theirs", sorted(sky[2] - mine), "only ours", sorted(mine - sky[0])))
                sky = None
            if kind != "TPV" or "lat" not in report or "time" not in report:
                continue
            same = [s for s in candidates if abs(s["lat"] - report["lat"]) < 2e-9 and abs(s["lon"] - report["lon"]) < 2e-9]
            key = "positions equal" if same else "positions differ" if candidates else "positions missing"
            count[key] += 1
            if not same and len(examples) < 2:
                examples.append((report["time"], report["lat"], report["lon"], candidates[:1]))
            if same and "altHAE" in report:
                near = any(abs(s["height"] - report["altHAE"]) < 0.0011 for s in same)
                count["heights equal" if near else "heights differ"] += 1
        total.update(count)
        name = re.sub(".*/", "", path)
        print(f"{name:42}", ", ".join(f"{v} {k}" for k, v in sorted(count.items())) or "no positions")
        for example in examples:
            print("    ", *example)
    print("all:", dict(total))


main(sys.argv[1], sys.argv[2:])
