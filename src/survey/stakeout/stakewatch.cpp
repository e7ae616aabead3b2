#include "survey/stakeout/stakewatch.h"

#include "coding/stakinglist.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/consequences.h"
#include "job/footing/savedsurfaces.h"
#include "job/notes/replaynote.h"
#include "job/points/formerpoints.h"
#include "job/points/movewatch.h"
#include "job/points/pointstore.h"
#include "job/renamedpoint.h"
#include "job/replay/designednotes.h"
#include "survey/stakeout/countedstakes.h"
#include "survey/stakeout/designedpoints.h"
#include "survey/stakeout/designpoints.h"
#include "survey/stakeout/recordedstake.h"
#include "survey/stakeout/stakeresult.h"
#include "text_job.h"
#include "text_stakeout.h"
#include "units/surveyutility.h"

#include <QPointer>

namespace {

QString shownName(const LastStake &stake, const CSurveyUtility &units)
{
    if (!stake.design.isEmpty()) {
        QStringList which{stake.aside};
        if (stake.isOneOfSeveral && !stake.name.isEmpty())
            which << CLoadStr(text::StkStakeNamed).arg(stake.name);
        which.removeAll(QString());
        return which.isEmpty() ? stake.design : QStringLiteral("%1 (%2)").arg(stake.design, which.join(u", "));
    }
    const QString peg = stake.name.isEmpty() ? units.FormatDistance(stake.station, true) : stake.name;
    return peg.isEmpty() ? stake.wording : CLoadStr(text::StkStakeNamed).arg(peg);
}

bool hasMoved(const DesignMove &by)
{
    return std::max({std::abs(by.east), std::abs(by.north), std::abs(by.up), std::abs(by.offset)}) > stakeRounding;
}

/// One word among these, of no stake.
const QString ofFiles = QStringLiteral("files=");

QString filesIn(const QString &text)
{
    const qsizetype at = text.lastIndexOf(ofFiles);
    return at < 0 ? QString() : text.sliced(at + ofFiles.size());
}

/// Since its cut or fill was told last.
bool isRaised(const LastStake &stake, const CSurveyUtility &units)
{
    return std::abs(stake.raisedSinceTold()) > leastMarked(units);
}

QString entryOf(const LastStake &stake, double by, const CSurveyUtility &units)
{
    return CLoadStr(text::StkOffEntry).arg(shownName(stake, units), units.FormatDistance(std::abs(by)));
}

/// The program had it marked anew, and nobody tells it whether that was done.
QString withMarkedAnew(const QString &entry, const LastStake &stake, const CSurveyUtility &units)
{
    return stake.toldRaisedBy == 0
        ? entry
        : CLoadStr(text::StkAnewEntry).arg(entry, units.FormatDistance(std::abs(stake.raisedSinceTold())));
}

} // namespace

QString adviceOn(const std::vector<LastStake> &wrong, double tolerance, const CSurveyUtility &units)
{
    QStringList off, inHeight, earlierInHeight, withoutDesign, byLine, checks;
    for (const LastStake &stake : wrong) {
        const bool isOff = stake.isOff(tolerance);
        if (stake.isDesignGone) {
            const QString last = isOff
                ? CLoadStr(text::StkOffLastDesign).arg(stake.wording, units.FormatDistance(stake.offBy))
                : stake.wording;
            withoutDesign << CLoadStr(text::StkOnGoneEntry).arg(shownName(stake, units), last);
            continue;
        }
        if (isOff && stake.isCheckBesideLine)
            checks << entryOf(stake, stake.leftBy, units);
        else if (isOff)
            (stake.isStillByLine ? byLine : off) << entryOf(stake, stake.offBy, units);
        if (isRaised(stake, units) && stake.isOffInHeight(tolerance))
            (stake.isEarlier ? earlierInHeight : inHeight)
                << withMarkedAnew(entryOf(stake, stake.raisedBy, units), stake, units);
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

QString adviceOnSaved(const std::vector<LastStake> &stakes, const CSurveyUtility &units)
{
    QStringList surfaces, entries;
    for (const LastStake &stake : stakes) {
        if (stake.riseSinceSaved == 0)
            continue;
        surfaces << stake.onSurface->surface;
        entries << entryOf(stake, stake.riseSinceSaved, units);
    }
    surfaces.removeDuplicates();
    return entries.isEmpty() ? QString()
                             : CLoadStr(text::StkSavedSurface).arg(shortList(surfaces), shortList(entries, mostToDo));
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
            m_deleted.insert(name, {.place = point.place, .wasMeasured = point.role == 0}); // for all that is known
    }
}

/// Who takes a gate post out and measures the new one may give it the name that is free. Measured again, a mark lies
/// within a metre.
bool StakeWatch::mayBeOtherMark(const PointNews &now, const Former &former) const
{
    return now.role == EnumSurveyRoleType::measured && former.wasMeasured
        && (now.kind != PointNews::Changed
            || dist(former.place, m_project.points.pointRecord(now.name).value_or(Pnt()))
                >= m_project.units.ConvertDistance(1, unit::Metre, unit::Display));
}

// Not checked at once: others are still to hear of the change.
void StakeWatch::note(const std::vector<PointNews> &news)
{
    const auto getsName
        = [](const PointNews &point) { return point.kind == PointNews::Added || point.kind == PointNews::Renamed; };
    const auto formerOf = [&](const PointNews &point) -> std::optional<Former> {
        if (getsName(point) && m_deleted.contains(point.name)) // that one was deleted, and typed anew or beside
            return m_deleted[point.name];
        return point.kind == PointNews::Changed ? std::optional(Former{.place = *point.before,
                   .wasStaked = point.roleBefore == EnumSurveyRoleType::stakedOut,
                   .wasMeasured = point.roleBefore == EnumSurveyRoleType::measured})
                                                : std::nullopt;
    };
    for (const PointNews &point : news) {
        if (point.kind == PointNews::Deleted)
            m_deleted.insert(
                point.name, {.place = *point.before, .wasMeasured = point.role == EnumSurveyRoleType::measured});
        else if (getsName(point))
            recallDeleted();
    }
    eachRenamed(news, [this](const QString &from, const QString &to) { renameTold(from, to); });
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
        if (!point.isUndo && mayBeOtherMark(point, *former))
            m_moved[point.name].isInDoubt = true;
    }
    const auto isOtherName = [](const PointNews &point) { return point.kind >= PointNews::Renamed; };
    if (news.empty() || hasMoved || std::ranges::any_of(news, isOtherName))
        m_leftBehind.reset();
    // A revised list may only add a gully to the design that a staked surface was saved from.
    const auto isNewDesign = [](const PointNews &point) {
        return point.kind == PointNews::Added
            && (PointOrigin::isGiven(point.role) || point.role == EnumSurveyRoleType::toStakeOut);
    };
    m_passed.note(news, m_project.points);
    // Recomputing that moves no point may still move stakes that were only recorded.
    if (news.empty() || hasMoved || !m_passed.isEmpty()
        || (std::ranges::any_of(news, isNewDesign) && hasSavedSurfaces(m_project.points.raw())))
        checkSoon();
}

/// Without a new name it is forgotten.
void StakeWatch::renameTold(const QString &before, const QString &now)
{
    QHash<QString, ToldStake> renamed;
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

bool StakeWatch::hasStakesOnGround()
{
    if (!m_onGround) {
        bool hasStakes = false;
        for (const CgPoint *point : m_project.points.collection()->points())
            hasStakes |= point->getRole() == EnumSurveyRoleType::storedDuringStakeOut;
        if (!hasStakes)
            m_onGround.emplace();
    }
    return !m_onGround || !m_onGround->empty();
}

void StakeWatch::checkEarlierGround()
{
    if (hasStakesOnGround())
        checkSoon();
}

void StakeWatch::checkGround()
{
    if (!hasStakesOnGround())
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

void StakeWatch::compareWithSurface(const QString &surface, const QStringList &alike)
{
    std::vector<LastStake> stakes;
    const StakeSources sources = m_project.sources();
    if (alike.isEmpty() || readLastStakes(m_project.points, m_project.units, sources, stakes))
        return;
    QStringList other;
    for (const LastStake &stake : stakes) {
        if (!stake.onSurface || !alike.contains(stake.onSurface->surface))
            continue;
        const PntXYZ &place = stake.onSurface->place;
        if (const double rise = sources.elevationAt(surface, place.x, place.y) - place.z;
            std::abs(rise) > leastMarked(m_project.units))
            other << entryOf(stake, rise, m_project.units);
    }
    if (!other.isEmpty())
        m_project.questions.tell(CLoadStr(text::StkNowOffTitle),
            CLoadStr(text::StkOtherSurface).arg(surface, alike.join(QStringLiteral(", ")), shortList(other, mostToDo)));
}

PntXYZ StakeWatch::moveOf(const QString &name, const QHash<QString, Former> &moved) const
{
    const auto before = moved.constFind(name);
    if (before == moved.cend())
        return {0, 0, 0};
    const Pnt now = m_project.points.pointRecord(name).value_or(Pnt());
    return {now.x - before->place.x, now.y - before->place.y, now.z - before->place.z};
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

/// Points that were stored from a design that has been revised since. Each is told once for each place of that. Of
/// those that a new list lacks only the staked ones are, and those that a surface still has: whoever stakes another one
/// is asked then.
void StakeWatch::takeLeftPoints(const std::vector<LastStake> &stakes, Advice &advice)
{
    std::vector<LeftPoint> left;
    if (!m_hasNewDesigns || readLeftPoints(m_project.points, m_project.sources(), left))
        return;
    takeOut(left, &LeftPoint::isBesideNew); // the import has told them
    const QSet<QString> staked = designsOf(stakes);
    QSet<QString> inSurfaces = groundOf(stakes);
    if (std::ranges::any_of(left, &LeftPoint::isLeftOut))
        inSurfaces.unite(pointsInSavedSurfaces(m_project.points.raw()));
    const auto isChosenAsGround = m_project.sources().isChosenAsGround;
    QHash<QString, ToldStake> before;
    for (const auto &[key, told] : m_told.asKeyValueRange())
        if (key.startsWith(ofPoint))
            before.insert(key, told);
    m_told.removeIf([](const auto &told) { return told.key().startsWith(ofPoint); });
    const auto entry = [&units = m_project.units](const LeftPoint &point) {
        return isDefined(point.elevation)
            ? CLoadStr(text::StkLeftLifted).arg(point.name, units.FormatDistance(point.elevation))
            : isDefined(point.by) && !point.isComputed
            ? CLoadStr(text::StkOffEntry).arg(point.name, units.FormatDistance(point.by))
            : point.name;
    };
    for (const LeftPoint &point : left) {
        const QString key = ofPoint + point.name;
        const ToldStake now{.by = point.by, .raisedBy = point.raisedBy, .towards = point.towards},
            then = before.value(key);
        const bool isAsBefore = isDefined(now.by) == isDefined(then.by)
            && !(now.leftBy(then.by, then.towards) > centimetreIn(m_project.units))
            && !(std::abs(now.raisedBy - then.raisedBy) > centimetreIn(m_project.units));
        const bool isNews = !before.contains(key) || !isAsBefore;
        if (isNews && (!point.isLeftOut || staked.contains(point.name)))
            (point.isLeftOut ? advice.leftOut : advice.leftPoints) << entry(point);
        if (isNews && point.isLeftOut
            && (inSurfaces.contains(point.name) || (isChosenAsGround && isChosenAsGround(point.name))))
            advice.leftInGround << point.name;
        m_told.insert(key, now);
    }
}

void StakeWatch::takePassedPoints(const std::vector<LastStake> &stakes, Advice &advice)
{
    const PassedPoints passed = std::exchange(m_passed, {});
    for (const LastStake &stake : passed.isEmpty() ? std::vector<LastStake>() : stakes) {
        const auto change = passed.changeAt(stake, m_project.points, m_project.units);
        if (!change)
            continue;
        advice.passed << change->passed;
        advice.besidePassed << (std::abs(change->aside) > leastRevised(m_project.units)
                ? entryOf(stake, change->aside, m_project.units)
                : CLoadStr(text::StkInHeightEntry).arg(entryOf(stake, change->up, m_project.units)));
    }
    advice.passed.removeDuplicates();
    if (m_project.figures && !passed.isEmpty())
        advice.passedByLines = passed.besideLines(*m_project.figures, m_project.units);
    advice.passedByLines.removeIf([&advice](const QString &name) { return advice.passed.contains(name); });
}

std::optional<LeftPoint> StakeWatch::leftPoint(const QString &name) const
{
    const auto isOfPoint = [](const QString &key) { return key.startsWith(ofPoint); };
    std::vector<LeftPoint> left;
    if (std::none_of(m_told.keyBegin(), m_told.keyEnd(), isOfPoint)
        || readLeftPoints(m_project.points, m_project.sources(), left))
        return std::nullopt;
    const auto found = std::ranges::find(left, name, &LeftPoint::name);
    return found == left.end() ? std::nullopt : std::optional(*found);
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

/// Whether it can be compared with what was told of it last.
bool StakeWatch::concerns(const LastStake &stake, const QHash<QString, Former> &moved) const
{
    const auto hasMoved = [&moved](const QString &ofLine) { return moved.contains(ofLine); };
    if (stake.isDesignGone && std::ranges::any_of(stake.linePoints, hasMoved)) // they make no arc any more
        return true;
    if (stake.isDesignGone && !m_hasNewDesigns) // its points were deleted
        return stake.isOff(m_project.tolerance()) || stake.isOffInHeight(m_project.tolerance());
    if (stake.followsLine || stake.isOnGround || stake.linePoints.isEmpty())
        return true;
    // Older records do not tell how to find its line again. Who moves the whole site moves that, too.
    return moved.contains(stake.name) && std::ranges::any_of(stake.linePoints, [&](const QString &ofLine) {
        return !isAtPlaceInPlan(moveOf(ofLine, moved), moveOf(stake.name, moved));
    });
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

/// A surface file keeps the heights that its points had, and so do its stakes. Returns whether that is news.
bool StakeWatch::takeSaved(const LastStake &stake)
{
    const QString key = ofSaved + keyOf(stake);
    const double before = m_told.value(key, {.by = 0}).by;
    if (stake.riseSinceSaved == 0 || std::abs(stake.riseSinceSaved - before) <= centimetreIn(m_project.units))
        return false;
    m_told.insert(key, {.by = stake.riseSinceSaved});
    return true;
}

/// In plan, since the surveyor was told. Anchor bolts are set to the millimetre: the tolerance tells how near a stake
/// has to be set, and not how far its design may move afterwards.
bool StakeWatch::hasLeft(const LastStake &stake, const ToldStake &told, const QHash<QString, Former> &moved) const
{
    const double by = told.leftBy(stake);
    if (stake.isOff(m_project.tolerance()))
        return !told.isOff || told.isDesignGone != stake.isDesignGone || !isGoodStake(by, m_project.tolerance());
    const bool isRevised
        = !moved.contains(stake.name) && dist({0, 0, 0}, moveOf(stake.design, moved)) > leastRevised(m_project.units);
    const double least = isRevised ? leastRevised(m_project.units) : leastAside(m_project.units);
    return !stake.isDesignGone && stake.worsenedBy() > least && by > least;
}

/// A stake is news by what differs from what was told of it last. Returns whether it is to be staked again since.
bool StakeWatch::judge(LastStake &stake, const QHash<QString, Former> &moved, Advice &advice)
{
    const CSurveyUtility &units = m_project.units;
    const double tolerance = m_project.tolerance();
    ToldStake told = m_told.value(keyOf(stake));
    stake.toldRaisedBy = told.raisedBy;
    // Computed from points that lie elsewhere now, its design tells nothing until it is computed again.
    const bool isConcerned = concerns(stake, moved)
        && !((stake.isOff(tolerance) || stake.isOffInHeight(tolerance)) && isLeftBehind(stake.design));
    const QStringList typed = isConcerned ? takeTyped(stake) : QStringList();
    advice.typed << typed;
    // Until now both were the same, or it had none.
    const double lifted = moveOf(stake.design, moved).z - moveOf(stake.name, moved).z;
    if (moved.contains(stake.design) && std::abs(stake.ownAboveSurface) > leastMarked(units)
        && !(std::abs(stake.ownAboveSurface - lifted) > leastMarked(units)))
        advice.aboveSurface << entryOf(stake, stake.ownAboveSurface, units);
    if (isRaised(stake, units) && std::abs(stake.raisedBy) <= leastMarked(units) && !stake.isDesignGone) {
        if (typed.isEmpty())
            advice.markedRight << shownName(stake, units);
        told.raisedBy = stake.toldRaisedBy = 0;
    }
    const bool isOff = stake.isOff(tolerance), isOffInHeight = stake.isOffInHeight(tolerance),
               isAside = isConcerned && hasLeft(stake, told, moved);
    if (isConcerned) {
        const bool isOtherMark = isRaised(stake, units);
        if ((isOff && isAside) || (isOffInHeight && isOtherMark) || (stake.isDesignGone && !told.isDesignGone)) {
            advice.wrong.push_back(stake);
            advice.pointsTold << stake.design;
        } else if (stake.isDesignGone) {
            advice.stillWithoutDesign.push_back(stake);
        } else if (!stake.design.isEmpty() && (isOff || isOffInHeight)) {
            advice.toldBefore.push_back(stake);
        }
        advice.isDesignBack |= told.isDesignGone && !stake.isDesignGone;
        if (isAside && !isOff)
            advice.within << entryOf(stake, stake.worsenedBy(), units);
        const bool isWithin
            = !isOffInHeight && !stake.isDesignGone && (!isOff || stake.marksLineStill(tolerance)) && isOtherMark;
        if (isWithin)
            advice.within << withMarkedAnew(
                CLoadStr(text::StkInHeightEntry).arg(entryOf(stake, stake.raisedBy, units)), stake, units);
        if (isAside)
            std::tie(told.isOff, told.by, told.towards) = std::tuple(isOff, stake.offBy, stake.towards);
        if (isOtherMark && (isOffInHeight || isWithin) && !stake.isDesignGone) // nobody is told of a height without it
            told.raisedBy = stake.raisedBy;
        told.isDesignGone = stake.isDesignGone;
    }
    told.isOff &= isOff;
    if (!isOff && stake.worsenedBy() <= leastRevised(units)) // it stands right again
        told = {.raisedBy = told.raisedBy, .isDesignGone = told.isDesignGone};
    if (told.isEmpty())
        m_told.remove(keyOf(stake));
    else
        m_told.insert(keyOf(stake), told);
    return isOff && isAside;
}

/// Of the marks that were measured under the names of former ones, those that are others on the ground. Only the
/// surveyor knows, and is asked where stakes were set by them.
QStringList StakeWatch::askForOtherMarks(const std::vector<LastStake> &stakes, const QHash<QString, Former> &moved)
{
    QStringList inDoubt;
    for (const LastStake &stake : stakes) {
        if (!hasLeft(stake, m_told.value(keyOf(stake)), moved))
            continue;
        for (const QString &name : stake.linePoints + QStringList(stake.design))
            if (moved.value(name).isInDoubt && !inDoubt.contains(name))
                inDoubt << name;
    }
    return inDoubt.isEmpty()
            || m_project.questions.askToDo(CLoadStr(text::StkNowOffTitle),
                CLoadStr(text::SameMarkQuestion).arg(namedPoints(inDoubt)), {text::SameMark, text::OtherMark})
        ? QStringList()
        : inDoubt;
}

/// Those that were set by a former mark keep to that. False: nothing can be said of them.
bool StakeWatch::readStakes(std::vector<LastStake> &stakes, QHash<QString, Former> &moved)
{
    const QPointer<StakeWatch> here(this); // the project may be closed while the surveyor reads
    if (readLastStakes(m_project.points, m_project.units, m_project.sources(), stakes))
        return false;
    const QStringList others = askForOtherMarks(stakes, moved);
    if (!here || others.isEmpty())
        return !here.isNull();
    RawRecords records = m_project.points.raw().records();
    for (const QString &name : others) {
        records.WriteNote({ReplayNote::OtherMark, name, CLoadStr(text::StkFormerMark).arg(name)});
        moved.remove(name);
    }
    if (const auto failure = m_project.points.raw().Append(records))
        m_project.questions.tell(CLoadStr(text::StkNowOffTitle), failure->text);
    stakes.clear();
    return here && !readLastStakes(m_project.points, m_project.units, m_project.sources(), stakes);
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
    if (!readStakes(stakes, moved))
        return;
    m_onGround.emplace();
    for (const LastStake &stake : stakes)
        if (stake.isOnGround)
            m_onGround->push_back(*stake.onSurface);
    const double tolerance = m_project.tolerance();
    Advice advice;
    QSet<QString> toKeep, pointsOff;
    for (const LastStake &stake : stakes) { // a point may have others beside it
        if (stake.isOff(tolerance))
            pointsOff << stake.design;
    }
    const QStringList unmarked = takeUnmarked();
    QStringList again = unmarked, right;
    for (LastStake &stake : stakes) {
        const CgPointQM *design = m_project.points.FindPoint(stake.design);
        if (design && !pointsOff.contains(stake.design) && standsAgain(stake, moved)) {
            m_project.staked.standsAgain(design->NewPnt());
            if (design->getRole() == EnumSurveyRoleType::toStakeOut)
                right << stake.design;
        }
        toKeep << keyOf(stake);
        if (const auto &by = stake.designMoved; by && hasMoved(*by))
            m_designMoves.insert(stake.set, *by);
        else if (by)
            m_designMoves.remove(stake.set);
        if (stake.offByThen + leastAside(m_project.units) < stake.seemedOffBy) {
            toKeep << keyOfNearer(stake);
            m_told.insert(keyOfNearer(stake), {.by = stake.offByThen});
        }
        if (isDefined(stake.typedAndRevised))
            toKeep << ofTyped + keyOf(stake);
        if (stake.riseSinceSaved != 0)
            toKeep << ofSaved + keyOf(stake);
        if (takeSaved(stake))
            advice.onSaved.push_back(stake);
        if (isDefined(stake.typedAndRevised) && stake.typedAbove == 0 && stake.design.isEmpty()) {
            toKeep << ofMet + markOf(stake);
            m_told.insert(ofMet + markOf(stake), {});
        }
        if (judge(stake, moved, advice)) {
            m_project.staked.stakeAgain(stake.design);
            if (design && design->getRole() == EnumSurveyRoleType::stakedOut)
                again << stake.design;
        }
    }
    if (advice.isDesignBack) // whoever goes by what is told of the others would take these for right
        std::ranges::copy(advice.stillWithoutDesign, std::back_inserter(advice.wrong));
    // Whoever stakes a point again hears of all its stakes.
    std::ranges::copy_if(advice.toldBefore, std::back_inserter(advice.wrong),
        [&advice](const LastStake &stake) { return advice.pointsTold.contains(stake.design); });
    m_told.removeIf(
        [&toKeep](const auto &told) { return !toKeep.contains(told.key()) && !told.key().startsWith(ofPoint); });
    QHash<QString, ToldStake> toldBefore; // of their old places
    for (const QString &name : std::as_const(moved).keys())
        if (m_told.contains(ofPoint + name))
            toldBefore.insert(name, m_told.take(ofPoint + name));
    QSet<QString> stillLeft(toldBefore.keyBegin(), toldBefore.keyEnd());
    const auto failure = m_hasNewDesigns || !stillLeft.isEmpty()
        ? noteMovedPoints(m_project.points, m_project.units, m_project.sources(), stillLeft,
            [&moved](const QString &name) { return moved.value(name).place; })
        : std::nullopt;
    for (const QString &name : std::as_const(stillLeft))
        m_told.insert(ofPoint + name, toldBefore[name]);
    takeLeftPoints(stakes, advice);
    takePassedPoints(stakes, advice);
    m_project.list.StakeAgain(again);
    m_project.list.MarkStaked(right);
    m_hasNewDesigns = false;
    m_returnedStakes.clear();
    const QPointer<StakeWatch> here(this); // the project may be closed meanwhile
    QStringList told(adviceOn(advice.wrong, tolerance, m_project.units));
    if (!advice.typed.isEmpty())
        told << CLoadStr(text::StkTypedAndRevised).arg(shortList(advice.typed, mostToDo));
    if (!advice.aboveSurface.isEmpty())
        told << CLoadStr(text::StkAboveSurface).arg(shortList(advice.aboveSurface, mostToDo));
    told << adviceOnSaved(advice.onSaved, m_project.units);
    if (!advice.leftPoints.isEmpty())
        told << CLoadStr(text::StkLeftPoints).arg(shortList(advice.leftPoints, mostToDo));
    if (!advice.leftOut.isEmpty())
        told << CLoadStr(text::StkUnlisted).arg(shortList(advice.leftOut, mostToDo));
    if (!advice.passed.isEmpty())
        told << CLoadStr(text::StkPassedPoints)
                    .arg(shortList(advice.passed, mostToDo), shortList(advice.besidePassed, mostToDo));
    if (!advice.passedByLines.isEmpty())
        told << CLoadStr(text::StkPassedByLines).arg(shortList(advice.passedByLines, mostToDo));
    if (!advice.leftInGround.isEmpty())
        told << CLoadStr(text::StkUnlistedGround).arg(shortList(advice.leftInGround, mostToDo));
    if (!unmarked.isEmpty())
        told << CLoadStr(text::StkUnmarked).arg(shortList(unmarked, mostToDo));
    if (!advice.within.isEmpty())
        told << CLoadStr(text::StkWithinTolerance).arg(shortList(advice.within, mostToDo));
    if (!advice.markedRight.isEmpty())
        told << CLoadStr(text::StkMarkedRight).arg(shortList(advice.markedRight, mostToDo));
    if (failure)
        told << failure->text;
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
