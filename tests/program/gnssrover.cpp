#include "gnssrover.h"

#include "gnss/ui/gnsstools.h"
#include "instrument/ui/instrumenttools.h"
#include "project/projectcoordsys.h"

GnssRover::GnssRover(Program &program, const NmeaSource::Settings &settings)
    : m_program(program),
      m_source(settings),
      m_port(
          SimulatedPort::Pty,
          [this] {
              const std::lock_guard lock(m_mutex);
              return m_source.next().sentences;
          },
          settings.rate)
{
    constexpr int rtkFixedSet = 2;
    CGPSConfig &config = gnss().Config;
    config.FillProfileCombo(InstrumentKind::GnssRover);
    config.Profile.Tolerance = rtkFixedSet;
    config.NormaliseProfile(InstrumentKind::GnssRover);
    config.Profile.Antenna.AntHeight = 2;
    config.StoreCurrentProfile();
    gnss().SetPlaces([name = m_port.name()](int) { return name; }, program.bench().folders.data, [] { return false; });
}

G2 &GnssRover::gnss() const { return m_program.bench().subjects.get<GnssTools>().gnss(); }

void GnssRover::useSystem(const QString &key) const
{
    EXPECT_FALSE(m_program.bench().coordSys.ChangeProjectSystem({key, QStringLiteral("Ellipsoidal"), {}}));
}

void GnssRover::connectByTaps() const
{
    SurveyorHand &hand = m_program.hand;
    hand.at({}).then([this] { emit m_program.bench().frame.projectOpened(true); });
    hand.at("Instrument").tap("GNSS rover").tap("Connect");
    hand.at({}).until("a fix", [this] { return gnss().GetSolutionStatus() == SOLUTION_FIXED; });
}

void GnssRover::setCorrectionAge(double seconds)
{
    const std::lock_guard lock(m_mutex);
    m_source.setCorrectionAge(seconds);
}

void GnssRover::setQuality(int quality)
{
    const std::lock_guard lock(m_mutex);
    m_source.setQuality(quality);
}

void GnssRover::moveTo(double latitude, double longitude)
{
    const std::lock_guard lock(m_mutex);
    m_source.moveTo(latitude, longitude);
}

void GnssRover::walkTo(double latitude, double longitude)
{
    m_program.hand.at({}).then([=, this] { moveTo(latitude, longitude); });
    m_program.hand.until("the new position", [=, this] {
        const auto live = m_program.bench().subjects.get<InstrumentTools>().instruments().current().live();
        return live && std::hypot(live->gnss->latitude - latitude, live->gnss->longitude - longitude) < 1e-6;
    });
}
