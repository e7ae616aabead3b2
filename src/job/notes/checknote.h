#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>
#include <QString>

#include <optional>

class RawWriter;

/// A comment record that tells where a known point was measured to check it, and by which shot: "--Checked,PNG1,N
/// 214.0025,E 945.0008,EL203.0038,AR12.30450,ZE91.02030,SD35.1240". Without a shot it was the position above. The
/// report keeps the difference that was found, and by this record a correction knows whether that is still right.
struct CheckNote {
    QString point; ///< as records have its name
    PntXYZ place; ///< measured
    bool isShot = false;

    static bool isNote(QByteArrayView record) { return record.startsWith("--Checked,PN"); }
    /// Nothing for another record.
    static std::optional<CheckNote> read(QByteArrayView record);
};

/// To be written with the target's height in force, or behind the position.
void writeCheckNote(RawWriter &records, const QString &point, const PntXYZ &place, const std::optional<Shot> &shot);
