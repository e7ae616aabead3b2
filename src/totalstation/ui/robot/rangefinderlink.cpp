#include "totalstation/ui/robot/rangefinderlink.h"

#include "foundation/text.h"
#include "shell/ui/workbench.h"
#include "text_robot.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/editex.h"
#include "units/surveyutility.h"

bool RangefinderLink::NoRangefinderLink() const
{
    return !m_tools.isInUse() || !m_tools.station().model().IsRangefinder();
}

QString RangefinderLink::GetRangefinderMenuText() const
{
    return CLoadStr(text::RangefinderWaiting).arg(m_tools.station().state().disto.deviceName);
}

QString RangefinderLink::GetRangefinderDistanceText() const
{
    return m_tools.bench().units.FormatDistance(m_metres, false, unit::Metre);
}

void RangefinderLink::SetRangefinderTarget(CEditEx *field)
{
    disconnect(m_waiting);
    if (!field)
        return;
    m_waiting = connect(
        &m_tools.station(), &T2::distoRead, field, [this, field](const T2DistoReading &reading, bool isDirection) {
            if (isDirection)
                return;
            m_metres = reading.distanceMetres;
            field->ReadingReady();
        });
}
