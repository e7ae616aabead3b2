#pragma once

#include <QByteArrayView>
#include <QString>

#include <optional>

/// A comment record that tells of a point straight below another one, such as the invert of a manhole:
/// "--OS,OPrim,FPinvert,ND0.000,ED0.000,LD1.250". A replay puts it below wherever that one lies by now; for other
/// programs its coordinates stand in the next record.
struct DepthNote {
    QString above;
    QString point;
    double depth = 0;

    /// Nothing for another record.
    static std::optional<DepthNote> read(QByteArrayView record);
    QString comment() const;
};
