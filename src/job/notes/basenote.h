#pragma once

#include "job/raw/rawfilestate.h"

#include <QByteArrayView>

#include <optional>

class RawWriter;

/// Refers to an earlier BP record by its number, counted from 0. Latitude and longitude (degrees) are repeated, so that
/// a file from which a BP record was removed is not misread.
struct BaseReference {
    int number = -1;
    double latitude = 0;
    double longitude = 0;
};

/// A comment record for the next BP record, with what that has no field for: whether it begins a set-up of a base or
/// corrects an earlier record, and how the position was found. Examples: "--Base,Anew,Average" and
/// "--Base,SameBase,Known,NR0,LA51.08900000000,LN-115.35900000000". ",OnGrid" at the end means that the position was
/// given in project coordinates.
struct BaseNote {
    enum How {
        NewSetup, ///< a new set-up of a base
        SameBase, ///< corrects the referenced record; the antenna has not moved
        SameMark, ///< only in files of earlier versions: another set-up on that mark, whose place was improved
        OtherMark, ///< only in files of earlier versions: corrects the referenced set-up, but not others on its mark
    };
    How how = NewSetup;
    bool isAverage = false; ///< averaged by the receiver: accurate only in relation to the points measured from it
    BaseReference of = {}; ///< the earlier BP record; not set for Anew
    bool isOnGrid = false; ///< given in project coordinates: without a geoid, the height is an elevation

    /// Returns nullopt for any other record and for a damaged note.
    static std::optional<BaseNote> read(QByteArrayView record);
};

/// Writes the note. Call it before writing the base's antenna height and BP record.
void writeBaseNote(RawWriter &records, const BaseNote &note);

/// Reads a comment record that names the base of the next position, for positions without GNSS statistics:
/// "--Heard,NR3" has the number of the base's BP record, from 0; "--Heard,NR3,--Mark" is for the position of the base's
/// own mark. Returns nullopt for any other record.
std::optional<PositionBase> readPositionBase(QByteArrayView record);
void writePositionBase(RawWriter &records, const PositionBase &base);
