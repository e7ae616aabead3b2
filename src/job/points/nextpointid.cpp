#include "job/points/nextpointid.h"

#include "foundation/portabletext.h"
#include "job/points/pointstore.h"

#include <algorithm>

namespace {

constexpr int longestName = 32;

} // namespace

void NextPointId::setRange(int lowest, bool alphaNumeric)
{
    m_lowest = std::max(lowest, 1);
    m_alphaNumeric = alphaNumeric;
}

void NextPointId::SetNextPointIdText(const QString &text)
{
    QString next = text.left(longestName);
    if (m_points.CheckPointName(next))
        next = m_next;
    if (next.isEmpty())
        next = QString::number(m_lowest);
    // Where no number follows any more, the surveyor has to name the point himself.
    if (!m_points.MakeUniqueName(next))
        next.clear();
    if (next == m_next)
        return;
    m_next = next;
    emit changed(m_next);
}

void NextPointId::ClearNextPointId()
{
    m_next.clear();
    SetNextPointIdText({});
}

void NextPointId::SetNextPointIdAfterReplay(const QString &lastPoint)
{
    const bool isBelowRange = !m_alphaNumeric && tatoi(lastPoint) < m_lowest;
    SetNextPointIdText(isBelowRange ? QString::number(m_lowest) : lastPoint);
}
