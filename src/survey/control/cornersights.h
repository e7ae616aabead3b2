#pragma once

#include <QString>

#include <map>

struct JobState;

/// A point that was found from sights on lines, such as the corner of two walls: comments tell these sights above the
/// one that would hit the point, which a replay goes by.
struct CornerSights {
    const QStringList &lines;
    qsizetype station; ///< the record with its coordinates; -1 for none
    qsizetype sight; ///< the comment of the one that would hit the point

    /// The first comment of such a point. Without one sight that would hit it, the point follows nothing.
    static bool beginAt(const QString &comment);
    /// The comments, by line, as if each distance had been longer by so much. Nothing where they do not tell how the
    /// point was found.
    std::map<qsizetype, QString> lengthened(double by, const JobState &job) const;
};
