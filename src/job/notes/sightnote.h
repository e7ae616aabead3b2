#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>

#include <optional>

class RawWriter;

/// A comment record that tells of a point that was found from several sights, such as the corner of a wall, which
/// single one would hit it: "--SI,PN57,AR12.30450,ZE91.02030,SD35.1240". A replay reduces it like a shot, so that the
/// point follows its station and the pole; for other programs its coordinates stand in the next record.
struct SightNote {
    QString point;
    Shot shot; ///< angles as recorded; the target's height is the one in force

    /// Nothing for another record.
    static std::optional<SightNote> read(QByteArrayView record);
};

/// To be written before the record of the point, with the target's height in force.
void writeSightNote(RawWriter &records, const QString &point, const Shot &shot);
