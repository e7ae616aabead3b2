#!/usr/bin/env bash
# Builds the LandXML fuzzer with clang and its sanitizers and runs it: landxml.sh FOLDER [libFuzzer option...]
# FOLDER keeps the program, the inputs found so far (corpus/) and what breaks the reader. Files in corpus/ are its start.
set -euo pipefail
top=$(cd "$(dirname "$0")/../.." && pwd)
mkdir -p "$1" && cd "$1" && shift
[[ -d $top/build/texts ]] || cmake --preset release -S "$top" > /dev/null
cmake --build "$top/build" --target texts > /dev/null
src=$top/src
qt=$(qmake6 -query QT_INSTALL_HEADERS)
flags=(-std=c++20 -O1 -g -fPIC -fsanitize=address,undefined -fno-sanitize-recover=undefined
    "-I$qt" "-I$qt/QtCore" "-I$qt/QtGui" "-I$top/build/texts" "-I$src/foundation" "-I$src/datamodel" "-I$src/document" "-I$src/kit/scene"
    -isystem /usr/include/eigen3)
# The reader and what it stands on; points on the map and tables are others' business.
sources=("$src"/datamodel/{alignment,alignmentgeometry,curvesolution,geometryelements,planpiece,profilegeometry,zonegeometry}.cpp
    "$src"/foundation/{angles,arcs,clothoid,cogocalc,cogorecords,intersections,spirals,stationcalc,figurearea}.cpp
    "$src"/datamodel/{crosssections,element,enumerations,fstream,grademodel,keptxml,lxdoc,object,objectattributes}.cpp
    "$src"/datamodel/{points,profiles,surfaces,unitchange,units,xmlnumber}.cpp
    "$src"/document/{elements,landxml,landxmlparser,lxdocqm,parcelsqm,qmcollections,segmenttree}.cpp
    "$src"/kit/scene/{attributes,geometry3d,look,scene}.cpp "$src/foundation/text.cpp" "$top/build/texts/base_texts.cpp")
printf '%s\0' "${sources[@]}" | xargs -0 -P 4 -I{} clang++ "${flags[@]}" -fsanitize=fuzzer-no-link -c {}
clang++ "${flags[@]}" -fsanitize=fuzzer "$top/tests/fuzz/landxml.cpp" ./*.o -o landxml -lexpat -lQt6Gui -lQt6Core
mkdir -p corpus
exec ./landxml corpus -dict="$top/tests/fuzz/landxml.dict" "$@"
