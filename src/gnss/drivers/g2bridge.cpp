#include "gnss/drivers/g2bridge.h"

G2Bridge::G2Bridge(G2Base &driver, DeviceAccess way)
    : m_driver(driver),
      m_leave(std::move(way.leave)),
      m_parser(driver.m_parser),
      m_framing(driver.Port.GetFramingMode()),
      m_framingPauseMs(driver.Port.GetFramingPause()),
      m_terminators(driver.Port.GetTerminators()),
      m_reportsSilence(driver.Port.InactivityReporting())
{
    ++driver.m_bridges;
    driver.Port.SetInactivityReporting(false);
    if (way.enter)
        m_verdict = way.enter();
    if (!isAccepted(m_verdict))
        return;
    if (way.parse)
        driver.m_parser = std::move(way.parse);
    if (way.framing)
        driver.Port.SetFramingMode(*way.framing);
    if (way.terminators)
        driver.Port.SetTerminators(*way.terminators);
}

G2Bridge::~G2Bridge()
{
    m_driver.m_parser = std::move(m_parser);
    m_driver.Port.SetFramingMode(m_framing, m_framingPauseMs);
    m_driver.Port.SetTerminators(m_terminators);
    if (m_leave && m_verdict != G2Verdict::Refused)
        m_driver.RunEvenIfCancelled(m_leave);
    m_driver.Port.SetInactivityReporting(m_reportsSilence);
    --m_driver.m_bridges;
}
