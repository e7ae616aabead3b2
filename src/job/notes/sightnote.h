#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>

#include <optional>

class RawWriter;

/// A comment record for a point found from several sights, such as the corner of a wall. It holds the single sight that
/// would hit the point: "--SI,PN57,AR12.30450,ZE91.02030,SD35.1240". A replay reduces it like a shot, so that the point
/// follows its station and the target height; other programs use the coordinates in the next record.
struct SightNote {
    QString point;
    Shot shot; ///< as read, the angles are in the records' form (see recordedAngle), without the target height

    /// Returns nullopt for any other record.
    static std::optional<SightNote> read(QByteArrayView record);
};

/// Writes the note for `shot`, whose angles are in degrees. Call it after writing the target height and before the
/// record of the point.
void writeSightNote(RawWriter &records, const QString &point, const Shot &shot);
