#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>

#include <optional>

/// A comment record that tells from which design a point was stored:
/// "--PD,PN57,N 2010.0000,E 1006.0000,EL100.8000,--{...}". The point stays there when the road or the drawing is
/// revised, and is known by this.
struct DesignNote {
    QString point; ///< as records have it
    PntXYZ place; ///< of the point, then
    QString recipe; ///< of its design

    /// Nothing for another record.
    static std::optional<DesignNote> read(QByteArrayView record);
    QString comment() const;
};

/// The recipe of a point that lay on a corner of a drawing, or on a point of a design file.
struct CornerRecipe {
    PntXYZ corner;
    bool isDrawingGone = false; ///< else another version has taken its place

    QString text() const;
    /// Nothing for any other recipe.
    static std::optional<CornerRecipe> read(const QString &recipe);
};
