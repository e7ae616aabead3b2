#include "job/points/nextpointid.h"

#include "foundation/portabletext.h"
#include "job/points/pointfieldsize.h"
#include "job/points/pointstore.h"

#include <algorithm>

NextPointId::NextPointId(const CSvPnts &points) : m_points(points)
{
    connect(&m_points, &CSvPnts::pointsChanged, this, [this](const std::vector<PointEvent> &events) {
        std::uint16_t step = 0;
        for (const PointEvent &point : events) {
            if (point.step != std::exchange(step, point.step))
                follow(point);
        }
    });
}

void NextPointId::follow(const PointEvent &events)
{
    if (events.canBeUndone()) {
        m_before.push_front({events.step, m_next});
        if (m_before.size() > CSvPnts::maxUndoSteps)
            m_before.pop_back();
    } else if (events.isUndo) {
        const auto before = std::ranges::find(m_before, events.step, &Before::step);
        if (before != m_before.end())
            SetNextPointIdText(before->name);
    }
}

void NextPointId::setRange(int lowest, bool alphaNumeric)
{
    m_lowest = std::max(lowest, 1);
    m_alphaNumeric = alphaNumeric;
}

void NextPointId::SetNextPointIdText(const QString &text)
{
    QString next = text.left(pointfieldsize::name);
    if (m_points.CheckPointName(next))
        next = m_next;
    if (next.isEmpty())
        next = QString::number(m_lowest);
    // If no higher number is possible, the surveyor has to type the name.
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
