#include "totalstation/ui/typedinstrument.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "shell/ui/workbench.h"
#include "text_totalstation.h"
#include "totalstation/ui/connectedstation.h"
#include "totalstation/ui/totalstationtools.h"

TypedInstrument::TypedInstrument(TotalStationTools &tools, Ask ask)
    : TotalStationInstrument(tools.station(), tools.bench().job),
      m_tools(tools),
      m_askShot(std::move(ask))
{
}

void TypedInstrument::setConnected(bool isConnected)
{
    m_isConnected = isConnected;
    emit m_tools.station().changed();
}

std::optional<Failure> TypedInstrument::whyNot(const Want &want) const
{
    if (!m_isConnected)
        return Failure{CLoadStr(text::T2NotConnected)};
    return whyNotWithSetup(want);
}

MeasureMode TypedInstrument::defaultMode() const { return usualMeasureMode(m_tools, isOriented()); }

void TypedInstrument::startMeasuring(const Want &want)
{
    prepareFor(want);
    const CProfileT2 &profile = m_tools.station().GetProfile();
    for (bool goesOn = true; goesOn && isMeasuring();) {
        std::optional<Shot> shot = m_askShot(want);
        if (!shot)
            return finish(Failure());
        if (shot->slope < profile.EDMDistMin || shot->slope > profile.EDMDistMax)
            return finish(Failure{t2::GetErrorText({t2::Status::OutsideLimits}, profile.ModelId)});
        describeToRecords();
        m_tools.bench().job.instrument.prismOffset = 0; // what is typed is the distance itself
        goesOn = deliver(toReading(*shot)) && want.isSeries;
    }
    finish();
}
