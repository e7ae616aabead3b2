#include "gnss/base/basecourse.h"

#include "coordsys/localtransformation.h"
#include "gnss/base/baseposition.h"
#include "gnss/g2.h"
#include "gnss/measure/gnssreading.h"
#include "job/jobstate.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/movewatch.h"
#include "job/points/pointstore.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace {

constexpr double usualCorrectionMetres = 10; // by more the surveyor may mean something else
constexpr double sameTripodMetres = 50; // an average may be off by some of them
constexpr double sameHeardMetres = 0.01; // receivers round what they tell
constexpr double tallestPole = 2.6; // a base that stands higher may have been given its true height
constexpr double largestUndulation = 110; // of a geoid, metres

GeodeticPosition markOf(const G2GivenPosition &given)
{
    return geodeticAt(given.Mark.Latitude, given.Mark.Longitude, given.Mark.Height);
}

bool isSameHeight(double one, double other) { return std::abs(one - other) <= sameHeightMetres; }

bool isOnMark(const GeodeticPosition &heard, const GeodeticPosition &mark)
{
    constexpr double sameMetres = 0.01, highestTripod = 5;
    return metresBetween(geodeticAt(heard.latitude, heard.longitude, mark.height), mark) <= sameMetres
        && std::abs(heard.height - mark.height) <= highestTripod;
}

} // namespace

BaseCourse::BaseCourse(const Desk &desk)
    : m_desk(desk),
      m_records(desk.project),
      m_taken(desk.project.points(), desk.project.job())
{
    const CSvPnts &points = desk.project.points();
    connect(&points, &CSvPnts::pointsChanged, this, &BaseCourse::noteMoved);
    connect(&points, &CSvPnts::pointsReplaced, this, [this] {
        m_moved.clear();
        m_taken.clear();
        followSoon();
    });
    connect(&desk.project, &CQuillmarkDoc::opened, this, [this] {
        m_hasJoinedBases = m_desk.project.report().hasJoinedFile;
        m_isTold = false;
        followSoon();
    });
    connect(&desk.gnss, &G2::connected, this, &BaseCourse::takeConnection);
    connect(&desk.gnss, &G2::driverChanged, this, &BaseCourse::takeState);
    connect(&desk.gnss, &G2::requestFinished, this, &BaseCourse::takeAnswer);
    desk.project.addPart(this);
}

BaseCourse::~BaseCourse() { m_desk.project.removePart(this); }

// ---- What the receiver does

/// The working profile is that of its receiver. It got another name when its copy took its place.
bool BaseCourse::isOurs() const
{
    const CGPSConfig &config = m_desk.gnss.Config;
    if (!m_place || config.Profile.GNSSMode != InstrumentKind::GnssReference)
        return false;
    if (config.Profile.GNSSProfile == m_profile)
        return true;
    for (int i = 0; i < config.GetCount(); ++i) {
        if (config.GetAt(i).GNSSMode == InstrumentKind::GnssReference && config.GetAt(i).GNSSProfile == m_profile)
            return false;
    }
    const structReferenceG2 &base = config.Profile.Reference;
    return isSameMark(geodeticAt(base.ReferenceLatitude, base.ReferenceLongitude, base.ReferenceHeight), m_place->mark);
}

void BaseCourse::takeConnection(bool isConnected)
{
    m_isConnected = m_hasFormerHeight = isConnected && isOurs();
    if (m_isConnected) {
        m_profile = m_desk.gnss.Config.Profile.GNSSProfile;
        m_mayHaveMoved = m_hasNewRecords = true;
        if (m_sent)
            askReceiver(false);
    }
    update();
}

void BaseCourse::takeState(const G2DriverState &state)
{
    const bool wasOutOfReach = m_phase == OutOfReach;
    if (!m_desk.gnss.IsConnected()) {
        m_isConnected = false;
        m_request = 0;
    } else if (m_isConnected) {
        const bool isNew = state.Given
            && !(m_sent && m_sent->Mark == state.Given->Mark && m_sent->AntennaHeight == state.Given->AntennaHeight);
        const bool isEnded = m_sent && !state.Given && state.Measures;
        if (state.Given || isEnded)
            m_sent = state.Given;
        if (isNew || isEnded) {
            m_recorded.reset();
            m_desk.host.SaveSettings(); // the program may end without a word
        }
    }
    update();
    // Switched off and on, it is no base any more, and answers all the same when it is polled.
    if (wasOutOfReach && m_isConnected && state.Responding && m_sent && !m_request)
        askReceiver(true);
}

void BaseCourse::askReceiver(bool wasSilent)
{
    m_mayHaveMoved = m_hasFormerHeight = true;
    m_wasSilent = wasSilent;
    m_request = m_desk.gnss.Request([given = *m_sent, wasSilent](G2Base &driver) {
        const G2Verdict verdict = driver.RecogniseBase(given);
        if (wasSilent && !isAccepted(verdict) && verdict != G2Verdict::Cancelled)
            driver.Prepare();
        return verdict;
    });
    update();
}

void BaseCourse::takeAnswer(int request, G2Verdict verdict)
{
    if (!m_request || request != m_request)
        return;
    m_request = 0;
    if (verdict == G2Verdict::Refused) { // it is no base any more
        m_sent.reset();
        m_desk.host.SaveSettings();
    }
    update();
    if (m_wasSilent && !isAccepted(verdict) && verdict != G2Verdict::Cancelled)
        m_desk.questions.tell(BaseQuestions::IsSilent, 0);
    else if (m_wasSilent || m_hasNews)
        followSoon();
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
    if (isOurs()) {
        structReferenceG2 &reference = m_desk.gnss.Config.Profile.Reference;
        reference.ReferenceLatitude = place.mark.latitude;
        reference.ReferenceLongitude = place.mark.longitude;
        reference.ReferenceHeight = place.mark.height;
    }
    m_desk.host.SaveSettings();
}

bool BaseCourse::setUp(BasePlace place)
{
    const QScopedValueRollback asking(m_isAsking, true);
    G2 &gnss = m_desk.gnss;
    place.project = m_desk.host.ProjectFolder();
    place.day = m_desk.project.job().now().date();
    place.isAverage = place.origin == BasePlace::Averaged;
    place.antennaHeight = antennaHeight();
    place.isElevation = isAtElevation(place);
    SetUp setUp;
    if ((!place.isAverage && !settleDoubts(place)) || !findEarlier(place, setUp) || !recordSetUp(place, setUp))
        return false;
    if (gnss.DriverState().LinkState != LinkIsClosed) // it would go on sending the position before
        m_desk.run(g2tasks::closeCorrectionLink());
    m_profile = gnss.Config.Profile.GNSSProfile;
    m_isConnected = gnss.IsConnected();
    m_sent = gnss.DriverState().Given;
    m_mayHaveMoved = m_hasFormerHeight = false;
    m_toldOff.reset();
    keep(place);
    update();
    return true;
}

/// Asks about all that speaks against the position. A base that runs is ended for it, since only then the receiver
/// tells where it stands.
bool BaseCourse::settleDoubts(const BasePlace &place)
{
    const GeodeticPosition &mark = place.mark;
    if (!check().misfitOf(mark) && m_desk.gnss.IsConnected() && !m_desk.run(g2tasks::measureOwnPosition()))
        return false;
    for (BaseDoubt doubt : check().doubtsAbout(mark, m_answered)) {
        doubt.isUsual = doubt.kind == BaseDoubt::HeightDiffers && std::abs(doubt.misfit.rise) <= largestUndulation
            && isAtElevation(place);
        if (!m_desk.questions.usesDespite(doubt) || doubt.isRefused())
            return false;
        m_answered.push_back(doubt);
    }
    return true;
}

/// In the open project.
bool BaseCourse::isOnGrid(const BasePlace &place) const
{
    if (place.project != m_desk.host.ProjectFolder())
        return false;
    CSvPnts &points = m_desk.project.points();
    const CgPointQM *point = place.point ? points.FindPoint(place.point->name) : nullptr;
    return point ? points.ellipsoidal().isOnGrid(*point) : place.origin == BasePlace::OnGrid;
}

/// Its rovers measure elevations without a geoid.
bool BaseCourse::isAtElevation(const BasePlace &place) const
{
    const GeodeticPosition &mark = place.mark;
    const PntXYZ there = KnownPosition::ofGeodetic(m_desk.host, mark.latitude, mark.longitude, mark.height).place;
    return isOnGrid(place)
        && isSameHeight(m_desk.host.Units().ConvertDistance(there.z, unit::Display, unit::Metre), mark.height);
}

/// To the open project.
BaseWord BaseCourse::wordOf(const BasePlace &place, BaseNote::How how) const
{
    const CGPSConfig &config = m_desk.gnss.Config;
    const QString project = m_desk.host.ProjectFolder();
    const auto said = place.projects.find(project);
    return {.mark = place.mark,
        .antennaHeight = place.antennaHeight,
        .measuredHeight = config.GetAntennaHeight(HeightAsMeasured),
        .antenna = antennaNote(config),
        .point = place.project == project && place.point ? place.point->name : QString(),
        .isAverage = place.isAverage,
        .isOnGrid = isOnGrid(place),
        .how = how,
        .of = said == place.projects.end() ? BaseReference() : said->second.last};
}

bool BaseCourse::preview(const BaseWord &word, BaseEffect &effect) const
{
    const auto failure = m_records.preview(word, effect);
    if (failure)
        m_desk.questions.tellFailure(*failure);
    return !failure;
}

bool BaseCourse::record(const BaseWord &word, BasePlace &place)
{
    if (const auto failure = m_records.record(word)) {
        m_desk.questions.tellFailure(*failure);
        return false;
    }
    // Others may have been told of in the same step.
    std::optional<BaseRecords::Base> corrected;
    const bool isNewSetup = word.how == BaseNote::Anew || word.how == BaseNote::SameMark;
    if (isNewSetup || m_records.find(word.of, corrected) || !corrected)
        return takeReference(place);
    place.projects[m_desk.host.ProjectFolder()].last = corrected->reference;
    return true;
}

/// That of the last set-up.
bool BaseCourse::takeReference(BasePlace &place) const
{
    std::vector<BaseRecords::Base> bases;
    const auto failure = m_records.bases(bases);
    if (failure)
        m_desk.questions.tellFailure(*failure);
    else if (!bases.empty())
        place.projects[m_desk.host.ProjectFolder()].last = bases.back().reference;
    return !failure;
}

/// A base was given the place of another point against what its receiver said, which was so far away.
bool BaseCourse::stoodAt(double metres) const
{
    return std::ranges::any_of(m_answered, [metres](const BaseDoubt &doubt) {
        return doubt.kind == BaseDoubt::Far && std::abs(doubt.misfit.inPlan() - metres) <= usualCorrectionMetres;
    });
}

/// Both points are known, so it was not the mark that had a wrong place. Other days on the earlier one stay there.
std::optional<BaseWord> BaseCourse::onThisPoint(const BaseRecords::Base &earlier, const BasePlace &place) const
{
    const CSvPnts &points = m_desk.project.points();
    if (!place.point || earlier.isAverage || place.point->name == earlier.pointNow
        || !points.PointExists(earlier.pointNow) || isSameMark(earlier.mark, place.mark))
        return std::nullopt;
    return BaseWord{.mark = place.mark,
        .antennaHeight = earlier.antennaHeight,
        .measuredHeight = earlier.measuredHeight,
        .point = place.point->name,
        .isOnGrid = isOnGrid(place),
        .how = BaseNote::OtherMark,
        .of = earlier.reference};
}

/// The fit that was measured from the earlier one lies as much too high as that stood lower than this one.
static bool isByHeightAlone(const BaseRecords::Base &earlier, const BasePlace &place)
{
    constexpr double measuredMetres = 0.03; // what a pair is good for
    GeodeticPosition higher = place.mark;
    const double raised = place.antennaHeight - earlier.antennaHeight;
    higher.height += raised;
    return std::abs(raised) > 2 * measuredMetres && metresBetween(higher, earlier.mark) < measuredMetres;
}

/// Another set-up on the mark of an earlier one. A mark has one place: a second average is no better than that.
bool BaseCourse::findEarlier(BasePlace &place, SetUp &setUp)
{
    auto &[how, along, before] = setUp;
    std::vector<BaseRecords::Base> bases;
    if (const auto failure = m_records.bases(bases)) {
        m_desk.questions.tellFailure(*failure);
        return false;
    }
    // Without a geoid, elevations lie far from the heights of averages.
    const auto inPlan = [&](const BaseRecords::Base &base) {
        return BaseMisfit{metresBetween(base.mark, place.mark), base.mark.height - place.mark.height}.inPlan();
    };
    auto nearest = std::ranges::min_element(bases.rbegin(), bases.rend(), {}, inPlan);
    if (nearest != bases.rend() && !(inPlan(*nearest) <= sameTripodMetres))
        nearest = std::find_if(bases.rbegin(), bases.rend(), [&](const auto &base) { return stoodAt(inPlan(base)); });
    if (nearest != bases.rend()) {
        const double metres = metresBetween(nearest->mark, place.mark);
        bool isByHeight = false; // that the site's fit does not have it on its point
        BasePlace there = place;
        if (m_place && isSameMark(nearest->mark, m_place->mark)) // other projects have heard it there, too
            there.projects = m_place->projects;
        there.projects[m_desk.host.ProjectFolder()] = {.last = nearest->reference};
        if (place.origin == BasePlace::Averaged) {
            there.mark = nearest->mark;
            there.isAverage = nearest->isAverage;
            there.origin = BasePlace::Known;
        } else if (isSameMark(nearest->mark, place.mark)) { // the place of that average, proposed or picked
            there.isAverage = nearest->isAverage;
        }
        before = onThisPoint(*nearest, place);
        if (!preview(before.value_or(wordOf(there, BaseNote::SameMark)), along))
            return false;
        // The site was fitted since, from this base with whatever was wrong there, or from another one. The mark has
        // not moved by that.
        if (place.point && place.point->name == nearest->pointNow && !isSameMark(nearest->mark, place.mark)
            && m_records.markAfter(*nearest, *place.point, *place.point)) {
            isByHeight = along.carriesFit && isByHeightAlone(*nearest, place);
            if (!along.carriesFit) // the point does not lie where the present fit has the mark
                place.origin = there.origin = BasePlace::Known;
            place.mark = there.mark = nearest->mark;
            if (!preview(wordOf(there, BaseNote::SameMark), along))
                return false;
        }
        const bool isSamePoint = place.point && place.point->name == nearest->pointNow && along.isNothing();
        if (isSameMark(nearest->mark, place.mark) || isSamePoint
            || (!along.wasMeasuredFromIt && m_desk.questions.isSameMark(*nearest, place, metres, along))) {
            if (!there.point && place.tiedTo.isEmpty())
                there.point = m_desk.project.points().pointRecord(nearest->pointNow);
            place = there;
            how = BaseNote::SameMark;
            const bool mayBeWrong = isByHeight || (nearest == bases.rbegin() && mayHaveHadThisHeight(*nearest, place));
            if (mayBeWrong && !findWrongHeight(*nearest, place, setUp))
                return false;
        } else {
            before.reset();
        }
    }
    if (how == BaseNote::Anew && !preview(wordOf(place, how), along))
        return false;
    if (!along.fitsSite && place.origin != BasePlace::Averaged) // of which the surveyor knew that beforehand
        m_desk.questions.tell(BaseQuestions::FitsNoFit, 0);
    return true;
}

/// Each morning, and wherever it comes back to from another mark, a tripod stands at another height.
bool BaseCourse::mayHaveHadThisHeight(const BaseRecords::Base &earlier, const BasePlace &place) const
{
    return m_place && place.day.isValid() && m_place->day == place.day && isSameMark(earlier.mark, m_place->mark)
        && !isSameHeight(earlier.antennaHeight, place.antennaHeight);
}

/// The last base is set up again where it stands. Then the surveyor may have found that he has mistyped its height.
bool BaseCourse::findWrongHeight(const BaseRecords::Base &earlier, BasePlace &place, SetUp &setUp)
{
    if (setUp.before)
        return true;
    BasePlace corrected = place;
    if (earlier.isOwnAverage && place.isAverage) // else the mark is known by now
        corrected.mark.height += earlier.antennaHeight - place.antennaHeight;
    BaseWord word = wordOf(corrected, BaseNote::SameBase);
    word.of = earlier.reference;
    BaseEffect along;
    if (!preview(word, along))
        return false;
    if ((earlier.isOwnAverage || !along.isNothing())
        && m_desk.questions.wasHeightWrong(earlier.measuredHeight, along)) {
        place.mark = corrected.mark;
        setUp.before = word;
    }
    return true;
}

bool BaseCourse::recordSetUp(BasePlace &place, SetUp &setUp)
{
    auto &[how, along, before] = setUp;
    if (before) {
        if (!record(*before, place))
            return false;
        owe(place, before->how);
        along = {};
    }
    // The point is stored together with the records, unless these change what its place is converted by.
    const bool isStored = !place.point && along.isNothing() && storePoint(place, how);
    if (!isStored && !place.point && !place.tiedTo.isEmpty())
        return false;
    if (!isStored && !record(wordOf(place, how), place))
        return false;
    if (!place.point && !along.isNothing())
        storePoint(place, BaseNote::SameBase);
    owe(place, how);
    if (place.point) // which may have moved
        place.point = m_desk.project.points().pointRecord(place.point->name);
    return place.tiedTo.isEmpty() || tie(place);
}

bool BaseCourse::storePoint(BasePlace &place, BaseNote::How how)
{
    KnownPosition position
        = KnownPosition::ofGeodetic(m_desk.host, place.mark.latitude, place.mark.longitude, place.mark.height);
    if (const auto known = m_desk.project.points().pointRecord(place.tiedTo))
        position.place = *known; // the new transformation puts the base there
    else if (place.typed)
        position.place = *place.typed;
    BaseWord word = wordOf(place, how);
    place.point = m_desk.questions.storePoint(place, position, [&word](RawWriter &records, const Pnt &stored) {
        word.point = stored.name;
        BaseRecords::write(records, word);
        records.WriteGnssPoint(stored);
    });
    return place.point && takeReference(place);
}

bool BaseCourse::tie(const BasePlace &place)
{
    constexpr double tiedMetres = 0.05;
    const auto known = m_desk.project.points().pointRecord(place.tiedTo);
    const PntXYZ there
        = KnownPosition::ofGeodetic(m_desk.host, place.mark.latitude, place.mark.longitude, place.mark.height).place;
    if (known && known->IsNear(there, m_desk.host.Units().ConvertDistance(tiedMetres, unit::Metre, unit::Display)))
        return true; // since an earlier day
    const auto failure = m_desk.tie(place.tiedTo, place.mark);
    if (failure)
        m_desk.questions.tellFailure(*failure);
    return !failure;
}

// ---- What has changed since

void BaseCourse::followBasis()
{
    m_otherPlace = {};
    m_hasNewRecords = true;
    followSoon();
}

/// Not at once: a question would hold up those who are still to hear of the change.
void BaseCourse::followSoon()
{
    if (std::exchange(m_isDue, true))
        return;
    const auto look = [this] {
        m_isDue = false;
        follow();
    };
    QMetaObject::invokeMethod(this, look, Qt::QueuedConnection);
}

void BaseCourse::follow()
{
    m_hasNews = true;
    const bool arePointsBehind = m_desk.project.job().awaitsRecomputing(); // and follow the corrected records soon
    if (m_isAsking || m_request || arePointsBehind)
        return;
    const QScopedValueRollback asking(m_isAsking, true);
    while (std::exchange(m_hasNews, false))
        followNow();
    update();
}

/// A base may have stood there that was packed away since.
void BaseCourse::noteMoved(const std::vector<PointNews> &news)
{
    Progress::Part work(m_desk.project.rawFile().progress(), 0.3);
    for (const PointNews &point : news) {
        work.step(std::size_t(&point - news.data()), news.size());
        if (point.kind == PointNews::Changed && liesElsewhere(m_desk.project.points(), point.name, *point.before)
            && !m_moved.contains(point.name))
            m_moved.insert(point.name, {*point.before});
        if (const auto taken = m_desk.host.Converter() ? m_taken.taken(point) : TakenNames::Taken())
            m_moved.insert(point.name, {*taken.before, true, taken.isSure});
    }
    followSoon();
}

/// The points under them may have been corrected before their file came. What lies far away only has the name.
void BaseCourse::noteJoinedBases()
{
    constexpr double otherMark = 5;
    std::vector<BaseRecords::Base> bases;
    if (!m_desk.host.Converter() || m_records.basesOfProject(bases))
        return;
    for (const BaseRecords::Base &base : bases) {
        const auto point = m_desk.project.points().pointRecord(base.pointNow);
        const PntXYZ there
            = KnownPosition::ofGeodetic(m_desk.host, base.mark.latitude, base.mark.longitude, base.mark.height).place;
        const auto isNear = [&](double metres) {
            return point->IsNear(there, m_desk.host.Units().ConvertDistance(metres, unit::Metre, unit::Display));
        };
        if (point && !base.isAverage && isNear(otherMark) && !isNear(sameHeightMetres)
            && !m_moved.contains(base.pointNow))
            m_moved.insert(base.pointNow, {there});
    }
}

/// What rovers measured from a base rests on the mark under it, wherever the base is by now.
void BaseCourse::followMarks()
{
    const bool isOpening = !m_desk.host.Converter() && !m_desk.project.system().systemKey.isEmpty();
    if (isOpening) // its records were read anew, and its coordinate system comes last
        return;
    if (std::exchange(m_hasJoinedBases, false))
        noteJoinedBases();
    const QHash<QString, Moved> moved = std::exchange(m_moved, {});
    const bool isTaken = std::ranges::any_of(moved, &Moved::hasTakenName);
    std::vector<BaseRecords::Base> bases;
    if (moved.isEmpty() || !m_desk.host.Converter() || !(isTaken || m_records.mayHaveStoodOn(moved.keys()))
        || m_records.basesOfProject(bases))
        return;
    for (const auto &[name, point] : moved.asKeyValueRange()) {
        const auto &[before, hasTakenName, isSure] = point;
        if (hasTakenName)
            m_taken.forget(name);
        const bool isFollowed
            = !hasTakenName && place() && isRunning() && isHere() && m_place->point && m_place->point->name == name;
        const auto now = m_desk.project.points().pointRecord(name);
        const GeodeticPosition was = KnownPosition::ofPlace(m_desk.host, before).geodetic;
        // One that was set up in another project is known only by its place. Over an average the site was fitted to the
        // point.
        const auto mayHaveStoodThere = [&](const BaseRecords::Base &base) {
            return (hasTakenName ? base.point : base.pointNow) == name || (hasTakenName && isSure && !base.isAverage)
                || (base.point.isEmpty() && !base.isAverage && metresBetween(was, base.mark) <= sameHeardMetres);
        };
        // Several may not know that they stood on one mark.
        QSet<int> settled;
        for (std::size_t next = bases.size(); now && next-- > 0;) {
            const BaseRecords::Base base = bases[next];
            const auto mark = !settled.contains(base.site) && mayHaveStoodThere(base)
                ? m_records.markAfter(base, before, *now)
                : std::nullopt;
            if (!mark || !isDefined(mark->height) || isSameMark(*mark, base.mark))
                continue;
            if (!moveMark(base, *now, *mark, isFollowed))
                break;
            settled << base.site;
            bases.clear();
            if (m_records.basesOfProject(bases))
                return;
        }
    }
    if (m_hasNewRecords && m_place && isKnownHere()) // it is set up again where the mark is now
        followRecords();
}

/// False: the surveyor leaves it where it is. A base that runs there follows its point by itself. One that the site's
/// fit was measured from lies right on the site, and only what was there before the fit may be off.
bool BaseCourse::moveMark(
    const BaseRecords::Base &base, const Pnt &point, const GeodeticPosition &mark, bool isFollowed)
{
    BaseWord word{.mark = mark,
        .antennaHeight = base.antennaHeight,
        .measuredHeight = base.measuredHeight,
        .point = point.name,
        .isOnGrid = true,
        .how = BaseNote::SameBase,
        .of = base.reference};
    if (isFollowed && IsIdentity(m_desk.host.Localization()))
        return true;
    BaseEffect along;
    if (!preview(word, along))
        return false;
    if (along.wasMeasuredFromIt)
        return false;
    word.isInFit = along.carriesFit;
    if (word.isInFit ? !preview(word, along) || along.isNothing() : isFollowed)
        return true;
    if (!along.isNothing()
        && !m_desk.questions.takesNewPlace(
            {.mark = base.mark, .point = point}, metresBetween(mark, base.mark), true, along))
        return false;
    const auto failure = m_records.record(word);
    if (failure)
        m_desk.questions.tellFailure(*failure);
    m_hasNewRecords |= !word.isInFit;
    return !failure;
}

void BaseCourse::followNow()
{
    settleDebt();
    followMarks();
    if (m_phase == OutOfReach)
        return tellOfLeft();
    if (!place() || !isRunning())
        return;
    followRecords();
    const auto present = placeInProject();
    const double distance = present ? metresBetween(present->mark, m_place->mark) : 0;
    if (present && distance == 0 && !check().isOutdated()) {
        m_place->point = present->point; // as the next change finds it
        return;
    }
    const bool mayHaveMoved = m_mayHaveMoved;
    const bool isWanted = hasLink() && isStillThere() && followPoint();
    if (isWanted)
        followHeight();
    if (isWanted && !check().isOutdated())
        return;
    const bool isStarted = isWanted && startAgain(mayHaveMoved);
    const BaseCheck now = check();
    if (isStarted || (isWanted && now.isSending() && !now.isOutdated())) // its last wait may have been cut short
        m_desk.questions.tell(BaseQuestions::StartedAgain, distance);
    else
        end(distance);
}

/// Another receiver may have had the link, which this one lacks.
bool BaseCourse::hasLink() const { return m_desk.gnss.Config.Profile.CorrectionMode != LinkNone; }

bool BaseCourse::startAgain(bool mayHaveMoved)
{
    // What was corrected by no more than usual needs no check of where the receiver stands, which would end the base.
    const bool isSurelyThere
        = !mayHaveMoved && m_sent && metresBetween(markOf(*m_sent), m_place->mark) <= usualCorrectionMetres;
    if (isHere())
        m_place->isElevation = isAtElevation(*m_place);
    return (isSurelyThere || settleDoubts(*m_place))
        && m_desk.run(g2tasks::setUpCorrectionLink(g2tasks::linkOf(m_desk.gnss.Config.Profile)));
}

void BaseCourse::end(double moved)
{
    const bool wasRunning = isRunning();
    m_place.reset();
    m_desk.host.SaveSettings();
    if (!wasRunning || m_desk.run(g2tasks::closeCorrectionLink())) // else it has told why
        m_desk.questions.tell(BaseQuestions::Ended, moved);
}

bool BaseCourse::mayStart()
{
    if (!place())
        return true;
    const QScopedValueRollback asking(m_isAsking, true);
    bool mayStart = true;
    do {
        m_hasNews = false;
        settleDebt();
        followRecords();
        if (!isStillThere() || !followPoint()) {
            m_place.reset();
            m_desk.host.SaveSettings();
            update();
            return false;
        }
        followHeight();
        mayStart = settleDoubts(*m_place);
    } while (mayStart && m_hasNews);
    return mayStart;
}

/// The receiver's own position tells only whether it stands on another site. False: the base has to be set up anew.
bool BaseCourse::isStillThere()
{
    if (!m_mayHaveMoved)
        return true;
    if (!isKnownHere()) {
        m_desk.questions.tell(BaseQuestions::IsOfOtherProject, 0);
        return false;
    }
    BasePlace place = *m_place;
    if (!isHere()) // its point is one of another project
        place.point.reset();
    const auto misfit = check().misfitOf(place.mark);
    m_mayHaveMoved = !m_desk.questions.standsThere(place, misfit ? std::optional(misfit->distance) : std::nullopt);
    return !m_mayHaveMoved;
}

/// As the raw data file has it by now. Another one may know nothing of this set-up.
std::optional<BaseRecords::Base> BaseCourse::findRecorded()
{
    const auto said = m_place->projects.find(m_desk.host.ProjectFolder());
    std::optional<BaseRecords::Base> base;
    if (said == m_place->projects.end() || m_records.find(said->second.last, base) || !base)
        return std::nullopt;
    said->second.last = base->reference;
    return base;
}

/// The surveyor may have corrected in the raw data what they say of it.
void BaseCourse::followRecords()
{
    const auto base = std::exchange(m_hasNewRecords, false) ? findRecorded() : std::nullopt;
    if (!base)
        return;
    m_recorded = base;
    BasePlace place = *m_place;
    place.mark = base->mark;
    place.isAverage = base->isAverage;
    if (place.origin == BasePlace::Averaged && !base->isOwnAverage)
        place.origin = BasePlace::Known;
    if (const auto point = m_desk.project.points().pointRecord(base->point);
        point && isHere() && place.point && point->id != place.point->id)
        place.point = point; // which has taken the name of the one before
    const double before = std::exchange(place.antennaHeight, base->antennaHeight);
    const bool keepsHeight = isSameHeight(before, place.antennaHeight);
    if (!keepsHeight && isSameHeight(before, antennaHeight())) {
        m_desk.gnss.Config.Profile.Antenna.AntHeight = base->measuredHeight;
        m_desk.gnss.ProfileChanged();
    }
    const bool keepsMark = isSameMark(place.mark, m_place->mark);
    if (keepsHeight && keepsMark)
        return;
    const auto there = placeInProject();
    if (!keepsMark && place.origin == BasePlace::OnGrid && !(there && isSameMark(there->mark, place.mark))) {
        // It is no longer where its point has it.
        place.origin = BasePlace::Known;
        place.typed.reset();
    }
    owe(place, BaseNote::SameBase);
    keep(place);
}

/// The other projects that have heard it are told once they are open.
void BaseCourse::owe(BasePlace &place, BaseNote::How how) const
{
    for (auto &[project, said] : place.projects) {
        if (project == m_desk.host.ProjectFolder())
            continue;
        BaseWord word = wordOf(place, how);
        word.isOnGrid = false;
        // Of a set-up that it has not heard, a project needs only what is known last.
        if (how == BaseNote::OtherMark && !said.owed.empty())
            continue; // the set-up that comes now is told
        if (!said.owed.empty() && (how == BaseNote::SameBase || said.owed.back().how == BaseNote::SameMark)) {
            word.how = said.owed.back().how;
            said.owed.pop_back();
        }
        said.owed.push_back(word);
    }
}

void BaseCourse::settleDebt()
{
    if (!m_place || !isKnownHere() || m_place->projects[m_desk.host.ProjectFolder()].owed.empty())
        return;
    BasePlace place = *m_place;
    BasePlace::Said &said = place.projects[m_desk.host.ProjectFolder()];
    for (BaseWord word : std::exchange(said.owed, {})) {
        word.point = isHere() && place.point ? place.point->name : QString();
        word.of = said.last;
        BaseEffect along;
        if (!preview(word, along) || !record(word, place))
            return;
        if (!along.isNothing())
            m_desk.questions.tellOfCorrection(along);
    }
    keep(place);
}

/// Where the open project has it by now; nothing when its point is gone. A place on the earth follows only its point.
std::optional<BaseCourse::Present> BaseCourse::placeInProject() const
{
    const GnssHost &host = m_desk.host;
    Present now{m_place->mark, m_place->point};
    if (!isHere() || !host.Converter())
        return now;
    KnownPosition position;
    if (m_place->point) {
        const auto stored = host.FindPoint(*m_place->point);
        if (!stored)
            return std::nullopt;
        now.point = stored->record;
        now.isPointCorrected = !stored->record.IsNear(*m_place->point, 0.001); // more than the rounding
        if (!now.isPointCorrected && m_place->origin != BasePlace::OnGrid)
            return now;
        position = KnownPosition::ofPoint(host, stored->record, stored->measured);
    } else if (m_place->typed) {
        position = KnownPosition::ofPlace(host, *m_place->typed);
    } else {
        return now;
    }
    if (!position.hasGeodetic())
        return now.point ? std::nullopt : std::optional(now);
    // On a site with axes of its own the point may still have official coordinates.
    const bool isOffSite = !IsIdentity(host.Localization())
        && metresBetween(position.geodetic, m_place->mark) > BaseRecords::farthestOnGrid;
    if (!isOffSite && !isSameMark(position.geodetic, m_place->mark)
        && !(m_place->declined && isSameMark(position.geodetic, *m_place->declined)))
        now.mark = position.geodetic;
    return now;
}

bool BaseCourse::followPoint()
{
    const auto now = placeInProject();
    BasePlace place = *m_place;
    if (!now) {
        if (!m_desk.questions.keepsWithoutPoint(*place.point))
            return false;
        place.point.reset();
        keep(place);
        return true;
    }
    const double distance = metresBetween(now->mark, place.mark);
    if (distance == 0) {
        m_place->point = now->point; // as the next change finds it
        return true;
    }
    place.mark = now->mark;
    place.point = now->point;
    if (place.origin == BasePlace::Averaged)
        place.origin = BasePlace::Known;
    place.isAverage = false;
    const BaseWord word = wordOf(place, BaseNote::SameBase);
    BaseEffect along;
    if (!preview(word, along))
        return true;
    const bool isAsked = distance > usualCorrectionMetres || !along.isNothing();
    if (along.leavesPointAsFarOff()
        || (isAsked && !m_desk.questions.takesNewPlace(*m_place, distance, now->isPointCorrected, along))) {
        m_place->declined = now->mark;
        m_desk.host.SaveSettings();
        return true;
    }
    place.declined.reset();
    if (record(word, place)) {
        owe(place, BaseNote::SameBase);
        keep(place);
    }
    return true;
}

/// A wrong height under an average moves the mark, since the antenna is where it was. Else it moves the antenna.
void BaseCourse::followHeight()
{
    const double before = m_place->antennaHeight, now = antennaHeight();
    if (isSameHeight(before, now))
        return;
    const bool isOwnAverage = m_place->origin == BasePlace::Averaged;
    BasePlace corrected = *m_place;
    corrected.antennaHeight = now;
    BasePlace anew = corrected;
    if (isOwnAverage) {
        corrected.mark.height += before - now;
        anew.origin = BasePlace::Known;
    }
    BaseEffect along;
    if (isKnownHere() && !preview(wordOf(corrected, BaseNote::SameBase), along))
        return;
    // As he measured it then: he does not know where the phase centre is.
    const double measured = m_desk.gnss.Config.GetAntennaHeight(HeightAsMeasured) + before - now;
    const bool wasWrong = (!isOwnAverage && along.isNothing()) || m_desk.questions.wasHeightWrong(measured, along);
    BasePlace &place = wasWrong ? corrected : anew;
    const BaseNote::How how = wasWrong ? BaseNote::SameBase : BaseNote::SameMark;
    if (isKnownHere() && !record(wordOf(place, how), place))
        return;
    owe(place, how);
    keep(place);
}

/// What rovers hear is the antenna. A wrong height under an average has only moved the mark.
double BaseCourse::offSent(GeodeticPosition mark, double antennaHeight) const
{
    GeodeticPosition sent = markOf(*m_sent);
    sent.height += m_sent->AntennaHeight;
    mark.height += antennaHeight;
    const double metres = metresBetween(mark, sent);
    return metres > 2 * sameHeightMetres ? metres : 0;
}

/// It cannot be reached to be started again.
void BaseCourse::tellOfLeft()
{
    const auto now = placeInProject();
    if (std::exchange(m_hasNewRecords, false))
        m_recorded = findRecorded();
    // Where its point has not moved, the records know best.
    const bool isReckoned = now && !(m_recorded && isSameMark(now->mark, m_place->mark));
    const double height = m_recorded ? m_recorded->antennaHeight : m_sent->AntennaHeight,
                 reckoned = isReckoned ? offSent(now->mark, height) : 0,
                 corrected = m_recorded ? offSent(m_recorded->mark, height) : 0, moved = std::max(reckoned, corrected),
                 raised = isOurs() ? std::abs(antennaHeight() - m_sent->AntennaHeight) : 0;
    const bool isElsewhere = moved > 0;
    const double off = isElsewhere ? moved : raised;
    if (isSameHeight(off, 0)) {
        m_toldOff.reset();
        return;
    }
    if (m_toldOff && std::abs(*m_toldOff - off) <= 2 * sameHeightMetres)
        return;
    if (isElsewhere && corrected == 0) {
        BasePlace place = *m_place;
        place.mark = now->mark;
        BaseEffect along;
        if (preview(wordOf(place, BaseNote::SameBase), along) && along.leavesPointAsFarOff())
            return;
    }
    m_toldOff = off;
    m_desk.host.SaveSettings();
    const auto isOldMark = [this](const auto &base) { return base && !isSameMark(base->mark, markOf(*m_sent)); };
    const bool isPlace = isElsewhere && (isOldMark(now) || isOldMark(m_recorded));
    m_desk.questions.tell(isPlace ? BaseQuestions::SendsOldPlace : BaseQuestions::SendsOldHeight, off);
}

// ---- Other projects

bool BaseCourse::noteHeard(const GnssPointRecord &measured)
{
    const GeodeticPosition heard = heardBase(measured);
    if (m_sent && m_place && isOnMark(heard, markOf(*m_sent))) {
        if (!isKnownHere())
            return introduce();
        tellFileInUse();
        return false;
    }
    // Another crew's, or a network's. Of a receiver that tells nothing of it, it would stand where the rover does.
    const bool isTold
        = metresBetween(heard, geodeticAt(measured.latitude, measured.longitude, measured.height)) > sameHeardMetres;
    const auto [project, place] = std::exchange(m_otherPlace, {m_desk.host.ProjectFolder(), heard});
    if (isTold && (project != m_desk.host.ProjectFolder() || !(metresBetween(place, heard) <= sameHeardMetres)))
        introduceOther(heard);
    // The site may have been fitted to an average.
    const QString station = measured.reference.value_or(GnssPointRecord::Reference()).station;
    const std::pair base{m_desk.host.ProjectFolder(), station};
    bool fitsSite = true;
    if (std::exchange(m_otherBase, base) != base && !IsIdentity(m_desk.host.Localization())
        && !m_records.findFit(heard, fitsSite) && !fitsSite)
        m_desk.questions.tell(BaseQuestions::FitsNoFit, 0);
    return false;
}

GeodeticPosition BaseCourse::whereNow(const GnssPointRecord &measured, const GeodeticPosition &there) const
{
    BaseSites bases = m_desk.project.points().ellipsoidal().bases();
    if (bases.isEmpty())
        return there;
    const PntXYZ by = bases.shiftOf({bases.heard(heardBase(measured))});
    return lengthOf(by) > sameHeightMetres ? shifted(there, by) : there;
}

/// The open project gets the base's records. Then all projects know their base.
bool BaseCourse::introduce()
{
    const double height = m_sent->AntennaHeight;
    BasePlace place{.mark = markOf(*m_sent), .isAverage = m_place->isAverage, .antennaHeight = height};
    SetUp setUp;
    auto &[how, along, before] = setUp;
    // An average is no better than what the project knows of that mark.
    if (place.isAverage ? !preview(wordOf(place, how), along) : !findEarlier(place, setUp))
        return false;
    if (place.isAverage && !along.fitsSite)
        m_desk.questions.tell(BaseQuestions::FitsNoFit, 0);
    BaseWord word = wordOf(place, how);
    word.measuredHeight = height; // the working profile has the rover's antenna
    word.antenna.reset();
    word.isOnGrid = m_place->isElevation;
    if (!record(word, place) || (m_place->isElevation && !liftToGeoid(word, place)))
        return false;
    const QString project = m_desk.host.ProjectFolder();
    m_place->projects[project] = place.projects[project];
    m_desk.host.SaveSettings();
    return true;
}

/// Else what is measured there would count as measured from the base that stood on that mark on another day.
void BaseCourse::tellFileInUse()
{
    if (std::exchange(m_isTold, true) || findRecorded())
        return;
    if (const auto failure = m_records.tellFileInUse(m_place->projects[m_desk.host.ProjectFolder()].last))
        m_desk.questions.tellFailure(*failure);
}

/// It was told its elevation in place of its height, and this project has a geoid.
bool BaseCourse::liftToGeoid(BaseWord word, BasePlace &place)
{
    const GeodeticPosition &mark = word.mark;
    PntXYZ there = KnownPosition::ofGeodetic(m_desk.host, mark.latitude, mark.longitude, mark.height).place;
    there.z = m_desk.host.Units().ConvertDistance(mark.height, unit::Metre, unit::Display);
    const GeodeticPosition lifted = KnownPosition::ofPlace(m_desk.host, there).geodetic;
    if (!IsIdentity(m_desk.host.Localization()) || isSameMark(lifted, mark) || !isDefined(lifted.height))
        return true;
    word.mark = lifted;
    word.how = BaseNote::SameBase;
    word.of = place.projects[m_desk.host.ProjectFolder()].last;
    return record(word, place);
}

/// One that another handheld has set up on a known point. Without a geoid it was given the point's elevation, which the
/// project must know before it gets a geoid. Then that base sends an old height.
void BaseCourse::introduceOther(const GeodeticPosition &heard)
{
    if (const auto off = m_records.correctionSince(heard)) {
        if (*off > 2 * sameHeightMetres)
            m_desk.questions.tell(BaseQuestions::SendsOldPlace, *off);
        return;
    }
    const CSurveyUtility &units = m_desk.host.Units();
    const auto metres = [&units](double length) { return units.ConvertDistance(length, unit::Display, unit::Metre); };
    const PntXYZ there = KnownPosition::ofGeodetic(m_desk.host, heard.latitude, heard.longitude, heard.height).place;
    CSvPnts &points = m_desk.project.points();
    const CgPointQM *point = points.FindNearestPoint(there.x, there.y, {}, 0, false);
    if (!point || !isSameHeight(metres(there.z), heard.height)) // there is a geoid
        return;
    const GeodeticPosition mark = KnownPosition::ofPlace(m_desk.host, point->NewPnt()).geodetic;
    const double height = heard.height - mark.height;
    if (!isOnMark(heard, mark) || height > tallestPole || !points.ellipsoidal().isOnGrid(*point))
        return;
    const BaseWord word{
        .mark = mark, .antennaHeight = height, .measuredHeight = height, .point = point->getName(), .isOnGrid = true};
    if (const auto failure = m_records.record(word))
        m_desk.questions.tellFailure(*failure);
}

// ---- The next run of the program

void BaseCourse::read(IniStore &settings)
{
    const KeptBase base = readBase(settings);
    m_profile = base.profile;
    m_place = base.place;
    m_sent = base.sent;
    m_toldOff = base.toldOff;
    m_mayHaveMoved = m_place.has_value();
    update();
}

void BaseCourse::write(IniStore &settings) const { writeBase(settings, {m_profile, m_place, m_sent, m_toldOff}); }
