#include "corrections/recordsahead.h"

#include "corrections/recordline.h"
#include "job/notes/computednote.h"
#include "job/notes/replaynote.h"

#include <algorithm>

RecordsAhead::RecordsAhead(const QStringList &lines) : m_lines(lines), m_next(lines.size() + 1, qint32(lines.size()))
{
    for (qsizetype line = lines.size() - 1; line > 0; --line)
        m_next[line - 1] = isRemark(lines[line]) ? m_next[line] : qint32(line);
}

bool RecordsAhead::isThere(qsizetype line, const char *kind) const
{
    return line < m_lines.size() && isRecord(m_lines[line], kind);
}

/// The station that the sight raises is noted as computed from it.
QString RecordsAhead::benchmarkBehind(qsizetype line) const
{
    for (const QString &remark : m_lines.sliced(line + 1, m_next[line] - line - 1)) {
        if (const auto station = ComputedNote::read(remark.toUtf8()); station && !station->bases.isEmpty())
            return station->bases.first();
    }
    return {};
}

bool RecordsAhead::isPuttingBack(qsizetype line) const
{
    const QString restored = ReplayNote{ReplayNote::Restore, fieldOf(m_lines[line], 1).trimmed()}.line();
    return isRecord(m_lines[line], "AP")
        && std::ranges::count(m_lines.begin() + line + 1, m_lines.begin() + m_next[line], restored) > 0;
}

HeightsFor RecordsAhead::heightsFor(qsizetype line) const
{
    if (isRecord(m_lines[line], "EP")) {
        qsizetype point = m_next[line];
        while (point < m_lines.size() && isRecord(m_lines[point], {"BL", "CV", "GO"}))
            point = m_next[point];
        return {.setup = isThere(point, "GS") ? m_lines[point] : QString()};
    }
    if (isRecord(m_lines[line], "RE"))
        return {.benchmark = benchmarkBehind(line)};
    if (!isRecord(m_lines[line], {"LS", "OC", "BK"}))
        return {};
    qsizetype setup = isThere(line, "BK") ? line : m_next[line];
    if (isThere(setup, "OC"))
        setup = m_next[setup];
    if (isThere(setup, "LS") && setup != m_next[line]) // a correction has put others between them
        setup = m_next[setup];
    if (isThere(setup, "RS"))
        return {.kind = HeightsFor::Sights};
    if (!isThere(setup, "BK"))
        return {.isUnused = isThere(m_next[line], "LS")};
    const qsizetype sight = m_next[setup];
    return {HeightsFor::Setup, m_lines[setup], isThere(sight, "BR") ? m_lines[sight] : QString()};
}
