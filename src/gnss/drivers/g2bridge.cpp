#include "gnss/drivers/g2bridge.h"

G2Bridge::G2Bridge(G2Base &driver, DeviceAccess access)
    : m_driver(driver),
      m_leave(std::move(access.leave)),
      m_parser(driver.m_parser),
      m_framing(driver.Port.GetFramingMode()),
      m_framingPauseMs(driver.Port.GetFramingPause()),
      m_terminators(driver.Port.GetTerminators()),
      m_reportsSilence(driver.Port.InactivityReporting())
{
    ++driver.m_bridges;
    driver.Port.SetInactivityReporting(false);
    if (access.enter)
        m_verdict = access.enter();
    if (!isAccepted(m_verdict))
        return;
    if (access.parse)
        driver.m_parser = std::move(access.parse);
    if (access.framing)
        driver.Port.SetFramingMode(*access.framing);
    if (access.terminators)
        driver.Port.SetTerminators(*access.terminators);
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
