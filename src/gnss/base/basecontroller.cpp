#include "gnss/base/basecontroller.h"

#include "gnss/g2.h"
#include "gnss/measure/gnssreading.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/pointstore.h"
#include "project/projectsession.h"
#include "text_gnss_base.h"

#include <tuple>

namespace {

constexpr double sameHeightMetres = 0.0006; // records round to millimetres
constexpr double sameMarkMetres = 0.001; // more than the rounding of stored coordinates

} // namespace

BaseStatus::BaseStatus(
    const CGPSConfig &config, const G2DriverState &state, const std::optional<GeodeticPosition> &mark)
    : m_config(config),
      m_given(state.Given),
      m_mark(mark),
      m_measures(state.Measures),
      m_isLinkUp(state.Responding && state.LinkState != LinkIsClosed
          && (config.Profile.CorrectionMode != LinkInternet || state.Internet == InternetState::Working))
{
}

bool BaseStatus::isOutdated() const
{
    if (!m_given)
        return false;
    const G2DataPosGeod &given = m_given->Mark;
    const bool isOnMark = !m_mark
        || metresBetween(*m_mark, geodeticAt(given.Latitude, given.Longitude, given.Height)) <= sameMarkMetres;
    const double height = m_config.GetAntennaHeight(HeightToPhaseCentre);
    return !isOnMark || m_given->AntennaId != m_config.Profile.Antenna.AntModel
        || std::abs(m_given->AntennaHeight - height) > sameHeightMetres;
}

BaseController::BaseController(const Context &context) : m_context(context)
{
    connect(&context.gnss, &G2::connected, this, [this] {
        m_mark.reset();
        update();
    });
    connect(&context.gnss, &G2::driverChanged, this, &BaseController::update);
    connect(&context.gnss, &G2::newData, this, [this] {
        if (m_mark) // another project may be open, or its records may have placed the base elsewhere
            update();
    });
}

BaseStatus BaseController::check() const
{
    return {
        m_context.gnss.Config, m_context.gnss.DriverState(), m_mark ? std::optional(corrected(*m_mark)) : std::nullopt};
}

void BaseController::update()
{
    const BaseStatus now = check();
    const bool isDoubtful = now.isUncertain() || (now.isSending() && (!isRecorded() || now.isOutdated()));
    m_context.gnss.SetBaseTransmission(isDoubtful ? BaseTransmission::Uncertain
            : now.isSending()                     ? BaseTransmission::Sends
                                                  : BaseTransmission::Silent);
}

bool BaseController::lacksPlace() const
{
    return m_context.gnss.Config.Profile.GNSSMode == InstrumentKind::GnssReference && m_context.gnss.IsConnected()
        && !isRecorded();
}

bool BaseController::isRecorded() const
{
    return m_mark && GnssBases(m_context.project.points().ellipsoidal().bases()).findBase(*m_mark) >= 0;
}

// ---- Setting up the base

/// Returns true if the mark is too far from the position that the receiver measures itself; the surveyor is told. A
/// receiver that works as a base reports the position that it was given, so its work as a base is ended first. Also
/// returns true if that fails.
bool BaseController::isTooFar(const GeodeticPosition &mark)
{
    if (!misfitOf(mark, m_context.gnss.GetDataCopy()) && m_context.gnss.IsConnected()
        && !m_context.run(g2tasks::measureOwnPosition()))
        return true;
    const auto misfit = misfitOf(mark, m_context.gnss.GetDataCopy());
    if (!misfit || !misfit->isTooFar())
        return false;
    m_context.questions.tell(CLoadStr(text::BaseTooFar).arg(misfit->distance / 1000, 0, 'f', 3));
    return true;
}

BasePlace BaseController::placeOn(const Pnt &point, const GeodeticPosition &average) const
{
    const CSvPnts &points = m_context.project.points();
    const CgPointQM &stored = *points.FindPoint(point.name);
    const KnownPosition known = KnownPosition::ofPoint(m_context.host, point, points.positionOf(stored));
    if (!known.isComplete() || BaseMisfit{metresBetween(known.geodetic, average)}.isTooFar())
        return {.mark = average, .isAverage = true, .tiedTo = point.name};
    return {.mark = known.geodetic, .point = point, .isOnGrid = known.isOnGrid};
}

bool BaseController::setUp(BasePlace place)
{
    G2 &gnss = m_context.gnss;
    if (!place.isAverage && isTooFar(place.mark))
        return false;
    auto failure = record(place);
    if (!failure && !place.tiedTo.isEmpty())
        failure = m_context.tie(place.tiedTo, place.mark);
    if (failure) {
        m_context.questions.tell(failure->text);
        return false;
    }
    if (gnss.DriverState().LinkState != LinkIsClosed) // otherwise it would continue to send the previous position
        m_context.run(g2tasks::closeCorrectionLink());
    m_mark = place.mark;
    structReferenceG2 &reference = gnss.Config.Profile.Reference;
    reference.ReferenceLatitude = place.mark.latitude;
    reference.ReferenceLongitude = place.mark.longitude;
    reference.ReferenceHeight = place.mark.height;
    m_context.host.SaveSettings();
    update();
    return true;
}

/// Records the base, in one undo step with the point that the surveyor may store for it.
std::optional<Failure> BaseController::record(BasePlace &place)
{
    const CGPSConfig &config = m_context.gnss.Config;
    RecordedBase recordedBase{.mark = place.mark,
        .antennaHeight = config.GetAntennaHeight(HeightToPhaseCentre),
        .measuredHeight = config.GetAntennaHeight(HeightAsMeasured),
        .antenna = antennaNote(config),
        .point = place.point ? place.point->name : QString(),
        .isAverage = place.isAverage && place.tiedTo.isEmpty(),
        .isOnGrid = place.isOnGrid};
    if (!place.point) {
        auto position
            = KnownPosition::ofGeodetic(m_context.host, place.mark.latitude, place.mark.longitude, place.mark.height);
        if (const auto known = m_context.project.points().pointRecord(place.tiedTo))
            position.place = *known; // the new local transformation will place the base there
        place.point = m_context.questions.storePoint(place, position, [&](RawWriter &records, const Pnt &stored) {
            recordedBase.point = place.tiedTo.isEmpty() ? stored.name : place.tiedTo;
            recordedBase.write(records);
            records.WriteGnssPoint(stored);
        });
        if (place.point)
            return std::nullopt;
        if (!place.tiedTo.isEmpty())
            return Failure{CLoadStr(text::BaseAverageNeedsPoint)};
    }
    return BaseRecords(m_context.project).record(recordedBase);
}

GeodeticPosition BaseController::corrected(const GeodeticPosition &mark) const
{
    GnssBases bases = m_context.project.points().ellipsoidal().bases();
    const int index = bases.findBase(mark);
    return index < 0 ? mark : bases.now(index).mark;
}

void BaseController::follow(Reading &reading) const
{
    auto &gnss = reading.gnss;
    GnssBases bases = m_context.project.points().ellipsoidal().bases();
    if (!gnss || m_context.gnss.Config.Profile.GNSSMode != InstrumentKind::GnssRover || bases.isEmpty())
        return;
    const PntXYZ by = bases.shiftOf({bases.findBase(receivedBasePosition(gnss->record))});
    if (lengthOf(by) <= sameHeightMetres)
        return;
    const GeodeticPosition now = shifted(geodeticAt(gnss->latitude, gnss->longitude, gnss->height), by);
    reading.place = positionsOf(m_context.host).toProject(now.latitude, now.longitude, now.height).point;
    std::tie(gnss->latitude, gnss->longitude, gnss->height) = std::tie(now.latitude, now.longitude, now.height);
}

G2Data BaseController::shown(G2Data epoch) const
{
    if (auto reading = readingOf(epoch.ToStatistics(), m_context.gnss.Config, m_context.host)) {
        follow(*reading);
        G2DataPosGeod &here = epoch.Position.Geodetic;
        std::tie(here.Latitude, here.Longitude, here.Height)
            = std::tie(reading->gnss->latitude, reading->gnss->longitude, reading->gnss->height);
    }
    return epoch;
}
