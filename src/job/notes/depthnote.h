#pragma once

#include <QByteArrayView>
#include <QString>

#include <optional>

/// A comment record for a point vertically below another one, such as the invert of a manhole:
/// "--OS,OPrim,FPinvert,ND0.000,ED0.000,LD1.250". A replay computes the point from the present position of the upper
/// one; other programs use the coordinates in the next record.
struct DepthNote {
    QString above;
    QString point;
    double depth = 0;

    /// Returns nullopt for any other record.
    static std::optional<DepthNote> read(QByteArrayView record);
    QString comment() const;
};
