// What a replay notes of its records: which values each of them used.
#include "coordsys/localtransformation.h"
#include "job/footing/footingnotes.h"
#include "job/notes/checknote.h"
#include "job/notes/computednote.h"
#include "job/notes/formerfilenote.h"
#include "job/notes/nextnamenote.h"
#include "job/notes/recordwords.h"
#include "job/notes/reprocessednote.h"
#include "job/notes/storednote.h"
#include "job/reduction.h"
#include "job/replay/rawreplay.h"
#include "job/replay/replaypoints.h"

using namespace recordWords;

namespace {

/// One of those that a point on a wall was found from. The sights of a room come before there is a set-up.
bool isSightOfLine(QByteArrayView comment)
{
    return comment.startsWith("--HI") && comment.contains(",AR")
        && (comment.contains(" of Line") || comment.endsWith("--Angle Offset"));
}

bool areFollowedByAdjustedPoints(QByteArrayView line)
{
    return isComment(line, anglesAdjusted) || isComment(line, coordinatesAdjusted)
        || isComment(line, elevationsAdjusted);
}

} // namespace

void RawReplay::readComment(QByteArrayView line)
{
    if (const auto sight = SightNote::read(line))
        m_sight = sight;
    if (const auto depth = DepthNote::read(line))
        m_depth = depth;
    if (line.startsWith("--VS,PA"))
        readWall(RawFields(line.sliced(2)));
    if (isFormerFileNote(line))
        beginFile(isJoinedFileNote(line));
    if (line == siteOfProjectNote)
        m_result.bases.tellAgain();
    if (line == inAllFilesNote)
        m_points->reachFormerFiles();
    if (const auto base = BaseNote::read(line)) {
        m_baseNote = base;
        m_baseNote->of.number = m_result.bases.numberOf(base->of.number);
    }
    if (const auto base = readHeardBase(line))
        m_heardBase = {m_result.bases.numberOf(base->said), base->isMark};
    if (const auto deleted = recomputes() ? StoredNote::read(line) : std::nullopt)
        m_result.deletedPlaces.insert(m_project.nameInRecords(deleted->point), deleted->place);
    if (const auto next = readNextName(line))
        m_result.nextPointName = *next;
    if (auto control = ControlNote::read(line)) {
        control->known.name = m_project.nameInRecords(control->known.name);
        m_control.restOn(*control);
        if (control->isOfAzimuth)
            m_footing->useForAzimuth(control->known.name);
    }
    if (!m_result.bases.isEmpty() && line.startsWith("--GNSS Statistics RT: ")) {
        const qsizetype reference = line.indexOf("Ref");
        m_reference = reference < 0 ? QByteArray("none") : line.sliced(reference).toByteArray();
        m_baseline.reset();
    }
    if (m_keepsSights && areFollowedByAdjustedPoints(line))
        m_isTraverseAdjustment = true;
    if (CheckNote::isNote(line))
        readCheck(line);
    else if (beginsComment(line, editedWas) && !m_reportedCheck)
        if (const auto before = CheckNote::read(line.sliced(2 + editedWas.size())))
            m_reportedCheck = before->place;
    if (m_footing->isKept())
        noteComment(line);
}

/// The position above it belongs to no point.
void RawReplay::readCheck(QByteArrayView line)
{
    const auto check = CheckNote::read(line);
    if (!check)
        return;
    if (check->isShot)
        noteShot(m_station, false);
    else
        m_footing->use({FootingNotes::Position});
    const QString name = nameOf(check->point.toUtf8());
    const PntXYZ reported = std::exchange(m_reportedCheck, std::nullopt).value_or(check->place);
    m_footing->giveCheck({name, reported}, check->place);
    m_isCheckNoted = true;
    std::erase_if(m_result.checks, [&name](const ReplayedCheck &before) { return before.point == name; });
    if (m_mode == ReplayMode::ReprocessPositions && m_hasPosition && !check->isShot)
        m_result.checks.push_back({name, reported, nextPosition()});
    m_hasPosition = m_hasPosition && check->isShot;
}

/// Older files only have the report of it, which tells no shot but that of a total station.
void RawReplay::noteCheck(QByteArrayView line)
{
    if (beginsComment(line, checkedPoint)) {
        const QString name = nameOf(line.sliced(2 + checkedPoint.size()));
        m_checked = std::exchange(m_isCheckNoted, false) ? QString() : name;
    } else if (beginsComment(line, checkObserved) && !m_checked.isEmpty()) {
        noteShot(m_station, false);
        m_footing->giveCheck({std::exchange(m_checked, QString())}, {});
    }
}

void RawReplay::readWall(Fields fields)
{
    QByteArrayView first, second;
    if (fields.text(1, "PA", first) && fields.text(2, "PB", second))
        m_wall = {nameOf(first), nameOf(second)};
}

void RawReplay::noteComment(QByteArrayView line)
{
    if (const auto staked = StakedNote::read(line)) {
        m_footing->beginStake(m_project.nameInRecords(staked->design));
        m_footing->giveEarlierStake(m_project.nameInRecords(staked->stake), staked->moved);
    }
    noteCheck(line);
    for (const QLatin1StringView closing : {closingPoint, closingStation}) {
        if (beginsComment(line, closing))
            m_footing->useForAdjustment(nameOf(line.sliced(2 + closing.size())));
    }
    if (isComment(line, reciprocalLeg))
        m_isMeanLeg = true;
    else if (isComment(line, traverseClosure))
        m_footing->beginAdjustment();
    else if (areFollowedByAdjustedPoints(line))
        m_footing->giveAdjustment();
    else if (line.startsWith("--Adjusted,PN"))
        m_footing->followAdjustment();
    if (const auto computed = ComputedNote::read(line); computed && computed->point.isEmpty()) {
        for (const QString &base : computed->bases)
            m_footing->useForStake(m_project.nameInRecords(base));
    } else if (computed) {
        const QString point = m_project.nameInRecords(computed->point);
        const auto use = [&](const QStringList &bases, FootingNotes::BaseUse use) {
            for (const QString &base : bases)
                m_footing->useForPoint(point, m_project.nameInRecords(base), use, computed->movedAlong.contains(base));
        };
        use(computed->bases, FootingNotes::Whole);
        QStringList measured;
        for (const QString &base : computed->bases)
            measured << m_project.nameInRecords(base);
        // The site may be fitted to control that was measured twice: its pair has the average then.
        if (const auto mean = m_mode == ReplayMode::ReprocessPositions ? m_result.meanOf(measured) : std::nullopt)
            m_measured.push_back(*mean);
        use(computed->backsights, FootingNotes::InPlan);
        for (const QString &giver : computed->givers) {
            m_footing->useForPoint(point, m_project.nameInRecords(giver));
            m_footing->holdPoint(point);
        }
        if (computed->borrowsElevation || computed->isOffGround)
            m_footing->expectElevation(
                point, computed->borrowsElevation ? FootingNotes::Another : FootingNotes::OffGround);
        if (computed->countsLengths) {
            m_footing->use({FootingNotes::ScaleFactor});
            m_footing->giveToPoint(point);
        }
    } else if (line.startsWith("--HI") && line.endsWith("--Pnt for Origin")) {
        m_footing->awaitLocalStation();
    } else if (isSightOfLine(line)) { // with a target height of its own, or that in force
        noteSetup();
        m_footing->use({FootingNotes::InstrumentHeight});
        double target = 0;
        if (RawFields(line).number(1, "HR", target)
            && std::abs(target - m_result.memory.targetHeight) < recordedPrecision)
            m_footing->use({FootingNotes::TargetHeight});
        m_footing->giveToNextPoint();
    }
}

void RawReplay::noteSetup()
{
    m_footing->use({FootingNotes::Setup, FootingNotes::ScaleFactor, FootingNotes::Curvature});
    m_footing->usePoint(m_station);
    m_footing->useDirectionTo(m_backsight);
}

void RawReplay::noteShot(const QString &station, bool isByAzimuth)
{
    m_footing->use({FootingNotes::ScaleFactor, FootingNotes::Curvature});
    if (isByAzimuth || station != m_station)
        m_footing->usePoint(station);
    if (isByAzimuth)
        return;
    if (station == m_station)
        noteSetup();
    m_footing->use({FootingNotes::InstrumentHeight, FootingNotes::TargetHeight});
    if (m_wall) {
        m_footing->useDirectionTo(m_wall->first);
        m_footing->useDirectionTo(m_wall->second);
    }
}

/// Where the stake is a point, the next record of that name gives it.
void RawReplay::noteStake(Fields fields)
{
    QByteArrayView station, name;
    if (fields.is("GK") && fields.text(1, "PN", name)) {
        m_footing->use({FootingNotes::Position});
        m_footing->giveToPoint(nameOf(name));
    } else if (fields.is("SK") && fields.text(1, "OP", station) && fields.text(2, "FP", name)) {
        noteShot(nameOf(station), false);
        m_footing->beginStakeFrom(nameOf(station));
        m_footing->giveToPoint(nameOf(name));
    }
}

void RawReplay::noteDesign(Fields fields)
{
    QByteArrayView name;
    m_footing->beginStake(fields.text(1, "PN", name) ? nameOf(name) : QString());
}

void RawReplay::noteTurn()
{
    if (!m_footing->isKept())
        return;
    COrientate setup = m_state.orientation;
    setup.ComputeBacksightAzimuth(m_state.units);
    m_footing->noteTurn(
        m_state.units.ApplyDirectionType(setup.backsightAzimuth) - onFaceOne(setup.backsightShot).horizontal);
}

/// Of records that a replay needs for nothing else.
void RawReplay::noteOther(Fields fields)
{
    QByteArrayView name;
    // A benchmark gives its station the height, so that one is not what it rests on.
    if (fields.is("RS") && fields.text(1, "PN", name)) {
        m_control.sight(nameOf(name), fields.has(2, "CR") && fields.has(3, "ZE"));
        m_footing->usePoint(nameOf(name));
        m_footing->use({FootingNotes::ScaleFactor});
        m_footing->awaitHeights();
    }
    m_footing->use({FootingNotes::Curvature, FootingNotes::InstrumentHeight, FootingNotes::TargetHeight});
    m_footing->giveToNextPoint();
}

void RawReplay::noteFit()
{
    const auto isUsed = [isPlain = IsIdentity(m_state.station.localization)](
                            const structPntPairs &pair) { return !isPlain && pair.usage != PairNotUsed; };
    m_footing->use({FootingNotes::Fit});
    for (const structPntPairs &pair : m_state.localizationPoints)
        m_footing->usePoint(isUsed(pair) ? pair.point.name : QString());
    m_footing->give(FootingNotes::Fit);
}
