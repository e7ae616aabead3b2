#include "gnss/measure/gnssmeasure.h"

#include "foundation/text.h"
#include "gnss/data/epochclock.h"
#include "gnss/data/solutiontext.h"
#include "text_gnss.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

namespace {

constexpr int completeSound = 2;

MeasureValue::Mark markOf(bool isGood) { return isGood ? MeasureValue::Good : MeasureValue::Bad; }

QString duration(double seconds)
{
    return seconds < 60 ? QString::asprintf("%.0f sec", seconds) : QString::asprintf("%.0f min", seconds / 60);
}

} // namespace

GnssMeasure::GnssMeasure(G2 &gnss, GnssHost &host, bool isForStaking, QObject *parent)
    : QObject(parent),
      m_gnss(gnss),
      m_host(host),
      m_isForStaking(isForStaking)
{
}

GnssMeasure::~GnssMeasure()
{
    if (m_isRunning)
        end();
}

GnssMeasure::Needs GnssMeasure::NeedsBefore() const
{
    const structToleranceG2 &tolerance = m_gnss.Config.Profile.activeTolerance();
    Needs needs;
    needs.realTimeTolerances = m_isForStaking && !tolerance.RealTime;
    needs.rawLogging = (tolerance.PostProcess || m_gnss.Settings.GPSPositionTagging)
        && m_gnss.DriverState().LoggingState != LoggingOn;
    return needs;
}

void GnssMeasure::Begin()
{
    m_tolerance = m_gnss.Config.Profile.activeTolerance();
    m_occupation.SetAveragingParameters(m_tolerance);
    m_view = {};
    m_view.hasRealTime = m_tolerance.RealTime;
    m_view.hasLogging = m_tolerance.PostProcess;
    m_view.hasStartButton = m_tolerance.PostProcess && m_tolerance.PPUsage == LogStartedByHand;
    m_view.epochsNeeded = m_tolerance.Observations;
    m_view.antennaHeight = m_host.Units().fromMetres(m_gnss.Config.GetAntennaHeight(HeightAsMeasured));
    if (m_tolerance.RealTime)
        showLimits();
    m_gnss.SetMeasuring(true);
    // Finds out whether a log started before this connection is running, which gets marks too.
    if (m_gnss.Config.Model.RawFormats)
        m_gnss.Request(g2tasks::queryLogging().operation);
    m_gnss.Request([](G2Base &driver) { return driver.SetDynamics(false, true); });
    m_begunMs = EpochClock::nowMs();
    m_startTime = gpsTimeOrigin;
    m_isStartMarked = m_isLoggingMarked = false;
    connect(&m_gnss, &G2::newData, this, &GnssMeasure::take, Qt::UniqueConnection);
    m_isRunning = true;
}

void GnssMeasure::StartPressed()
{
    m_isStartedByHand = true;
    m_view.hasStartButton = false;
    emit changed();
}

void GnssMeasure::take(const G2Data &data)
{
    if (!m_isRunning || m_isWaitingForName)
        return;
    if (!data.Position.IsMeasuredSince(m_begunMs)) {
        m_view.tolerance = {CLoadStr(text::WaitsForNewPositions), MeasureValue::Plain};
        emit changed();
        return;
    }
    if (m_startTime == gpsTimeOrigin)
        m_startTime = data.Position.Time;
    EpochConditions conditions = m_gnss.Conditions();
    conditions.isStartedByHand = m_isStartedByHand;
    m_isOccupied = m_occupation.UpdateOccupation(data, conditions, m_gnss.Conversion());
    m_endTime = data.Position.Time;
    const bool isLogging = m_gnss.DriverState().LoggingState == LoggingOn;
    if (m_tolerance.RealTime && !m_isLoggingMarked && isLogging)
        markStart();
    if (m_tolerance.PostProcess && m_occupation.Statistics().AverageState && !m_isLoggingMarked && isLogging) {
        markStart();
        m_startTime = data.Position.Time;
        m_isLoggingMarked = true;
    }
    show(data);
    completeWhenDone();
    emit changed();
}

/// Reports the end of the occupation, but not while the surveyor is being asked for the point's name, however few
/// epochs are needed.
void GnssMeasure::completeWhenDone()
{
    if (!m_isOccupied || m_isWaitingForName || std::exchange(m_view.isComplete, true))
        return;
    m_host.PlaySoundEvent(completeSound);
    emit completed();
}

void GnssMeasure::showLimits()
{
    const auto atMost = [](const QString &limit) { return CLoadStr(text::LargestValue).arg(limit); };
    m_view.solution.limit
        = CLoadStr(text::SmallestValue).arg(GetSolutionText(m_tolerance.Solution, m_gnss.Config.Model));
    m_view.horizontalPrecision.limit = atMost(length(m_tolerance.StdDevHorz));
    m_view.verticalPrecision.limit = atMost(length(m_tolerance.StdDevVert));
    m_view.pdop.limit = atMost(QString::number(m_tolerance.PDOP, 'f', 2));
    m_view.satellites.limit = CLoadStr(text::SmallestValue).arg(m_tolerance.SVs);
}

void GnssMeasure::show(const G2Data &data)
{
    const G2DataStatistics &s = m_occupation.Statistics();
    G2Data shown = data; // old corrections change the solution shown, not the one that was averaged
    shown.ApplyCorrectionAgeLimit(m_tolerance.Solution, m_gnss.Settings.GPSRealTimeMaxAge, false, false);
    // Show the poorest values of the averaged epochs, because these are stored. Until the average is complete, the
    // current epoch counts too.
    const bool isAveraged = s.RealTimeActive || s.LogActive;
    int solution = isAveraged ? s.SolutionType : shown.Position.SolutionType;
    double pdop = isAveraged ? s.PDOP : data.Satellites.PositionDilution();
    int satellites = isAveraged ? s.SatellitesUsed : data.Satellites.SatellitesUsed;
    if (s.Obs > 0) {
        solution = std::min(solution, s.SolutionType);
        pdop = std::max(pdop, s.PDOP);
        satellites = std::min(satellites, s.SatellitesUsed);
    }
    m_view.isRough = solution <= SOLUTION_SBAS;
    m_view.solution.text = GetSolutionText(solution, m_gnss.Config.Model, true);
    m_view.pdop.text = QString::number(pdop, 'f', 2);
    m_view.satellites.text = QString::number(satellites);
    if (m_tolerance.RealTime) {
        m_view.solution.mark = markOf(solution >= m_tolerance.Solution);
        m_view.pdop.mark = markOf(pdop > 0 && pdop <= m_tolerance.PDOP);
        m_view.satellites.mark = markOf(satellites >= m_tolerance.SVs);
        m_view.tolerance = {s.Message, s.RealTimeActive ? MeasureValue::Good : MeasureValue::Plain};
        m_view.epochs = s.Obs;
    }
    showPrecision(s.Geodetic);
    m_view.average = s.Geodetic == G2DataPosGeod() ? std::nullopt : readingOf(s, m_gnss.Config, m_host);
    if (m_tolerance.PostProcess) {
        m_view.logging = {s.Message2, s.LogActive ? MeasureValue::Good : MeasureValue::Plain};
        m_view.loggingTime.text = duration(s.LogMilliseconds * 0.001);
    }
}

void GnssMeasure::showPrecision(const G2DataPosGeod &mean)
{
    // The limit applies to north and to east. Like all windows, this one shows the larger deviation.
    const double horizontal = std::max(mean.SigmaLatitude, mean.SigmaLongitude);
    const bool isKnown = mean.SigmaHeight > 0; // before the first epoch it is 0, which would look perfect
    m_view.horizontalPrecision.text = isKnown ? length(horizontal) : QString();
    m_view.verticalPrecision.text = isKnown ? length(mean.SigmaHeight) : QString();
    const auto mark = [isMarked = isKnown && m_tolerance.RealTime](double deviation, double limit) {
        return isMarked ? markOf(deviation <= limit) : MeasureValue::Plain;
    };
    m_view.horizontalPrecision.mark = mark(horizontal, m_tolerance.StdDevHorz);
    m_view.verticalPrecision.mark = mark(mean.SigmaHeight, m_tolerance.StdDevVert);
}

QString GnssMeasure::length(double metres) const { return m_host.Units().FormatDistance(metres, false, unit::Metre); }

void GnssMeasure::markStart()
{
    if (m_isStartMarked || m_isWaitingForName || m_gnss.Settings.GPSPositionTagging)
        return;
    if (m_gnss.DriverState().EventsTakeNames) {
        if (m_view.isComplete) // the window that stores the point is already asking for its name
            return;
        m_isWaitingForName = true;
        emit nameWanted();
        return;
    }
    markEvent(G2Event::Begin);
    m_isStartMarked = true;
}

void GnssMeasure::NameAtStart(const QString &name, const QString &description)
{
    m_name = name;
    m_description = description;
    markEvent(G2Event::Begin);
    m_isStartMarked = true;
    m_isWaitingForName = false;
    completeWhenDone();
    emit changed();
}

void GnssMeasure::markEvent(G2Event event)
{
    m_gnss.Request([event, name = m_name, description = m_description](
                       G2Base &driver) { return driver.MarkEvent(event, name, description); });
}

std::optional<Reading> GnssMeasure::Result() const
{
    if (!m_view.isComplete)
        return std::nullopt;
    G2DataStatistics statistics = m_occupation.Statistics();
    statistics.StartTime = m_startTime;
    statistics.StopTime = m_endTime;
    statistics.LogActive |= m_isLoggingMarked;
    std::optional<Reading> reading = readingOf(statistics, m_gnss.Config, m_host);
    if (reading) {
        reading->name = m_name;
        reading->code = m_description;
        reading->gnss->record.staked = m_isForStaking;
    }
    return reading;
}

void GnssMeasure::Stored(const Pnt &point)
{
    m_name = point.name;
    m_description = point.code;
    if (m_isStartMarked)
        markEvent(G2Event::End);
    end();
}

void GnssMeasure::Cancel()
{
    if (m_isStartMarked)
        markEvent(G2Event::Cancel);
    end();
}

void GnssMeasure::end()
{
    m_isRunning = false;
    m_gnss.disconnect(this);
    m_gnss.SetMeasuring(false);
    m_gnss.Request([](G2Base &driver) { return driver.SetDynamics(true, true); });
}
