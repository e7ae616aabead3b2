#include "survey/surfaces/formerlines.h"

#include "datamodel/points/points.h"

#include <QUrl>

#include <algorithm>

FormerLines::FormerLines(const QString &text)
{
    const QStringList pieces = text.split(u',', Qt::SkipEmptyParts);
    m_pieces = {pieces.begin(), pieces.end()};
}

QString FormerLines::text() const
{
    QStringList pieces(m_pieces.begin(), m_pieces.end());
    pieces.sort();
    return pieces.join(u',');
}

/// Such as "T2/2027-03-02T08%3A30%3A00/T3/2027-03-02T08%3A31%3A00".
QString FormerLines::keyOf(const CgPoint &from, const CgPoint &to)
{
    const auto keyOf = [](const CgPoint &point) {
        return QString::fromLatin1(
            QUrl::toPercentEncoding(point.getName()) + '/' + QUrl::toPercentEncoding(point.getTimeStamp()));
    };
    const auto [first, last] = std::minmax({keyOf(from), keyOf(to)});
    return first + u'/' + last;
}
