#include "gnss/base/basecourse.h"

#include "gnss/base/baseposition.h"
#include "gnss/g2.h"
#include "gnss/measure/gnssreading.h"
#include "job/jobstate.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfile.h"

#include <algorithm>

BaseCourse::BaseCourse(const Desk &desk) : m_desk(desk), m_records(desk.project)
{
    connect(&desk.gnss, &G2::connected, this, &BaseCourse::takeConnection);
    connect(&desk.gnss, &G2::driverChanged, this, &BaseCourse::takeState);
    connect(&desk.gnss, &G2::requestFinished, this, &BaseCourse::takeAnswer);
    connect(&desk.project.points(), &CSvPnts::orientationLost, this, &BaseCourse::takeRecords);
}

// ---- What the receiver does

/// The working profile is that of its receiver.
bool BaseCourse::isOurs() const
{
    const structProfileG2 &profile = m_desk.gnss.Config.Profile;
    return m_place && profile.GNSSMode == InstrumentKind::GnssReference && profile.GNSSProfile == m_profile;
}

/// One that was left sending may send still. Any other one has to get its place anew.
void BaseCourse::takeConnection(bool isConnected)
{
    m_isConnected = isConnected && isOurs();
    if (m_isConnected && m_sent)
        m_request = m_desk.gnss.Request([given = *m_sent](G2Base &driver) { return driver.RecogniseBase(given); });
    else if (m_isConnected)
        m_place.reset();
    update();
}

void BaseCourse::takeState(const G2DriverState &state)
{
    if (!m_desk.gnss.IsConnected()) {
        m_isConnected = false;
        m_request = 0;
    } else if (m_isConnected) {
        const bool isNew = state.Given
            && !(m_sent && m_sent->Mark == state.Given->Mark && m_sent->AntennaHeight == state.Given->AntennaHeight);
        const bool isEnded = m_sent && !state.Given && state.Measures;
        if (state.Given || isEnded)
            m_sent = state.Given;
        if (isNew || isEnded)
            m_desk.host.SaveSettings(); // the program may end without a word
    }
    update();
}

void BaseCourse::takeAnswer(int request, G2Verdict verdict)
{
    if (!m_request || request != m_request)
        return;
    m_request = 0;
    if (verdict == G2Verdict::Refused) { // it is no base any more
        m_sent.reset();
        m_place.reset();
        m_desk.host.SaveSettings();
        m_desk.questions.tellSilent();
    }
    update();
}

BaseCheck BaseCourse::check() const
{
    G2DriverState state = m_desk.gnss.DriverState();
    if (m_isConnected && m_sent && !state.Measures && (!state.Given || m_request)) {
        state.Given = m_sent;
        state.Given->IsUncertain = true;
    }
    const BasePlace *const base = place();
    return {m_desk.gnss.Config, state, m_desk.gnss.GetDataCopy(), base ? std::optional(base->mark) : std::nullopt};
}

void BaseCourse::update()
{
    const G2 &gnss = m_desk.gnss;
    const BaseCheck now = check();
    const bool isReached = m_isConnected && (gnss.IsReceiverResponding() || gnss.IsStartingBase());
    m_phase = !m_place         ? Nowhere
        : m_sent && !isReached ? OutOfReach
        : now.isSending()      ? Sending
        : now.isUncertain()    ? MaySend
                               : Placed;
    m_desk.gnss.SetBaseWork(now.isSending() ? (now.isOutdated() ? BaseWork::SendsOldPlace : BaseWork::Sends)
            : now.isUncertain()             ? BaseWork::MaySend
                                            : BaseWork::Silent);
    emit changed();
}

const BasePlace *BaseCourse::place() const { return m_place && m_isConnected ? &*m_place : nullptr; }

bool BaseCourse::lacksPlace() const
{
    return m_desk.gnss.Config.Profile.GNSSMode == InstrumentKind::GnssReference && m_desk.gnss.IsConnected()
        && !place();
}

bool BaseCourse::isRunning() const { return check().isRunning(); }

// ---- The surveyor gives it a place

double BaseCourse::antennaHeight() const { return m_desk.gnss.Config.GetAntennaHeight(HeightToPhaseCentre); }

void BaseCourse::keep(const BasePlace &place)
{
    m_place = place;
    structReferenceG2 &reference = m_desk.gnss.Config.Profile.Reference;
    reference.ReferenceLatitude = place.mark.latitude;
    reference.ReferenceLongitude = place.mark.longitude;
    reference.ReferenceHeight = place.mark.height;
    m_desk.host.SaveSettings();
}

BaseWord BaseCourse::wordOf(const BasePlace &place) const
{
    const CGPSConfig &config = m_desk.gnss.Config;
    CSvPnts &points = m_desk.project.points();
    const CgPointQM *point = points.FindPoint(place.point);
    return {.mark = place.mark,
        .antennaHeight = place.antennaHeight,
        .measuredHeight = config.GetAntennaHeight(HeightAsMeasured),
        .antenna = antennaNote(config),
        .point = place.point,
        .isAverage = place.origin == BasePlace::Averaged,
        .isOnGrid = point ? points.ellipsoidal().isOnGrid(*point) : place.origin == BasePlace::OnGrid};
}

/// Another set-up on the point of an earlier one, or on its mark.
std::optional<Failure> BaseCourse::findEarlier(BaseWord &word) const
{
    std::vector<BaseRecords::Base> bases;
    auto failure = m_records.bases(bases);
    const auto same = std::find_if(bases.rbegin(), bases.rend(), [&word](const BaseRecords::Base &base) {
        return isSameMark(base.mark, word.mark) || (!word.point.isEmpty() && base.point == word.point);
    });
    if (same != bases.rend()) {
        word.how = BaseNote::SameMark;
        word.of = same->reference;
    }
    return failure;
}

bool BaseCourse::setUp(BasePlace place)
{
    G2 &gnss = m_desk.gnss;
    auto misfit = check().misfitOf(place.mark);
    if (!misfit && gnss.IsConnected() && m_desk.run(g2tasks::measureOwnPosition()))
        misfit = check().misfitOf(place.mark);
    if (place.origin != BasePlace::Averaged && misfit && misfit->isTooFar()) {
        m_desk.questions.tellTooFar(misfit->distance);
        return false;
    }
    place.project = m_desk.host.ProjectFolder();
    place.antennaHeight = antennaHeight();
    BaseWord word = wordOf(place);
    auto failure = findEarlier(word);
    const QString stored = failure || !place.point.isEmpty() ? QString() : storePoint(place, word);
    if (!failure && stored.isEmpty())
        failure = place.tiedTo.isEmpty() ? m_records.record(word) : Failure{};
    if (!stored.isEmpty())
        place.point = stored;
    std::vector<BaseRecords::Base> bases;
    failure = failure ? failure : m_records.bases(bases);
    if (!failure && !place.tiedTo.isEmpty())
        failure = m_desk.tie(place.tiedTo, place.mark);
    if (failure) {
        if (!failure->text.isEmpty())
            m_desk.questions.tellFailure(*failure);
        return false;
    }
    place.said = bases.back().reference;
    if (gnss.DriverState().LinkState != LinkIsClosed) // it would go on sending the position before
        m_desk.run(g2tasks::closeCorrectionLink());
    m_profile = gnss.Config.Profile.GNSSProfile;
    m_isConnected = gnss.IsConnected();
    m_sent = gnss.DriverState().Given;
    keep(place);
    update();
    return true;
}

QString BaseCourse::storePoint(const BasePlace &place, BaseWord word)
{
    KnownPosition position
        = KnownPosition::ofGeodetic(m_desk.host, place.mark.latitude, place.mark.longitude, place.mark.height);
    if (const auto known = m_desk.project.points().pointRecord(place.tiedTo))
        position.place = *known; // the new transformation puts the base there
    return m_desk.questions.storePoint(place, position, [&word](RawWriter &records, const Pnt &stored) {
        word.point = stored.name;
        BaseRecords::write(records, word);
        records.WriteGnssPoint(stored);
    });
}

/// A wrong height under an average moves the mark, since the antenna is where it was.
void BaseCourse::follow()
{
    if (!place() || m_place->project != m_desk.host.ProjectFolder()
        || std::abs(m_place->antennaHeight - antennaHeight()) <= sameHeightMetres)
        return update();
    BasePlace corrected = *m_place;
    corrected.antennaHeight = antennaHeight();
    if (corrected.origin == BasePlace::Averaged)
        corrected.mark.height += m_place->antennaHeight - corrected.antennaHeight;
    BaseWord word = wordOf(corrected);
    word.how = BaseNote::SameBase;
    word.of = corrected.said;
    const auto failure = m_records.record(word);
    if (!failure)
        keep(corrected);
    update();
    m_desk.questions.tellCorrected(failure);
}

/// What the surveyor has corrected there since. The receiver sends the old place until the base is started again.
void BaseCourse::takeRecords()
{
    if (!place() || m_place->project != m_desk.host.ProjectFolder())
        return;
    const BaseSites &bases = m_desk.project.points().ellipsoidal().bases();
    const auto last = bases.lastOf(m_place->said);
    if (!last)
        return;
    const BaseSites::Said now = bases.now(*last);
    BasePlace place = *m_place;
    std::tie(place.mark, place.point, place.said) = std::tuple(now.mark, now.pointNow, bases.reference(*last));
    if (std::abs(place.antennaHeight - now.antennaHeight) > sameHeightMetres) {
        place.antennaHeight = now.antennaHeight;
        m_desk.gnss.Config.Profile.Antenna.AntHeight = now.measuredHeight;
        m_desk.gnss.ProfileChanged();
    }
    keep(place);
    update();
}

GeodeticPosition BaseCourse::whereNow(const GnssPointRecord &measured, const GeodeticPosition &there) const
{
    BaseSites bases = m_desk.project.points().ellipsoidal().bases();
    if (bases.isEmpty())
        return there;
    const PntXYZ by = bases.shiftOf({bases.heard(heardBase(measured))});
    return lengthOf(by) > sameHeightMetres ? shifted(there, by) : there;
}

// ---- The next run of the program

void BaseCourse::read(IniStore &settings)
{
    const KeptBase base = readBase(settings);
    m_profile = base.profile;
    m_place = base.place;
    m_sent = base.sent;
    update();
}

void BaseCourse::write(IniStore &settings) const { writeBase(settings, {m_profile, m_place, m_sent}); }
