#include "survey/cogo/boundary/pattern.h"

#include "datamodel/points/pointorigin.h"
#include "datamodel/xml/enumerations.h"
#include "exchange/newpoints.h"
#include "foundation/files/filetext.h"
#include "foundation/files/smallfile.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_boundary.h"

#include <QRegularExpression>

/// Begins the line with the file's length unit. Readers that do not know this line skip it, because it does not begin
/// with numbers.
static const QString unitWord = QStringLiteral("Unit in metres=");

Pattern parsePattern(const QByteArray &bytes, double unitMetres)
{
    static const QString number = QStringLiteral(R"(([-+]?(?:\d++\.?\d*+|\.\d++)(?:[eE][-+]?\d++)?))");
    static const QRegularExpression pair(R"(^[\s,]*+)" + number + R"([\s,]++)" + number);
    Pattern pattern;
    double factor = 1;
    for (const QString &line : textFromFile(bytes).split(u'\n')) {
        if (const double metres = line.startsWith(unitWord) ? line.mid(unitWord.size()).toDouble() : 0; metres > 0)
            factor = metres / unitMetres;
        const QRegularExpressionMatch found = pair.match(line);
        bool hasX = false, hasY = false;
        const PatternEntry entry{
            factor * found.captured(1).toDouble(&hasX), factor * found.captured(2).toDouble(&hasY)};
        if (hasX && hasY)
            pattern.push_back(entry);
    }
    return pattern;
}

QByteArray patternText(const Pattern &pattern, double unitMetres)
{
    QByteArray bytes
        = "Point pattern version=1\n" + unitWord.toLatin1() + QByteArray::number(unitMetres, 'g', 12) + '\n';
    for (const PatternEntry &entry : pattern) {
        if (entry.isComplete())
            bytes += QByteArray::number(entry.x, 'f', 3) + ',' + QByteArray::number(entry.y, 'f', 3) + '\n';
    }
    return bytes;
}

std::optional<Failure> readPattern(const QString &path, Pattern &pattern, double unitMetres)
{
    pattern.clear();
    if (path.isEmpty())
        return std::nullopt;
    const std::optional<QByteArray> bytes = readSmallFile(path);
    if (!bytes)
        return Failure{CLoadStr(text::PatternNotRead).arg(path)};
    pattern = parsePattern(*bytes, unitMetres);
    return std::nullopt;
}

PntXYZ placed(const PatternEntry &entry, const PntXYZ &base, double azimuth)
{
    return traversed(traversed(base, azimuth, entry.y), azimuth + 90, entry.x);
}

std::optional<Failure> storePattern(CQuillmarkDoc &project, const Pattern &pattern, const Pnt &base, double azimuth,
    const QStringList &sourcePoints, QStringList &stored)
{
    // All get the elevation of the base point.
    NewPoints points(project);
    for (const PatternEntry &entry : pattern) {
        Pnt point(placed(entry, base, azimuth));
        point.code = base.code;
        point.note = CLoadStr(text::PatternPointNote);
        points.add(point, PointOrigin::generated(sourcePoints));
    }
    stored = points.names();
    return points.store();
}
