#!/usr/bin/env bash
# Fuzzes framing and NMEA with clang, under the address and undefined-behaviour sanitizers, on one core.
# nmea.sh [seconds]: one minute when none are given. What it finds lies in build-fuzz/ as crash-*.
set -euo pipefail
top=$(cd "$(dirname "$0")/../.." && pwd)
out=$top/build-fuzz
mkdir -p "$out/corpus"
qt=$(qmake6 -query QT_INSTALL_HEADERS)
clang++ -std=c++20 -O1 -g -fPIC -fsanitize=fuzzer,address,undefined -fno-sanitize-recover=all \
    -I"$qt" -I"$qt/QtCore" -I"$top/src/foundation" -I"$top/src/link" -I"$top/src/gnss" \
    "$top"/tests/fuzz/nmea.cpp "$top"/src/link/{framing,epochreader}.cpp \
    "$top"/src/gnss/{g2data,messagehelpers,nmeadecoder}.cpp -lQt6Core -o "$out/nmea"
cd "$out"
printf '\1\1$GPGGA,123519.00,4807.038,N,01131.000,E,4,08,0.9,545.4,M,46.9,M,1.0,0012*7A\r\n$GPGSV,1,1,01,03,10,100,40*7A\r\n' > corpus/line
printf '\1\5$GNGSA,A,3,03,07,,,,,,,,,,,1.9,1.0,1.6,1*00\r\n$GNRMC,123519,A,4807.038,N,01131.000,E,10.0,084.4,230394,,*00\r\n' > corpus/more
exec ./nmea -max_total_time="${1:-60}" -max_len=4096 -dict="$top/tests/fuzz/nmea.dict" corpus
