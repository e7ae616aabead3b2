#include "job/notes/designnote.h"

#include "foundation/geometry/angles.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"
#include "job/raw/recordnumbers.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <cmath>

static constexpr QByteArrayView beforeRecipe = ",--";

std::optional<DesignNote> DesignNote::read(QByteArrayView record)
{
    if (!record.startsWith("--PD,PN"))
        return std::nullopt;
    const QByteArrayView comment = record.sliced(2);
    const RawFields fields(comment);
    const qsizetype recipe = comment.indexOf(beforeRecipe);
    DesignNote note;
    const bool isWhole = recipe > 0 && fields.text(1, "PN", note.point) && fields.number(2, "N ", note.place.y)
        && fields.number(3, "E ", note.place.x) && fields.number(4, "EL", note.place.z);
    if (!isWhole)
        return std::nullopt;
    note.point = note.point.trimmed();
    note.place.z = fromStored(note.place.z);
    note.recipe = recordText(comment.sliced(recipe + beforeRecipe.size()));
    return note;
}

QString DesignNote::comment() const
{
    return QStringLiteral("PD,PN%1,N %2,E %3,EL%4")
               .arg(inRecord(point), fixed(place.y, 4), fixed(place.x, 4), fixed(place.z, 4))
        + QLatin1StringView(beforeRecipe) + recipe;
}

/// The other corner of a straight lies at a right angle to it, whatever its own.
static bool areTurned(double one, double other)
{
    constexpr double mostTurned = 80;
    return std::abs(difazm(one, other)) > mostTurned;
}

bool DrawnForm::mayFollow(const DrawnForm &former) const
{
    return (former.marks == 0 || (marks & former.marks) != 0) && !areTurned(inwards, former.inwards);
}

void DrawnForm::keepOf(const DrawnForm &former)
{
    if (former.marks != 0)
        marks &= former.marks;
    if (isDefined(former.inwards))
        inwards = former.inwards;
}

void DrawnForm::add(const DrawnForm &other)
{
    if (marks != 0 && (!isDefined(other.inwards) || areTurned(inwards, other.inwards)))
        inwards = undefined;
    else if (marks == 0)
        inwards = other.inwards;
    marks |= other.marks;
}

bool DrawnLevel::isOtherFloor(double before, double now, double metre) const
{
    const bool haveHeights = before != 0 && now != 0; // 0 may stand for a missing one
    return below + above > 0 && haveHeights && std::abs(now - before) > metre;
}

void DrawnLevel::write(QJsonObject &recipe) const
{
    for (const auto &[name, others] : {std::pair("below", below), {"above", above}})
        if (others > 0)
            recipe[QLatin1StringView(name)] = others;
    if (!drawings.isEmpty())
        recipe["of"] = QJsonArray::fromStringList(drawings);
    if (form.marks != 0)
        recipe["marks"] = form.marks;
    if (isDefined(form.inwards))
        recipe["inwards"] = std::round(form.inwards);
}

DrawnLevel DrawnLevel::read(const QJsonObject &recipe)
{
    return {recipe["below"].toInt(), recipe["above"].toInt(), recipe["of"].toVariant().toStringList(),
        {recipe["marks"].toInt(), recipe["inwards"].toDouble(undefined)}};
}

bool DrawingSize::isLike(const DrawingSize &other) const
{
    const auto areLike = [](double one, double another) { return one <= 2 * another && another <= 2 * one; };
    return corners > 0 && areLike(corners, other.corners) && areLike(across, other.across)
        && std::hypot(middle.x - other.middle.x, middle.y - other.middle.y) <= std::max(across, other.across);
}

QString CornerRecipe::text() const
{
    QJsonObject written{
        {"corner", QJsonArray{corner.x, corner.y, isDefined(corner.z) ? QJsonValue(corner.z) : QJsonValue()}}};
    if (!corner.layer.isEmpty())
        written["layer"] = corner.layer;
    if (corner.isOnStraight)
        written["straight"] = true;
    corner.level.write(written);
    if (isDrawingGone)
        written["drawing"] = "gone";
    if (isDrawingGone && drawing.corners > 0)
        written["size"] = QJsonArray{drawing.middle.x, drawing.middle.y, drawing.across, drawing.corners};
    return QString::fromUtf8(QJsonDocument(written).toJson(QJsonDocument::Compact));
}

std::optional<CornerRecipe> CornerRecipe::read(const QString &recipe)
{
    const QJsonObject read = QJsonDocument::fromJson(recipe.toUtf8()).object();
    const QJsonArray place = read["corner"].toArray();
    const PntXYZ corner{
        place.at(0).toDouble(undefined), place.at(1).toDouble(undefined), place.at(2).toDouble(undefined)};
    if (!crds_xyDefined(corner))
        return std::nullopt;
    const QJsonArray size = read["size"].toArray();
    return CornerRecipe{{corner, read["layer"].toString(), read["straight"].toBool(), DrawnLevel::read(read)},
        read["drawing"] == "gone",
        {{size.at(0).toDouble(), size.at(1).toDouble(), undefined}, size.at(2).toDouble(), size.at(3).toInt()}};
}

CornerRecipe CornerRecipe::onNext(const DrawnCorner &next, const PntXYZ &former, const PntXYZ &now) const
{
    const double before = corner.z + now.z - former.z;
    return {{{next.x, next.y, isDefined(before) ? before : next.z}, next.layer, next.isOnStraight, next.level}};
}

QString PointRecipe::text() const
{
    QJsonObject written{{"point", point}};
    if (isBeside)
        written["beside"] = true;
    return QString::fromUtf8(QJsonDocument(written).toJson(QJsonDocument::Compact));
}

std::optional<PointRecipe> PointRecipe::read(const QString &recipe)
{
    const QJsonObject read = QJsonDocument::fromJson(recipe.toUtf8()).object();
    return read["point"].isString() ? std::optional(PointRecipe{read["point"].toString(), read["beside"].toBool()})
                                    : std::nullopt;
}

QString SidesRecipe::text() const
{
    QJsonArray written;
    for (const std::vector<PntXYZ> &side : sides) {
        QJsonArray vertices;
        for (const PntXYZ &vertex : side)
            vertices.append(
                isDefined(vertex.z) ? QJsonArray{vertex.x, vertex.y, vertex.z} : QJsonArray{vertex.x, vertex.y});
        written.append(vertices);
    }
    QJsonObject recipe{{"beside", written}};
    if (!layer.isEmpty())
        recipe["layer"] = layer;
    level.write(recipe);
    return QString::fromUtf8(QJsonDocument(recipe).toJson(QJsonDocument::Compact));
}

std::optional<SidesRecipe> SidesRecipe::read(const QString &recipe)
{
    const QJsonObject read = QJsonDocument::fromJson(recipe.toUtf8()).object();
    SidesRecipe found{{}, read["layer"].toString(), DrawnLevel::read(read)};
    for (const QJsonValue side : read["beside"].toArray()) {
        std::vector<PntXYZ> &vertices = found.sides.emplace_back();
        for (const QJsonValue vertex : side.toArray())
            vertices.push_back({vertex.toArray().at(0).toDouble(undefined), vertex.toArray().at(1).toDouble(undefined),
                vertex.toArray().at(2).toDouble(undefined)});
    }
    return found.sides.empty() ? std::nullopt : std::optional(found);
}
