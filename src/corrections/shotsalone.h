#pragma once

#include "foundation/progress.h"

#include <QStringList>

#include <vector>

/// The shots to points that no other record and no comment is about. Nothing rests on these, and they follow their
/// set-up, so nobody has to compute them to know that. Most of a large job is such shots. Their points may be told
/// again, with another code.
class ShotsAlone {
public:
    ShotsAlone(const QStringList &lines, Progress &progress);

    /// The line is such a shot, or tells its point again.
    bool contains(qsizetype line) const
    {
        const qsizetype shot = shotOf(line);
        return shot >= 0 && shotOf(shot) == shot;
    }
    qsizetype shotOf(qsizetype line) const { return m_shots[std::size_t(line)]; }
    bool isToldAgain(qsizetype shot) const { return m_areToldAgain[std::size_t(shot)]; }
    /// With the shot that it is about, and all that tells its point again.
    void remove(qsizetype line)
    {
        if (const qsizetype shot = shotOf(line); shot >= 0)
            m_shots[std::size_t(shot)] = -1;
    }

private:
    friend class Mentions;

    std::vector<qint32> m_shots; // by line: the one that it is about, or -1
    std::vector<bool> m_areToldAgain;
};
