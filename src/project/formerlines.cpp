#include "project/formerlines.h"

#include "coding/path.h"
#include "job/points/pointstore.h"

#include <QUrl>

#include <algorithm>

static QString encoded(const QString &text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); }

FormerLines::FormerLines(const QString &text, const CSvPnts &points)
{
    for (const QString &piece : text.split(u',', Qt::SkipEmptyParts)) {
        QStringList ends; // such as "T2", "2027-03-02T08:30:00", "T3", "2027-03-02T08:31:00"
        for (const QString &part : piece.split(u'/'))
            ends << QUrl::fromPercentEncoding(part.toLatin1());
        const auto isThere = [&](qsizetype name) {
            const CgPointQM *point = points.FindPoint(ends[name]);
            return point && point->getTimeStamp() == ends[name + 1];
        };
        if (ends.size() == 4 && isThere(0) && isThere(2))
            add(ends[0], ends[2]);
        else
            m_gone << piece;
    }
}

QString FormerLines::text(const CSvPnts &points) const
{
    const auto keyOf = [&points](const QString &name) {
        const CgPointQM *point = points.FindPoint(name);
        return encoded(name) + u'/' + encoded(point ? point->getTimeStamp() : QString());
    };
    QStringList pieces = m_gone;
    for (const auto &[from, to] : m_pieces)
        pieces << keyOf(from) + u'/' + keyOf(to);
    pieces.sort();
    return pieces.join(u',');
}

QString FormerLines::withRenamed(const QString &text, const QString &oldName, const QString &newName)
{
    QStringList pieces = text.split(u',', Qt::SkipEmptyParts);
    for (QString &piece : pieces) {
        QStringList ends = piece.split(u'/');
        for (qsizetype name = 0; name < ends.size(); name += 2)
            if (ends[name] == encoded(oldName))
                ends[name] = encoded(newName);
        piece = ends.join(u'/');
    }
    return pieces.join(u',');
}

bool FormerLines::areIn(const Path &line) const
{
    bool areIn = false;
    eachPiece(line, [&](std::size_t from, std::size_t to) {
        areIn = areIn || contains(line.vertices[from].point.name, line.vertices[to].point.name);
    });
    return areIn;
}
