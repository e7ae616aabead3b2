#pragma once

#include "foundation/geometry/cogorecords.h"
#include "job/notes/sitemove.h"

#include <QByteArrayView>
#include <QStringList>

#include <functional>
#include <optional>
#include <vector>

class QJsonObject;

/// A comment record that tells from which design a point was stored:
/// "--PD,PN57,N 2010.0000,E 1006.0000,EL100.8000,--{...}". The point stays there when the road or the drawing is
/// revised, and is known by this.
struct DesignNote {
    QString point; ///< as records have it
    PntXYZ place; ///< of the point, then
    QString recipe; ///< of its design; empty where the surveyor has put it elsewhere
    SiteMove laid = {}; ///< so the point was turned and scaled since it was stored; only readDesigns tells it

    /// Nothing for another record.
    static std::optional<DesignNote> read(QByteArrayView record);
    QString comment() const;
};

/// What a drawing has at a place. Where a column has moved by half its width, its side lies where its centre was; where
/// a wall has moved by its own, its back lies where its front was.
struct DrawnForm {
    enum Mark {
        CircleCentre = 1,
        LineCorner = 2, ///< or an end
        CircleQuarter = 4,
        SinglePoint = CircleCentre | LineCorner ///< may stand for either
    };
    int marks = 0; ///< each that is there; 0 where nobody can tell, as in older records
    /// Azimuth into a corner or a circle. Undefined where nobody can tell, or where several differ.
    double inwards = undefined;

    /// Whether this may be the next version of it.
    bool mayFollow(const DrawnForm &former) const;
    /// What else lies there by now does not count.
    void keepOf(const DrawnForm &former);
    void add(const DrawnForm &other);
};

/// Which of the lines or corners is meant that a layer has above each other, such as both edges of an upright kerb.
struct DrawnLevel {
    int below = 0, above = 0; ///< so many others
    QStringList drawings = {}; ///< that have it there, as RecTree::origin
    DrawnForm form = {}; ///< of a corner
    /// Of a straight: where the next ones end that go on from it, at once or behind a gate. Only stakes tell them.
    std::vector<PntXYZ> onward = {};

    /// Where there are more or fewer by now, one that is a metre higher or lower belongs to another floor.
    bool isOtherFloor(double before, double now, double metre) const;
    bool isOf(std::size_t stack) const { return stack > 1 && int(stack) == below + 1 + above; }
    void write(QJsonObject &recipe) const;
    static DrawnLevel read(const QJsonObject &recipe);
};
/// Tells the level of a piece of a drawing in its layer.
using DrawnLevels = std::function<DrawnLevel(const std::vector<PntXYZ> &piece, const QString &layer)>;

/// A point of a drawing or a design file, or the corner of a line.
struct DrawnCorner : PntXYZ {
    QString layer = {}; ///< of the drawing; empty where nobody can tell, as in older records
    bool isOnStraight = false; ///< its line does not bend there, so it marks no more than that
    DrawnLevel level = {};
};

/// Where a drawing lies and how much it has: its next version is known by that, however far its corners have moved.
struct DrawingSize {
    PntXYZ middle;
    double across = 0; ///< of its inner half, since some lines lie astray
    int corners = 0;

    bool isLike(const DrawingSize &other) const;
};

/// The recipe of a point that lay on a corner of a drawing, or on a point of a design file.
struct CornerRecipe {
    DrawnCorner corner;
    bool isDrawingGone = false; ///< else another version has taken its place
    DrawingSize drawing = {}; ///< that is gone; older records do not tell it

    QString text() const;
    /// Nothing for any other recipe.
    static std::optional<CornerRecipe> read(const QString &recipe);
    /// Of the point once it lies on a corner of the next version. Where that is higher and the point is not, it has yet
    /// to follow.
    CornerRecipe onNext(const DrawnCorner &next, const PntXYZ &former, const PntXYZ &now) const;
};

/// The recipe of a point that the office has given another name: both are one design. Or of one that its next list
/// leaves out.
struct PointRecipe {
    QString point; ///< as records have it; empty for none
    bool isBeside = false; ///< it came in a file without names, or with all others anew, and may be another thing

    bool isLeftOut() const { return point.isEmpty(); }
    QString text() const;
    /// Nothing for any other recipe.
    static std::optional<PointRecipe> read(const QString &recipe);
};

/// The recipe of a point that was computed beside a line of a drawing or a design file.
struct SidesRecipe {
    /// Of the line, the nearest ones: two vertices each, or the three of an arc. Older records have them in plan alone.
    std::vector<std::vector<PntXYZ>> sides;
    QString layer = {}; ///< of the drawing
    DrawnLevel level = {};

    QString text() const;
    /// Nothing for any other recipe.
    static std::optional<SidesRecipe> read(const QString &recipe);
};
