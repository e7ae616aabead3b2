#include "survey/stakeout/stakedplace.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawlines.h"

#include <QUrl>

namespace {

constexpr QChar betweenKinds(u'/');
constexpr QByteArrayView beforeText = ",--"; // which ends the record, commas included

QString fixed(double value, int decimals) { return QString::number(toStored(value), 'f', decimals); }

std::pair<QByteArrayView, QString> partedAtText(const RawFields &record)
{
    const QByteArrayView comment = record.comment();
    const qsizetype end = comment.indexOf(beforeText);
    return end < 0 ? std::pair(comment, QString())
                   : std::pair(comment.first(end), recordText(comment.sliced(end + beforeText.size())));
}

/// What was added to these records later. It stands behind the first nine fields, in any order, and older ones lack it.
double addedNumber(const RawFields &fields, const char (&key)[3])
{
    double value = undefined;
    for (int index = 9; index < 24 && !isDefined(value); ++index)
        fields.number(index, key, value);
    return value;
}

/// As if the line ran on like that for ever.
StationOffset movedBeside(const StakedPlace &before, const PntXYZ &now, double offset)
{
    const StationOffset move = seenFrom(before.place, before.forward, now);
    const double curvature = before.curvature, right = offset * before.scale + move.offset;
    if (curvature == 0)
        return {move.station / before.scale, right / before.scale};
    // Seen from the middle of the circle on which the line runs here.
    const double ahead = curvature * move.station, inwards = 1 - curvature * right;
    return {std::atan2(ahead, inwards) / curvature / before.scale,
        (1 - std::hypot(ahead, inwards)) / curvature / before.scale};
}

/// Up to where the line leaves its straight or circle by more than a report shows.
double reachOf(const StakedPlace &place, const StakeLine &line, double station)
{
    constexpr double shortest = 0.01, farthest = 100, growth = 1.25, unseen = 0.002;
    const PntXYZ foot = line.PointAtStation(station).value_or(PntXYZ());
    const double offset = seenFrom(foot, place.forward, place.place).offset / place.scale;
    const auto runsOn = [&](double way) {
        const auto there = line.pointAhead(station, way);
        return !there || std::abs(movedBeside(place, *there, offset).offset) <= unseen;
    };
    double reach = 0;
    for (double way = shortest; way < farthest && runsOn(way) && runsOn(-way); way *= growth)
        reach = way;
    return reach;
}

} // namespace

StakedPlace StakedPlace::beside(const StakeLine &line, double station, const PntXYZ &place, double designStation)
{
    constexpr double square = 0.001;
    const PntXYZ foot = line.PointAtStation(station).value_or(PntXYZ());
    const double along = seenFrom(foot, line.forwardAt(station), place).station;
    const bool isOfDesign = isDefined(designStation) && std::abs(along) > square;
    StakedPlace beside{.place = place,
        .forward = line.forwardAt(isOfDesign ? designStation : station),
        .curvature = line.curvatureAt(station),
        .scale = line.scale(),
        .isOnGround = line.isOnGround()};
    beside.reach = reachOf(beside, line, station);
    return beside;
}

QString StakedPlace::comment() const
{
    return QStringLiteral("LP,N %1,E %2,AZ%3,CV%4,SC%5,HN%6,HE%7,RE%8")
               .arg(fixed(place.y, 4), fixed(place.x, 4), fixed(forward, 8), fixed(curvature, 10), fixed(scale, 10),
                   fixed(hinge.y, 4), fixed(hinge.x, 4), fixed(reach, 3))
        + (isDefined(otherSlope) ? QStringLiteral(",OS%1").arg(fixed(otherSlope, 6)) : QString())
        + (isOnGround ? QStringLiteral(",GL1,DN%1,DE%2,DZ%3")
                            .arg(fixed(designPerScale.y, 4), fixed(designPerScale.x, 4), fixed(designPerScale.z, 4))
                      : QString())
        + (line.isEmpty() ? QString() : QLatin1StringView(beforeText) + line);
}

std::optional<StakedPlace> StakedPlace::read(const RawFields &record)
{
    if (!record.isComment())
        return std::nullopt;
    const auto [numbers, line] = partedAtText(record);
    const RawFields fields(numbers);
    StakedPlace read{.line = line};
    const bool isPlace = fields.is("LP") && fields.number(1, "N ", read.place.y) && fields.number(2, "E ", read.place.x)
        && fields.number(3, "AZ", read.forward) && fields.number(4, "CV", read.curvature)
        && fields.number(5, "SC", read.scale) && fields.number(6, "HN", read.hinge.y)
        && fields.number(7, "HE", read.hinge.x) && fields.number(8, "RE", read.reach);
    read.otherSlope = addedNumber(fields, "OS");
    read.isOnGround = isDefined(addedNumber(fields, "GL")) || read.scale != 1;
    if (const double north = addedNumber(fields, "DN"); isDefined(north))
        read.designPerScale = {addedNumber(fields, "DE"), north, addedNumber(fields, "DZ")};
    read.hinge.x = fromStored(read.hinge.x);
    read.hinge.y = fromStored(read.hinge.y);
    return isPlace && read.scale > 0 ? std::optional(read) : std::nullopt;
}

std::optional<StationOffset> StakedPlace::moveTo(const PntXYZ &now, double offset) const
{
    const StationOffset moved = movedBeside(*this, now, offset);
    return std::abs(moved.station * scale) <= reach ? std::optional(moved) : std::nullopt;
}

double StakedPlace::hingeOffset(double offset) const { return movedBeside(*this, hinge, offset).offset; }

QString SurfacePlace::comment() const
{
    QString comment = QStringLiteral("SZ,N %1,E %2,EL%3").arg(fixed(place.y, 4), fixed(place.x, 4), fixed(place.z, 4));
    for (const int corner : corners)
        comment += QStringLiteral(",FP%1").arg(corner);
    QStringList codes;
    for (const QString &kind : kinds)
        codes << QString::fromLatin1(QUrl::toPercentEncoding(kind, "+"));
    if (!codes.isEmpty())
        comment += QStringLiteral(",GC") + codes.join(betweenKinds);
    return comment + QLatin1StringView(beforeText) + surface;
}

std::optional<SurfacePlace> SurfacePlace::read(const RawFields &record)
{
    if (!record.isComment())
        return std::nullopt;
    const RawFields fields(record.comment());
    SurfacePlace read;
    if (!fields.is("SZ") || !fields.number(1, "N ", read.place.y) || !fields.number(2, "E ", read.place.x)
        || !fields.number(3, "EL", read.place.z))
        return std::nullopt;
    int next = 4;
    for (double corner = 0; fields.number(next, "FP", corner); ++next)
        read.corners.push_back(int(corner));
    if (QString codes; fields.text(next, "GC", codes)) {
        for (const QString &code : codes.split(betweenKinds))
            read.kinds << QUrl::fromPercentEncoding(code.toLatin1());
        ++next;
    }
    if (!fields.has(next, "--"))
        return std::nullopt;
    read.surface = partedAtText(record).second;
    return read;
}

QByteArrayView recordOfLineStake(QByteArrayView record)
{
    return record.startsWith("--Line:") ? record.sliced(2 + lineStakeMark.size()) : QByteArrayView();
}

QString recipeComment(const QString &recipe) { return QStringLiteral("DR") + QLatin1StringView(beforeText) + recipe; }

QString readRecipe(const RawFields &record)
{
    return record.isComment() && RawFields(record.comment()).is("DR") ? partedAtText(record).second : QString();
}
