#include "survey/stakeout/stakewatch.h"

#include "coding/stakinglist.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/consequences.h"
#include "job/points/formerpoints.h"
#include "job/points/movewatch.h"
#include "job/points/pointstore.h"
#include "survey/stakeout/countedstakes.h"
#include "survey/stakeout/designedpoints.h"
#include "survey/stakeout/designpoints.h"
#include "survey/stakeout/recordedstake.h"
#include "survey/stakeout/stakeresult.h"
#include "text_stakeout.h"
#include "units/surveyutility.h"

#include <QPointer>
#include <QUrl>

namespace {

QString markOf(const LastStake &stake)
{
    const QString &known = stake.name.isEmpty() ? stake.marked : stake.name;
    return known.isEmpty() ? stake.wording + QString::number(stake.station, 'f', 3) : known;
}

/// One that is set again for the same place is another one.
QString keyOf(const LastStake &stake) { return stake.name.isEmpty() ? markOf(stake) + u' ' + stake.set : stake.name; }

QString shownName(const LastStake &stake, const CSurveyUtility &units)
{
    if (!stake.design.isEmpty())
        return stake.aside.isEmpty() ? stake.design : QStringLiteral("%1 (%2)").arg(stake.design, stake.aside);
    const QString peg = stake.name.isEmpty() ? units.FormatDistance(stake.station, true) : stake.name;
    return peg.isEmpty() ? stake.wording : CLoadStr(text::StkStakeNamed).arg(peg);
}

const QString goneDesign = QStringLiteral("gone");
// These begin the keys of points that are no stakes, of stakes that are still right by the tolerance, and of those that
// have been seen nearer to their design than when they were set, of those with a typed elevation, and of those whose
// road has come to that.
const QString ofPoint = QStringLiteral("point "), ofWithin = QStringLiteral("within "),
              ofNearer = QStringLiteral("nearer "), ofTyped = QStringLiteral("typed "), ofMet = QStringLiteral("met ");

/// A stake that is set again under its name seems to be off by something else.
QString keyOfNearer(const LastStake &stake)
{
    return ofNearer + QString::number(stake.seemedOffBy, 'f', 3) + u' ' + markOf(stake);
}

/// The point or the stake that a key is about.
QString nameIn(const QString &key)
{
    for (const QString &kind : {ofPoint, ofWithin, ofTyped, ofMet})
        if (key.startsWith(kind))
            return key.sliced(kind.size());
    return key.startsWith(ofNearer) ? key.sliced(key.indexOf(u' ', ofNearer.size()) + 1) : key;
}

/// One word for each: its key, whether it is off, and by how much.
QString textOf(const QHash<QString, StakeFault> &told)
{
    QStringList words;
    for (const auto &[key, fault] : told.asKeyValueRange())
        words << QStringList{QString::fromLatin1(QUrl::toPercentEncoding(key)),
            QString::number(int(fault.isOff)) + (fault.isDesignGone ? goneDesign : QString()),
            QString::number(fault.by), QString::number(fault.raisedBy)}
                     .join(u':');
    words.sort();
    return words.join(u' ');
}

QHash<QString, StakeFault> toldIn(const QString &text)
{
    QHash<QString, StakeFault> told;
    for (const QString &word : text.split(u' ', Qt::SkipEmptyParts)) {
        const QStringList parts = word.split(u':');
        if (parts.size() == 4)
            told.insert(QUrl::fromPercentEncoding(parts[0].toLatin1()),
                {parts[1].startsWith(u'1'), parts[2].toDouble(), parts[3].toDouble(), parts[1].endsWith(goneDesign)});
    }
    return told;
}

/// These begin words among these, too: for each stake, how far its design has moved.
const QString ofDesign = QStringLiteral("design");

QString textOf(const QHash<QString, DesignMove> &moves)
{
    QStringList words;
    for (const auto &[set, by] : moves.asKeyValueRange())
        words << QStringList{ofDesign, QString::fromLatin1(QUrl::toPercentEncoding(set)), QString::number(by.east),
            QString::number(by.north), QString::number(by.up), QString::number(by.offset)}
                     .join(u':');
    words.sort();
    return words.join(u' ');
}

bool hasMoved(const DesignMove &by)
{
    return std::max({std::abs(by.east), std::abs(by.north), std::abs(by.up), std::abs(by.offset)}) > stakeRounding;
}

QHash<QString, DesignMove> designMovesIn(const QString &text)
{
    QHash<QString, DesignMove> moves;
    for (const QString &word : text.split(u' ', Qt::SkipEmptyParts))
        if (const QStringList parts = word.split(u':'); parts.size() == 6 && parts[0] == ofDesign)
            moves.insert(QUrl::fromPercentEncoding(parts[1].toLatin1()),
                {parts[2].toDouble(), parts[3].toDouble(), parts[4].toDouble(), parts[5].toDouble()});
    return moves;
}

/// One word among these, of no stake.
const QString ofFiles = QStringLiteral("files=");

QString filesIn(const QString &text)
{
    const qsizetype at = text.lastIndexOf(ofFiles);
    return at < 0 ? QString() : text.sliced(at + ofFiles.size());
}

/// Since it was set, in plan or in height.
double worsenedBy(const LastStake &stake)
{
    const bool wasNearer = !isDefined(stake.leftBy) || stake.offByThen < stake.seemedOffBy - stakeRounding;
    const double aside = wasNearer ? stake.offBy - stake.offByThen : stake.leftBy;
    return std::max(isDefined(aside) ? aside : 0, isDefined(stake.raisedBy) ? std::abs(stake.raisedBy) : 0);
}

LastStake withHeightAsSet(LastStake stake)
{
    stake.raisedBy = 0;
    return stake;
}

LastStake withPlaceAsSet(LastStake stake)
{
    stake.offBy = stake.offByThen;
    stake.leftBy = 0;
    return stake;
}

/// A centimetre, and what records round.
double leastMarked(const CSurveyUtility &units) { return centimetreIn(units) + 2 * stakeRounding; }

} // namespace

std::function<double(const LastStake &stake)> leastMissesOf(const QString &told)
{
    return [misses = toldIn(told)](const LastStake &stake) {
        const auto seen = misses.constFind(keyOfNearer(stake));
        return seen == misses.cend() ? undefined : seen->by;
    };
}

std::function<std::optional<DesignMove>(const QString &set)> lastMovesOf(const QString &told)
{
    return [moves = designMovesIn(told)](const QString &set) {
        const auto last = moves.constFind(set);
        return last == moves.cend() ? std::nullopt : std::optional(*last);
    };
}

std::function<bool(const QString &stake)> metDesignsOf(const QString &told)
{
    return [all = toldIn(told)](const QString &stake) { return all.contains(ofMet + stake); };
}

StakeFault faultOf(const LastStake &stake, double tolerance)
{
    const bool isOff = stake.isOff(tolerance);
    if (stake.isDesignGone && !isOff) { // though its surface may still be there
        const double raisedBy = stake.isOffInHeight(tolerance) ? stake.raisedBy : 0;
        return {.by = raisedBy, .raisedBy = raisedBy, .isDesignGone = true};
    }
    return {isOff, isOff ? stake.offBy : stake.raisedBy, stake.raisedBy, stake.isDesignGone};
}

QString adviceOn(const std::vector<LastStake> &wrong, double tolerance, const CSurveyUtility &units)
{
    QStringList off, inHeight, earlierInHeight, withoutDesign, byLine, checks;
    for (const LastStake &stake : wrong) {
        const StakeFault fault = faultOf(stake, tolerance);
        const auto entryOf = [&](double by) {
            return CLoadStr(text::StkOffEntry).arg(shownName(stake, units), units.FormatDistance(std::abs(by)));
        };
        if (fault.isDesignGone) {
            const QString by = units.FormatDistance(fault.by);
            const QString last = fault.isOff ? CLoadStr(text::StkOffLastDesign).arg(stake.wording, by) : stake.wording;
            withoutDesign << CLoadStr(text::StkOnGoneEntry).arg(shownName(stake, units), last);
            continue;
        }
        if (fault.isOff && stake.isCheckBesideLine)
            checks << entryOf(stake.leftBy);
        else if (fault.isOff)
            (stake.isStillByLine ? byLine : off) << entryOf(fault.by);
        // Who leaves it there goes by that, unless its line is much higher or lower there.
        const bool isElsewhere = fault.isOff && !stake.isStillByLine && std::abs(stake.lineRise) >= tolerance;
        if (stake.isOffInHeight(tolerance) && !isElsewhere)
            (stake.isEarlier ? earlierInHeight : inHeight) << entryOf(fault.raisedBy);
    }
    QStringList parts;
    if (!off.isEmpty())
        parts << CLoadStr(text::StkNowOff).arg(shortList(off, mostToDo));
    if (!byLine.isEmpty())
        parts << CLoadStr(text::StkStationsMoved).arg(shortList(byLine, mostToDo));
    if (!checks.isEmpty())
        parts << CLoadStr(text::StkChecksMoved).arg(shortList(checks, mostToDo));
    if (!inHeight.isEmpty())
        parts << CLoadStr(text::StkNowOffInHeight).arg(shortList(inHeight, mostToDo));
    if (!earlierInHeight.isEmpty())
        parts << CLoadStr(text::StkEarlierOffInHeight).arg(shortList(earlierInHeight, mostToDo));
    if (!withoutDesign.isEmpty())
        parts << CLoadStr(text::StkDesignGone).arg(shortList(withoutDesign, mostToDo));
    return parts.join(QStringLiteral("\n\n"));
}

StakeWatch::StakeWatch(Project project)
    : m_project(std::move(project)),
      m_told(toldIn(m_project.told)),
      m_designMoves(designMovesIn(m_project.told))
{
    connect(&m_project.points, &CSvPnts::pointsChanged, this, &StakeWatch::note);
    const QString before = filesIn(m_project.told);
    if (m_project.files.isEmpty())
        m_project.files = before;
    if (m_project.files != before) // the office has sent a new version overnight
        checkDesigns();
    m_returnedStakes = {m_project.joined.cbegin(), m_project.joined.cend()};
    if (!m_returnedStakes.isEmpty())
        checkSoon();
}

void StakeWatch::recallDeleted()
{
    if (std::exchange(m_recallsDeleted, true))
        return;
    const auto earlier = readFormerPoints(m_project.points);
    for (const auto &[name, point] : earlier.asKeyValueRange()) {
        if (point.reason == FormerPoint::Deleted && !m_deleted.contains(name))
            m_deleted.insert(name, {point.place});
    }
}

// Not checked at once: others are still to hear of the change.
void StakeWatch::note(const std::vector<PointNews> &news)
{
    const auto getsName
        = [](const PointNews &point) { return point.kind == PointNews::Added || point.kind == PointNews::Renamed; };
    const auto formerOf = [&](const PointNews &point) -> std::optional<Former> {
        if (getsName(point) && m_deleted.contains(point.name)) // that one was deleted, and typed anew or beside
            return m_deleted[point.name];
        return point.kind == PointNews::Changed ? std::optional(Former{*point.before,
                   point.roleBefore == EnumSurveyRoleType::stakedOut, point.isMoveOpen || point.isMoveSettled})
                                                : std::nullopt;
    };
    for (const PointNews &point : news) {
        if (point.kind == PointNews::Deleted)
            m_deleted.insert(point.name, {*point.before});
        else if (getsName(point))
            recallDeleted();
        if (point.kind != PointNews::Renamed)
            continue;
        renameTold(point.oldName(), point.name);
        if (m_counted && m_counted->remove(point.oldName()))
            m_counted->insert(point.name);
    }
    for (const PointNews &point : news) {
        if (point.role != EnumSurveyRoleType::storedDuringStakeOut || point.isUndo)
            continue;
        const bool isReplaced = point.kind == PointNews::Changed
            && point.canBeUndone() // maybe by that of another point
            && point.roleBefore == EnumSurveyRoleType::storedDuringStakeOut;
        if (point.kind == PointNews::Deleted || isReplaced)
            m_deletedStakes.insert(point.name);
        else if (point.kind == PointNews::Added && (!point.canBeUndone() || m_deleted.contains(point.name)))
            m_returnedStakes.insert(point.name);
        if (isReplaced) // what was told is of the one before
            renameTold(point.name, {});
        m_onGround.reset();
    }
    Progress::Part work(m_project.points.raw().progress(), 0.5);
    bool hasMoved = !m_deletedStakes.isEmpty() || !m_returnedStakes.isEmpty();
    for (const PointNews &point : news) {
        work.step(std::size_t(&point - news.data()), news.size());
        const auto former = formerOf(point);
        if (!former || !liesElsewhere(m_project.points, point.name, former->place))
            continue;
        hasMoved = true;
        if (!m_moved.contains(point.name))
            m_moved.insert(point.name, *former);
    }
    const auto isOtherName = [](const PointNews &point) { return point.kind >= PointNews::Renamed; };
    if (news.empty() || hasMoved || std::ranges::any_of(news, isOtherName))
        m_leftBehind.reset();
    // Recomputing that moves no point may still move stakes that were only recorded.
    if (news.empty() || hasMoved)
        checkSoon();
}

/// Without a new name it is forgotten.
void StakeWatch::renameTold(const QString &before, const QString &now)
{
    QHash<QString, Told> renamed;
    const auto isOfName = [&](const auto &told) {
        const bool isOf = nameIn(told.key()) == before;
        if (isOf && !now.isEmpty())
            renamed.insert(told.key().chopped(before.size()) + now, told.value());
        return isOf;
    };
    if (m_told.removeIf(isOfName) == 0)
        return;
    m_told.insert(renamed);
    rememberTold();
}

void StakeWatch::checkDesigns()
{
    m_hasNewDesigns = true;
    checkSoon();
}

void StakeWatch::checkSoon()
{
    if (!std::exchange(m_isDue, true))
        QMetaObject::invokeMethod(this, &StakeWatch::check, Qt::QueuedConnection);
}

void StakeWatch::checkGround()
{
    if (!m_onGround) {
        bool hasStakes = false;
        for (const CgPoint *point : m_project.points.collection()->points())
            hasStakes |= point->getRole() == EnumSurveyRoleType::storedDuringStakeOut;
        if (!hasStakes)
            m_onGround.emplace();
    }
    if (m_onGround && m_onGround->empty())
        return;
    const auto elevationAt = m_project.sources().elevationAt;
    const auto isRaised = [&](const SurfacePlace &stake) {
        const double now = elevationAt(stake.surface, stake.place.x, stake.place.y), before = stake.place.z;
        return isDefined(now) != isDefined(before) || std::abs(now - before) > leastMarked(m_project.units);
    };
    if (!m_onGround || std::ranges::any_of(*m_onGround, isRaised))
        checkSoon();
}

void StakeWatch::goOn()
{
    if (std::exchange(m_isWaiting, false))
        checkSoon();
}

PntXYZ StakeWatch::moveOf(const QString &name, const QHash<QString, Former> &moved) const
{
    const auto before = moved.constFind(name);
    if (before == moved.cend())
        return {0, 0, 0};
    const Pnt now = m_project.points.pointRecord(name).value_or(Pnt());
    return {now.x - before->place.x, now.y - before->place.y, now.z - before->place.z};
}

bool StakeWatch::isDone(const QString &design) const
{
    const CgPointQM *point = m_project.points.FindPoint(design);
    return point && (point->getRole() == EnumSurveyRoleType::stakedOut || m_project.staked.isDone(design));
}

/// The points whose stakes were deleted since the last check, and that were done with until then.
QStringList StakeWatch::takeUnmarked()
{
    const QSet<QString> deleted = std::exchange(m_deletedStakes, {});
    QStringList unmarked;
    if (deleted.isEmpty() || readUnmarked(m_project.points, m_project.units, m_project.sources(), deleted, unmarked))
        return {};
    unmarked.removeIf([this](const QString &design) {
        const CgPointQM *point = m_project.points.FindPoint(design);
        return !point || point->getRole() != EnumSurveyRoleType::stakedOut;
    });
    for (const QString &design : std::as_const(unmarked))
        m_project.staked.stakeAgain(design);
    return unmarked;
}

/// Points that were stored from a design that has been revised since. Each is told once for each place of that.
QStringList StakeWatch::takeLeftPoints()
{
    std::vector<LeftPoint> left;
    if (!m_hasNewDesigns || readLeftPoints(m_project.points, m_project.sources(), left))
        return {};
    QHash<QString, Told> before;
    for (const auto &[key, told] : m_told.asKeyValueRange())
        if (key.startsWith(ofPoint))
            before.insert(key, told);
    m_told.removeIf([](const auto &told) { return told.key().startsWith(ofPoint); });
    QStringList news;
    const auto entry = [&units = m_project.units](const LeftPoint &point) {
        return isDefined(point.elevation)
            ? CLoadStr(text::StkLeftLifted).arg(point.name, units.FormatDistance(point.elevation))
            : isDefined(point.by) && !point.isComputed
            ? CLoadStr(text::StkOffEntry).arg(point.name, units.FormatDistance(point.by))
            : point.name;
    };
    for (const LeftPoint &point : left) {
        const double by = point.by;
        const QString key = ofPoint + point.name;
        const double then = before.value(key).by;
        const bool isAsBefore = isDefined(by) ? std::abs(then - by) <= centimetreIn(m_project.units) : !isDefined(then);
        if (!before.contains(key) || !isAsBefore)
            news << entry(point);
        m_told.insert(key, {.by = by});
    }
    return news;
}

bool StakeWatch::isLeftPoint(const QString &name) const
{
    const auto isOfPoint = [](const QString &key) { return key.startsWith(ofPoint); };
    std::vector<LeftPoint> left;
    return std::any_of(m_told.keyBegin(), m_told.keyEnd(), isOfPoint)
        && !readLeftPoints(m_project.points, m_project.sources(), left)
        && std::ranges::count(left, name, &LeftPoint::name) > 0;
}

bool StakeWatch::isLeftBehind(const QString &name)
{
    if (!m_leftBehind) {
        std::vector<LeftPoint> left;
        m_leftBehind.emplace();
        if (!readLeftBehind(m_project.points, m_project.units, left))
            for (const LeftPoint &point : left)
                m_leftBehind->insert(point.name);
    }
    return m_leftBehind->contains(name);
}

/// What the surveyor has listed to be staked anew stays listed when it only moves together with its stake.
bool StakeWatch::standsAgain(const LastStake &stake, const QHash<QString, Former> &moved) const
{
    const auto design = moved.constFind(stake.design), peg = moved.constFind(stake.name);
    const bool hasDesignMoved = design != moved.cend(), hasMoved = peg != moved.cend();
    if (stake.isOff(m_project.tolerance()))
        return false;
    if ((stake.name.isEmpty() && m_told.value(keyOf(stake)).isOff) || m_returnedStakes.contains(stake.name))
        return true;
    if (!(hasDesignMoved || hasMoved)
        || !(stake.standsAsSet || (hasMoved && isGoodStake(stake.offBy, m_project.tolerance()))))
        return false;
    return (hasDesignMoved && design->wasStaked)
        || !isAtPlaceInPlan(moveOf(stake.design, moved), moveOf(stake.name, moved));
}

/// It was deleted, or did not count until a later one was.
bool StakeWatch::isBack(const LastStake &stake) const
{
    return m_returnedStakes.contains(stake.name) || (m_counted && !m_counted->contains(keyOf(stake)));
}

/// One that was only recorded moves without a sign, so each step may have moved it.
bool StakeWatch::concerns(const LastStake &stake, const QHash<QString, Former> &moved) const
{
    const auto hasStayed
        = [&](const QString &ofLine) { return !isAtPlaceInPlan(moveOf(ofLine, moved), moveOf(stake.name, moved)); };
    if (isBack(stake))
        return true;
    if (const StakeFault fault = faultOf(stake, m_project.tolerance());
        fault.isDesignGone && (m_hasNewDesigns || (!fault.isOff && fault.raisedBy == 0)))
        return m_hasNewDesigns;
    if (stake.onGround) // that changes with each line and point
        return true;
    if (stake.name.isEmpty())
        return stake.design.isEmpty() || moved.contains(stake.design) || isDone(stake.design)
            || !m_told.contains(keyOf(stake));
    if (m_hasNewDesigns && (stake.isRedesigned || m_told.contains(keyOf(stake)))) // or its first design is back
        return true;
    const bool hasLineMoved = stake.followsLine
        && std::ranges::any_of(stake.linePoints, [&](const QString &end) { return moved.contains(end); });
    if (!stake.design.isEmpty())
        return moved.contains(stake.name) || moved.contains(stake.design) || hasLineMoved;
    const bool hasMoved = moved.contains(stake.name) && !moved[stake.name].isMovedByHand;
    if (stake.followsLine)
        return hasMoved || hasLineMoved;
    // Who moves the whole site moves its lines, too.
    return hasMoved && (stake.linePoints.isEmpty() || std::ranges::any_of(stake.linePoints, hasStayed));
}

/// Anchor bolts are set to the millimetre. The tolerance tells how near a stake has to be set, and not how far its
/// design may move afterwards. Empty where this step has changed nothing that counts.
QStringList StakeWatch::takeWorsened(const LastStake &stake, const QHash<QString, Former> &moved)
{
    const PntXYZ peg = moveOf(stake.name, moved);
    const bool isRevised
        = !moved.contains(stake.name) && dist(peg, moveOf(stake.design, moved)) > leastRevised(m_project.units);
    const double least = isRevised ? leastRevised(m_project.units) : leastMarked(m_project.units);
    const auto isLeft = [&](const QString &name) {
        const PntXYZ design = moveOf(name, moved);
        return dist(peg, design) > least || std::abs(peg.z - design.z) > least;
    };
    const bool hasDesignLeft = stake.name.isEmpty() || (stake.isRedesigned && m_hasNewDesigns)
        || (!stake.design.isEmpty() && isLeft(stake.design)) || stake.onGround
        || (stake.followsLine && std::ranges::any_of(stake.linePoints, isLeft))
        || (stake.design.isEmpty() && stake.linePoints.isEmpty() && isLeft({})); // a road stays
    const QString key = ofWithin + keyOf(stake);
    const double by = worsenedBy(stake);
    if (!hasDesignLeft || !(by > least) || !(std::abs(by - m_told.value(key).by) > least))
        return {};
    m_told.insert(key, {.by = by, .raisedBy = isDefined(stake.raisedBy) ? stake.raisedBy : 0});
    return {CLoadStr(text::StkOffEntry).arg(shownName(stake, m_project.units), m_project.units.FormatDistance(by))};
}

/// The surveyor was told that its cut or fill had become another, and may have marked that since.
QStringList StakeWatch::takeMarkedRight(const LastStake &stake)
{
    const double least = leastMarked(m_project.units);
    const auto fault = m_told.find(keyOf(stake)), within = m_told.find(ofWithin + keyOf(stake));
    const bool wasWrong = fault != m_told.end() && !isGoodStake(std::abs(fault->raisedBy), m_project.tolerance()),
               wasLess = within != m_told.end() && std::abs(within->raisedBy) > least;
    if (!(wasWrong || wasLess) || !(std::abs(stake.raisedBy) <= least) || stake.isDesignGone)
        return {};
    for (const auto &told : {fault, within})
        if (told != m_told.end())
            told->raisedBy = 0;
    return {shownName(stake, m_project.units)};
}

/// Nobody can tell whether a typed elevation was to go with its design's, or to take its place.
QStringList StakeWatch::takeTyped(const LastStake &stake)
{
    const auto told = m_told.constFind(ofTyped + keyOf(stake));
    if (!isDefined(stake.typedAndRevised)
        || (told != m_told.cend() && std::abs(told->by - stake.typedAbove) <= stakeRounding))
        return {};
    m_told.insert(ofTyped + keyOf(stake), {.by = stake.typedAbove});
    return {CLoadStr(text::StkOnGoneEntry)
                .arg(shownName(stake, m_project.units), m_project.units.FormatDistance(stake.typedAndRevised))};
}

/// A fault is news again when it has changed by more than the tolerance, in height, too: who leaves a stake that is off
/// goes by its cut or fill. One that this step has hardly changed was told on an earlier day.
bool StakeWatch::wasTold(const LastStake &stake, const QHash<QString, Former> &moved) const
{
    const double tolerance = m_project.tolerance();
    const auto [isOff, by, raisedBy, isDesignGone] = faultOf(stake, tolerance);
    if (isOff && stake.name.isEmpty() && !stake.design.isEmpty()) // else its point would still wait for another one
        return false;
    if (const auto told = m_told.constFind(keyOf(stake)); told != m_told.cend())
        return told->isOff == isOff && told->isDesignGone == isDesignGone
            && isGoodStake(std::abs(told->by - by), tolerance)
            && !(std::abs(told->raisedBy - raisedBy) >= tolerance - 1e-8);
    // Nobody heard of its design while the stake was deleted.
    if (isDesignGone || (stake.isRedesigned && m_hasNewDesigns) || stake.onGround || isBack(stake))
        return false;
    const PntXYZ peg = moveOf(stake.name, moved), design = moveOf(stake.design, moved);
    const double up = std::abs(peg.z - design.z);
    double change = isOff ? std::max(dist(peg, design) + up * stake.runPerRise, up) : up;
    for (const QString &name : stake.followsLine ? stake.linePoints : QStringList()) {
        const PntXYZ end = moveOf(name, moved); // a slope that is longer has other heights, too
        change = std::max({change, dist(peg, end), std::abs(peg.z - end.z)});
    }
    return !stake.name.isEmpty() && change <= tolerance && std::abs(by) - change > tolerance;
}

void StakeWatch::check()
{
    m_isDue = false;
    if ((m_isWaiting = m_project.isBeingBuilt && m_project.isBeingBuilt()))
        return;
    // All records are read. The sign of that stays until the window answers again, or has something to tell.
    Progress::Part(m_project.points.raw().progress()).expect(std::size_t(m_project.points.GetCount()));
    QHash<QString, Former> moved = std::exchange(m_moved, {});
    std::vector<LastStake> stakes;
    if (readLastStakes(m_project.points, m_project.units, m_project.sources(), stakes))
        return;
    m_onGround.emplace();
    for (const LastStake &stake : stakes)
        if (stake.onGround)
            m_onGround->push_back(*stake.onGround);
    const double tolerance = m_project.tolerance();
    std::vector<LastStake> wrong, toldBefore;
    QStringList within, typed, markedRight;
    QSet<QString> toKeep, pointsOff, pointsTold;
    for (const LastStake &stake : stakes) { // a point may have others beside it
        if (stake.isOff(tolerance))
            pointsOff << stake.design;
    }
    const QStringList unmarked = takeUnmarked();
    QStringList again = unmarked, right;
    for (const LastStake &stake : stakes) {
        const CgPointQM *design = m_project.points.FindPoint(stake.design);
        const bool isOff = stake.isOff(tolerance),
                   isWrong = isOff || stake.isDesignGone || stake.isOffInHeight(tolerance);
        if (design && !pointsOff.contains(stake.design) && standsAgain(stake, moved)) {
            m_project.staked.standsAgain(design->NewPnt());
            if (design->getRole() == EnumSurveyRoleType::toStakeOut)
                right << stake.design;
        }
        if (isWrong || worsenedBy(stake) > leastRevised(m_project.units))
            toKeep << (isWrong ? QString() : ofWithin) + keyOf(stake);
        if (const auto &by = stake.designMoved; by && hasMoved(*by))
            m_designMoves.insert(stake.set, *by);
        else if (by)
            m_designMoves.remove(stake.set);
        if (stake.offByThen + leastMarked(m_project.units) < stake.seemedOffBy) {
            toKeep << keyOfNearer(stake);
            m_told.insert(keyOfNearer(stake), {.by = stake.offByThen});
        }
        if (isDefined(stake.typedAndRevised))
            toKeep << ofTyped + keyOf(stake);
        if (isDefined(stake.typedAndRevised) && stake.typedAbove == 0 && stake.design.isEmpty()) {
            toKeep << ofMet + markOf(stake);
            m_told.insert(ofMet + markOf(stake), {});
        }
        const bool isConcerned = concerns(stake, moved);
        const QStringList revised = isConcerned ? takeTyped(stake) : QStringList(), rightAgain = takeMarkedRight(stake);
        typed << revised;
        markedRight << (revised.isEmpty() ? rightAgain : QStringList());
        if (!isConcerned)
            continue;
        if (!isWrong) {
            within << takeWorsened(stake, moved);
            continue;
        }
        if (!wasTold(stake, moved)) {
            wrong.push_back(stake);
            pointsTold << stake.design;
            m_told.insert(keyOf(stake), faultOf(stake, tolerance));
        } else if (!stake.design.isEmpty()) {
            toldBefore.push_back(stake);
        }
        if (!isOff && !stake.isDesignGone) // its height is told, but nothing of its place
            within << takeWorsened(withHeightAsSet(stake), moved);
        if (isOff && stake.marksLineStill(tolerance) && !stake.isOffInHeight(tolerance))
            within << takeWorsened(withPlaceAsSet(stake), moved);
        if (isOff)
            m_project.staked.stakeAgain(stake.design);
        if (isOff && design && design->getRole() == EnumSurveyRoleType::stakedOut)
            again << stake.design;
    }
    // Whoever stakes a point again hears of all its stakes.
    std::ranges::copy_if(toldBefore, std::back_inserter(wrong),
        [&pointsTold](const LastStake &stake) { return pointsTold.contains(stake.design); });
    m_told.removeIf(
        [&toKeep](const auto &told) { return !toKeep.contains(told.key()) && !told.key().startsWith(ofPoint); });
    for (const QString &name : std::as_const(moved).keys()) // what was told of them was of their old places
        m_told.remove(ofPoint + name);
    const QStringList leftPoints = takeLeftPoints();
    m_project.list.StakeAgain(again);
    m_project.list.MarkStaked(right);
    m_hasNewDesigns = false;
    m_returnedStakes.clear();
    m_counted.emplace();
    for (const LastStake &stake : stakes)
        m_counted->insert(keyOf(stake));
    const QPointer<StakeWatch> here(this); // the project may be closed meanwhile
    QStringList told(adviceOn(wrong, tolerance, m_project.units));
    if (!typed.isEmpty())
        told << CLoadStr(text::StkTypedAndRevised).arg(shortList(typed, mostToDo));
    if (!leftPoints.isEmpty())
        told << CLoadStr(text::StkLeftPoints).arg(shortList(leftPoints, mostToDo));
    if (!unmarked.isEmpty())
        told << CLoadStr(text::StkUnmarked).arg(shortList(unmarked, mostToDo));
    if (!within.isEmpty())
        told << CLoadStr(text::StkWithinTolerance).arg(shortList(within, mostToDo));
    if (!markedRight.isEmpty())
        told << CLoadStr(text::StkMarkedRight).arg(shortList(markedRight, mostToDo));
    told.removeAll(QString());
    moved.clear(); // of a million points it takes a moment: now, while the sign stands
    if (!told.isEmpty())
        m_project.questions.tell(CLoadStr(text::StkNowOffTitle), told.join(QStringLiteral("\n\n")));
    if (here)
        rememberTold();
}

/// Once the surveyor has read it.
void StakeWatch::rememberTold()
{
    QString told = (textOf(m_told) + u' ' + textOf(m_designMoves)).trimmed();
    if (!m_project.files.isEmpty())
        told = (told + u' ' + ofFiles + m_project.files).trimmed();
    if (m_project.remember && std::exchange(m_project.told, told) != told)
        m_project.remember(told);
}
