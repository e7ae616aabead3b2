#pragma once

#include "job/raw/rawfilestate.h"

#include <QByteArrayView>

#include <optional>

class RawWriter;

/// One of the BP records: the number of those before it, and the place that it has, so that a file from which one was
/// taken out is not misread.
struct BaseReference {
    int number = -1;
    double latitude = 0;
    double longitude = 0;
};

/// A comment record that tells what the next BP record says of a base, and no fixed record has room for:
/// "--Base,Anew,Average" or "--Base,SameBase,Known,NR0,LA51.08900000000,LN-115.35900000000". ",OnGrid" at its end: the
/// place was given in the project's coordinates.
struct BaseNote {
    enum How {
        Anew, ///< a base was set up
        SameBase, ///< a correction of what that record said; the antenna did not move
        SameMark, ///< only in files of earlier versions: another set-up on that mark, whose place is better known now
        OtherMark, ///< only there, too: a correction of that set-up alone, not of others on its mark
    };
    How how = Anew;
    bool isAverage = false; ///< the place is that of one average, and right only among its own points
    BaseReference of = {}; ///< unless it is anew
    bool isOnGrid = false; ///< it has the project's coordinates, so without a geoid its height is an elevation

    /// Nothing for another record, or a spoiled one.
    static std::optional<BaseNote> read(QByteArrayView record);
};

/// To be written before the base's antenna and BP.
void writeBaseNote(RawWriter &records, const BaseNote &note);

/// A comment record that tells from which base the next position was measured, where no statistics do: "--Heard,NR3" by
/// the number of what was said of it, or "--Heard,NR3,--Mark" for the base's own mark.
std::optional<PositionBase> readPositionBase(QByteArrayView record);
void writePositionBase(RawWriter &records, const PositionBase &base);
