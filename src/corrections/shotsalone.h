#pragma once

#include "foundation/progress.h"

#include <QStringList>

#include <vector>

/// The shots to points that no other record and no comment is about. Nothing rests on these, and they follow their
/// set-up, so nobody has to compute them to know that. Most of a large job is such shots. Records may tell such a point
/// again, with another code for instance: where its shot leads to the same place as before, they stay as well.
class ShotsAlone {
public:
    ShotsAlone(const QStringList &lines, Progress &progress);

    /// The line is one of these shots, or tells its point again.
    bool contains(qsizetype line) const
    {
        const qint32 shot = m_shots[std::size_t(line)];
        return shot >= 0 && m_shots[std::size_t(shot)] == shot;
    }
    /// Others tell the point of this shot again.
    bool isToldAgain(qsizetype shot) const { return m_areToldAgain[std::size_t(shot)]; }
    /// The shot that this line is about, and all that tells its point again, have to be read.
    void remove(qsizetype line)
    {
        if (const qint32 shot = m_shots[std::size_t(line)]; shot >= 0)
            m_shots[std::size_t(shot)] = -1;
    }

private:
    friend class Mentions;

    std::vector<qint32> m_shots; // by line: the one that it is about, or -1
    std::vector<bool> m_areToldAgain;
};
