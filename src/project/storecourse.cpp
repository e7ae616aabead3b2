#include "project/storecourse.h"

#include "datamodel/samecode.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/codechange.h"
#include "job/points/ellipsoidalheight.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "text_coding.h"
#include "text_datamodel.h"
#include "text_job_ui.h"

#include <QFile>

StoreDesk::StoreDesk(CQuillmarkDoc &project, ProjectCoding &projectCoding, ProjectCoordSys &projectSystem)
    : job(project.job()),
      points(project.points()),
      nextName(project.nextPointId()),
      coding(projectCoding),
      coordSys(projectSystem)
{
}

StoreCourse::StoreCourse(StoreDesk &desk, StoreQuestions &questions)
    : entry(desk.points, desk.nextName),
      m_desk(desk),
      m_questions(questions)
{
    entry.roleBefore = [&desk](const CgPointQM &listed) { return desk.coding.stakingList().roleBefore(listed); };
}

TopoState &StoreCourse::topo() const { return m_desk.coding.topo(); }
CFigures &StoreCourse::figures() const { return m_desk.coding.figures(); }

void StoreCourse::begin(const Pnt &given, const PointOrigin &origin, int flags)
{
    m_origin = origin;
    m_isCodeChosen = m_hasCodeOfStored = false;
    m_codeOfLine.reset();
    m_lineLeft = 0;
    m_desk.habits.code = topo().codeFor(origin);
    m_line = joinWith(topo().code());
    entry.begin(given, origin, flags, m_desk.habits, m_line.command);
    m_begun = entry.toStore();
    m_name = entry.point.name;
    enterCode(entry.point.code);
}

// ---- Name and code

static bool isOnArc(const FigureVertex &corner) { return corner && isArcKind(corner->kind); }

/// The code that comes next is meant for this stored point, too: it was chosen just now, the last point of the same
/// line got it, or it is that of the line which takes the point as a corner.
bool StoreCourse::isCodeMeantFor(const QString &stored) const
{
    const auto last = m_desk.points.pointRecord(m_desk.points.lastStored());
    const auto lines = figures().linesThrough(stored);
    const auto isOfLast = [&last](const figure_rec *line) { return line->hasPoint(last->name); };
    return topo().isCodeFresh() || (m_line.command && lines.empty())
        || (last && last->code == topo().code() && std::ranges::any_of(lines, isOfLast));
}

/// A point that is measured again, or a mean that is stored as one of its points, is that point still, whatever was
/// measured last.
void StoreCourse::enterName(const QString &name)
{
    m_name = name;
    if (!isNewPoint || m_isCodeChosen || m_codeOfLine || (m_origin.joinsLine() && isCodeMeantFor(name.trimmed())))
        return;
    const CgPointQM *stored = m_desk.points.FindPoint(name.trimmed());
    if (!std::exchange(m_hasCodeOfStored, stored != nullptr) && !stored)
        return;
    enterCode(stored ? stored->getCode() : m_begun.record.code);
}

void StoreCourse::enterCode(const QString &typed)
{
    Pnt parted;
    takeTypedCode(parted, typed.trimmed());
    m_typedCode = typed.trimmed();
    const bool isOther = m_code != parted.code;
    m_code = parted.code;
    if (!m_codeOfLine)
        m_line = joinWith(m_code);
    else if (isOther && m_line.command && figures().activeFigure()) {
        m_line.figure = lineToDraw();
        if (m_line.command == DrawArcThrough && isOnArc(lastCorner()))
            m_line.command = DrawLine; // the point ends that arc
    }
}

void StoreCourse::partCode()
{
    if (m_code != m_typedCode)
        takeTypedCode(entry.point, std::exchange(m_typedCode, m_code));
}

void StoreCourse::takePlace(const Pnt &stored)
{
    entry.point.id = stored.id;
    static_cast<PntXYZ &>(entry.point) = static_cast<PntXYZ &>(m_begun.record) = stored;
}

/// Only the button tells that a point is a traverse leg. It stays beside the line, whose code goes unless the surveyor
/// chose it.
void StoreCourse::settleOrigin(bool isNextStation)
{
    entry.origin = isNextStation ? m_origin.asNextStation() : m_origin;
    const bool leavesLine = isNextStation && m_origin.joinsLine() && topo().selectionMode() != NoLineCommand,
               isOfLine = !m_isCodeChosen && !m_codeOfLine && m_code == topo().codeFor(m_origin);
    entry.point.code = leavesLine && isOfLine ? QString() : m_code;
}

bool StoreCourse::refuse(StoreQuestions::Field field, const QString &why)
{
    m_questions.refuse(field, why);
    return false;
}

bool StoreCourse::isNameSettled()
{
    using Verdict = PointEntry::NameVerdict;
    const Verdict verdict = entry.ValidateName(m_name, m_desk.names, isNewPoint);
    if (verdict.kind == Verdict::Refused)
        return refuse(StoreQuestions::OfName, verdict.text);
    if (verdict.kind == Verdict::Taken && !isTakenNameSettled(verdict))
        return false;
    if (isNewPoint)
        entry.point.name = m_name;
    return true;
}

/// The same mark measured again, or another point: the distance tells.
static bool isSameMark(const Pnt &stored, const Pnt &measured, const JobState &job)
{
    constexpr double sameMarkMetres = 0.1;
    const double away = dist(stored, measured, job.scale.cogoCalc_getScaleFactor());
    return job.units.ConvertDistance(away, unit::Display, unit::Metre) < sameMarkMetres;
}

/// A new point may take the place of another, unless it was measured from there.
bool StoreCourse::isTakenNameSettled(const PointEntry::NameVerdict &verdict)
{
    const COrientate &setup = m_desk.job.orientation;
    const bool isInSetup = measuredWith == InstrumentKind::TotalStation
        && (setup.IsOccupiedPoint(m_name, *measuredWith) || setup.IsBacksightPoint(m_name, *measuredWith));
    if (!isNewPoint || isInSetup)
        return refuse(StoreQuestions::OfName,
            CLoadStr(isNewPoint ? text::EntryNameInSetup : text::CoordinateLineNameTaken).arg(m_name));
    switch (m_questions.settleTakenName(questionOfTaken(verdict), verdict.freeName)) {
    case StoreQuestions::Replace:
        if (const CgPointQM *taken = m_desk.points.FindPoint(m_name))
            entry.keepsElevation = leavesElevation(*taken);
        return true;
    case StoreQuestions::FreeName:
        if (const auto taken = m_desk.points.pointRecord(m_name);
            taken && m_mark.isEmpty() && isSameMark(*taken, entry.point, m_desk.job))
            m_mark = m_name;
        m_name = verdict.freeName;
        return isNameSettled();
    default:
        return refuse(StoreQuestions::OfName, {});
    }
}

/// Of a mark there is a mean to take.
static QString comparisonWith(const Pnt &stored, const Pnt &measured, const JobState &job, const QString &freeName)
{
    const CSurveyUtility &units = job.units;
    const double away = dist(stored, measured, job.scale.cogoCalc_getScaleFactor()), rise = measured.z - stored.z;
    const QString apart = isDefined(rise)
        ? CLoadStr(text::EntryNameApartInHeight).arg(units.FormatDistance(away), units.FormatDistance(std::abs(rise)))
        : CLoadStr(text::EntryNameApart).arg(units.FormatDistance(away));
    return isSameMark(stored, measured, job) && !freeName.isEmpty()
        ? apart + u' ' + CLoadStr(text::EntryNameForMean).arg(freeName)
        : apart;
}

/// Whoever types or computes the official place of a measured stone, and no elevation, says nothing against the one
/// that it has. A metre off it is another mark.
bool StoreCourse::leavesElevation(const CgPointQM &taken) const
{
    const double away = dist(taken.NewPnt(), entry.point, m_desk.job.scale.cogoCalc_getScaleFactor());
    const bool isOwn = PointOrigin::elevationOf(taken.getRole(), taken.getDTMAttribute()) == PointOrigin::OfGround,
               tellsNone = !isDefined(entry.point.z) || (isOwn && entry.isElevationBorrowed());
    return !measuredWith && tellsNone && isDefined(taken.getElevation())
        && m_desk.job.units.ConvertDistance(away, unit::Display, unit::Metre) < 1;
}

QString StoreCourse::questionOfTaken(const PointEntry::NameVerdict &verdict) const
{
    QStringList question{verdict.text};
    const CgPointQM *taken = m_desk.points.FindPoint(m_name);
    const bool losesDesign = taken && taken->getRole() != EnumSurveyRoleType::storedDuringStakeOut
        && entry.origin.purpose() == PointOrigin::Stake;
    const QString nameForMean = measuredWith && !losesDesign ? verdict.freeName : QString();
    const double elevation = taken ? taken->getElevation() : undefined;
    const bool isElevationLeft = taken && leavesElevation(*taken);
    Pnt placed = entry.point;
    if (isElevationLeft)
        placed.z = undefined;
    if (taken && crds_xyDefined(taken->NewPnt()) && crds_xyDefined(placed))
        question << comparisonWith(taken->NewPnt(), placed, m_desk.job, nameForMean);
    if (isDefined(elevation) && !isDefined(placed.z))
        question << CLoadStr(isElevationLeft ? text::EntryElevationStays : text::EntryElevationGoes)
                        .arg(m_desk.job.units.FormatDistance(elevation));
    if (losesDesign)
        question << CLoadStr(text::EntryNameOfDesign).arg(m_name);
    // A corner that is measured again stays one. A stake would bend the line.
    if (!entry.origin.joinsLine())
        question << figures().warningOfReplacement(m_name);
    if (taken && !isSameMark(taken->NewPnt(), entry.point, m_desk.job)) {
        if (entry.point.note.isEmpty() && !taken->getNote().isEmpty())
            question << CLoadStr(text::EntryNoteStays).arg(taken->getNote());
        const PointFiles &files = m_desk.points.files();
        if (QFile::exists(files.photo(m_name)) || QFile::exists(files.voiceNote(m_name)))
            question << CLoadStr(text::EntryFilesStay);
        question << m_desk.coding.attributes().remarkOnReplacement(m_name, entry.point.code);
    }
    question.removeAll(QString());
    return question.join("\n\n");
}

// ---- Its place

/// Whoever corrects a station may expect its shots to follow.
bool StoreCourse::isMoveSettled()
{
    const QString consequences
        = entry.has(PointEntry::StoresNothing) ? QString() : entry.consequencesOfMove(m_desk.job).text();
    const CgPointQM *stored = m_desk.points.FindPoint(entry.point.name);
    const bool isTypedOver = isNewPoint ? m_origin.isTyped() && stored && isTyped(*stored) : !entry.isPlaceFixed();
    const auto answer = consequences.isEmpty()
        ? StoreQuestions::MovesAlone
        : m_questions.changesPlace(CLoadStr(text::StationMoveQuestion).arg(entry.point.name) + "\n\n" + consequences,
            entry.point, isTypedOver);
    stored = m_desk.points.FindPoint(entry.point.name);
    if (!isNewPoint && stored && answer == StoreQuestions::IsCorrected)
        takePlace(stored->NewPnt());
    return entry.isMoveSettled = answer != StoreQuestions::StaysThere;
}

// ---- Its line

LineJoin StoreCourse::joinWith(const QString &code) const
{
    if (!isNewPoint)
        return {};
    return m_origin.isTyped()  ? topo().typed().joinWith(code)
        : m_origin.joinsLine() ? topo().joinWith(code)
                               : LineJoin();
}

void StoreCourse::chooseLine(const LineJoin &line)
{
    m_codeOfLine = m_code;
    m_line = line;
}

/// No bar shows the line of typed points, only the page.
std::optional<LineJoin> StoreCourse::chosenLine() const
{
    const bool isShown = m_origin.isTyped() && m_line.command;
    return m_codeOfLine || isShown ? std::optional(m_line) : std::nullopt;
}

/// With which a line button goes on: the code's own line, else the one being drawn, or none where another begins.
int StoreCourse::lineToDraw() const
{
    if (m_origin.isTyped())
        return m_line.figure;
    const figure_rec *own = figures().FindFigureById(joinWith(m_code).figure), *drawn = figures().activeFigure();
    if (own && isSameCode(own->code, m_code))
        return own->id;
    return drawn && !topo().beginsOwnLine(*m_codeOfLine) ? drawn->id : 0;
}

// The choice is for this point, unless it is typed. Without a line for one point, the line goes on with the next.
// Switched on again, another line begins, and the time after that the former one goes on.
void StoreCourse::toggleLine(int command)
{
    m_codeOfLine = m_code;
    if (m_line.command == command) {
        m_lineLeft = m_line.figure;
        m_line = {};
        return;
    }
    const int line = lineToDraw();
    m_line = {command, line == m_lineLeft ? 0 : line};
}

/// From which the line of this point goes on.
FigureVertex StoreCourse::lastCorner() const
{
    return m_origin.isTyped() || m_line.figure ? CFigures::GetLastVertex(figures().FindFigureById(m_line.figure))
                                               : topo().currentVertex();
}

bool StoreCourse::canDrawArc() const { return !m_desk.points.PointExists(entry.point.name) && !isOnArc(lastCorner()); }

QString StoreCourse::wayOfLine() const
{
    if (!m_line.command || entry.has(PointEntry::IsBrief))
        return {};
    const figure_rec *drawn = figures().activeFigure(), *line = figures().FindFigureById(m_line.figure),
                     *left = m_origin.isTyped() ? nullptr : figures().FindFigureById(m_lineLeft);
    if (!line && left && isSameCode(left->code, m_code))
        return CLoadStr(text::BeginsLineAfter).arg(m_code, figures().GetFigureLabel(left));
    if (!line && (drawn || topo().beginsOwnLine(m_code)))
        return CLoadStr(text::BeginsLine).arg(m_code);
    const bool isOfLastPoint = m_origin.isTyped() ? m_code == topo().typed().code() : line == drawn;
    if (line && !isOfLastPoint)
        return CLoadStr(text::GoesOnWithLine).arg(figures().GetFigureLabel(line));
    const FigureVertex last = lastCorner();
    if (isOnArc(last))
        return CLoadStr(text::EndsArc).arg(last->point.name);
    if (m_line.command == DrawArcThrough)
        return last ? CLoadStr(text::LiesOnArc).arg(last->point.name) : CLoadStr(text::BeginsArc);
    return !m_origin.isTyped() && topo().isOfOtherLine(m_code)
        ? CLoadStr(text::JoinsOtherLine).arg(figures().GetFigureLabel(line))
        : QString();
}

/// The surveyor has told what the point does, or a line is being drawn.
bool StoreCourse::isLineSettled() const
{
    const bool isSaid = m_codeOfLine && (!m_line.command || topo().beginsOwnLine(*m_codeOfLine));
    return !isNewPoint || !entry.origin.joinsLine() || isSaid || figures().activeFigure();
}

/// After a house the kerb may go on, or another one begin.
const figure_rec *StoreCourse::lineLeftOpen() const
{
    const QString &code = entry.point.code;
    const bool joins = isNewPoint && entry.origin.joinsLine() && !m_codeOfLine && m_line.command;
    if (joins && topo().isLeft(m_line.figure)) // beside another one that has begun since
        return figures().FindFigureById(m_line.figure);
    if (isLineSettled() || topo().joinWith(code).figure)
        return nullptr;
    const figure_rec *again = m_line.command ? topo().lineMeasuredAgain() : nullptr;
    if (again && !again->status && !again->isClosed() && (code.isEmpty() || isSameCode(again->code, code)))
        return again;
    if (const figure_rec *interrupted = m_line.command ? topo().interruptedLineFor(code) : nullptr)
        return interrupted;
    const figure_rec *left = m_line.command ? topo().lineLeftForCorner(code) : nullptr;
    if (left && !left->hasPoint(m_name))
        return left;
    const figure_rec *open = topo().openLineOf(code);
    if (!open || open->hasPoint(m_name)) // it only got a better place there
        return nullptr;
    const QString last = m_desk.points.lastStored();
    const bool isInterrupted = m_line.command && topo().isLeft(open->id) && open->hasPoint(last)
        && open->last()->point.name != last; // for a corner that was measured again
    return isInterrupted || code != topo().code() || code != topo().codeBeforeCorners() ? open : nullptr;
}

/// A corner that was forgotten yesterday, or is new since, is measured between others that are measured again. False
/// where it is none.
bool StoreCourse::isBetweenSettled()
{
    const figure_rec *line = m_line.command && !isLineSettled() ? topo().lineMeasuredAgain() : nullptr;
    const QString &code = entry.point.code, corner = m_desk.points.lastStored();
    if (!line || (m_line.figure && m_line.figure != line->id) || (!code.isEmpty() && !isSameCode(line->code, code))
        || !figures().takesBeside(*line, entry.point, corner))
        return false;
    const QString question = CLoadStr(text::LineBetweenQuestion).arg(figures().GetFigureLabel(line), corner);
    if (!topo().takesNewAgain() && !m_questions.goesOn({question, true, true})) {
        chooseLine({m_line.command});
        return true;
    }
    topo().takeNewAgain();
    if (code.isEmpty())
        entry.point.code = line->code;
    m_corner = corner;
    chooseLine({NoLineCommand, line->id});
    return true;
}

void StoreCourse::settleOpenLine()
{
    const figure_rec *line = isBetweenSettled() ? nullptr : lineLeftOpen();
    if (!line)
        return;
    const bool isJoining = m_line.command != NoLineCommand;
    const bool isLikely = isJoining || line->vertices.size() > 1; // not where a tree had begun a line by mistake
    const QString question = CLoadStr(text::OpenLineQuestion).arg(figures().GetFigureLabel(line));
    if (!m_questions.goesOn({question, isLikely, isJoining})) {
        if (!isLikely)
            topo().leaveLine(*line);
        if (m_line.figure)
            chooseLine({m_line.command});
        return;
    }
    if (entry.point.code.isEmpty())
        entry.point.code = line->code;
    m_line.figure = line->id;
    topo().goOnWith(*line);
}

/// A line that is measured again under the names of its points is the same line, with better places. Nothing tells that
/// from another one that begins at its corner, ends there, or runs along it.
const figure_rec *StoreCourse::lineMeasuredAgain()
{
    const bool joins = m_line.command && (m_codeOfLine || m_origin.isTyped() || entry.origin.joinsLine());
    const QString &mark = m_mark.isEmpty() ? m_name : m_mark;
    const auto lines = isNewPoint && joins ? figures().linesThrough(mark) : std::vector<const figure_rec *>();
    const figure_rec *joined = figures().FindFigureById(m_line.figure);
    const FigureVertex end = CFigures::GetLastVertex(joined);
    const figure_rec *found = nullptr;
    for (const figure_rec *line : lines) {
        // It has that corner, and needs no second one for the mean of both. Nor does it go on in place of another one.
        if (line == joined && (mark != m_name || line != figures().activeFigure()))
            return line;
        if (line == joined || (end && line->hasPoint(end->point.name))) // the surveyor has led it there
            return nullptr;
        if (line->vertices.size() > 1 && (!found || line == topo().lineMeasuredAgain()))
            found = line;
    }
    const bool isKnown = found && found == topo().lineMeasuredAgain();
    return !found || isKnown
            || m_questions.isOnlyAgain(CLoadStr(text::LineAgainQuestion).arg(figures().GetFigureLabel(found), mark))
        ? found
        : nullptr;
}

/// The line to which a deleted corner goes back that would else join one, or begin one; 0 for none.
int StoreCourse::lineOfCornerAgain()
{
    const figure_rec *open = m_line.command ? nullptr : lineLeftOpen();
    if (!isNewPoint || !(m_line.command || open))
        return 0;
    const figure_rec *joined = open ? open : figures().FindFigureById(m_line.figure),
                     *again = topo().lineMeasuredAgain();
    if (again && topo().takesNewAgain() && figures().takesBeside(*again, entry.point, m_desk.points.lastStored()))
        return 0; // also if it was taken back
    const auto [line, label] = figures().cornerAgain(m_name, entry.origin.role(), joined, !open);
    const bool isKnown = open || label.isEmpty() || (again && again->id == line);
    return isKnown || m_questions.isOnlyAgain(CLoadStr(text::LineAgainQuestion).arg(label, m_name)) ? line : 0;
}

/// How a point of this code joins while a line of another one is being drawn. Nothing where the line buttons show it.
static std::optional<LineJoin> askWayOfLine(
    ProjectCoding &coding, StoreQuestions &questions, const QString &code, int command)
{
    const TopoState &topo = coding.topo();
    const QString shown = code.isEmpty() ? CLoadStr(text::NoDescription) : code,
                  question = CLoadStr(text::WayOfLineQuestion).arg(topo.figureText(topo.joinWith(code)), shown);
    // Else it is most likely a single thing beside the line.
    const bool isLikelyNew = command || topo.drawsLines(code);
    switch (questions.wayOfLine(question, isLikelyNew)) {
    case StoreQuestions::IsNewLine:
        return LineJoin{command ? command : topo.modeOfNewLine(code)};
    case StoreQuestions::RunsThrough:
        return LineJoin{command ? command : topo.selectionMode(), coding.figures().activeFigure()->id};
    case StoreQuestions::RunsPast:
        return LineJoin();
    default:
        return std::nullopt;
    }
}

/// Right behind the last corner of its line, its first one is measured.
bool StoreCourse::isBackAtStart()
{
    const figure_rec *line = m_line.command ? figures().FindFigureById(m_line.figure) : nullptr;
    return isNewPoint && line && line->vertices.size() > 2 && !line->isClosed() && line->first()->point.name == m_name
        && line->last()->point.name == m_desk.points.lastStored()
        && m_questions.closesLine(CLoadStr(text::LineClosesQuestion).arg(figures().GetFigureLabel(line), m_name));
}

/// A line button that was tapped for this code has said it. One that was tapped before the code was typed has not.
void StoreCourse::settleLine()
{
    m_closing = isBackAtStart() ? m_line : LineJoin();
    m_corner.clear();
    if (const figure_rec *again = lineMeasuredAgain())
        return chooseLine({NoLineCommand, again->id});
    if (const int line = lineOfCornerAgain(); line != 0)
        return chooseLine({NoLineCommand, line});
    settleOpenLine();
    const QString &code = entry.point.code;
    const bool isSaid = m_codeOfLine == code || !m_line.command;
    if (isSaid || !entry.origin.joinsLine() || !topo().isWayOpen(code))
        return;
    const int command = m_codeOfLine ? m_line.command : int(NoLineCommand);
    if (const auto line = askWayOfLine(m_desk.coding, m_questions, code, command))
        chooseLine(*line);
}

/// Those with which the line being drawn ends go where they would have gone with this code.
static std::vector<CFigures::LineMove> movesOfLatest(
    ProjectCoding &coding, StoreQuestions &questions, const QStringList &latest, const QString &code)
{
    TopoState &topo = coding.topo();
    const figure_rec &drawn = *coding.figures().activeFigure();
    LineJoin join = latest.size() == 1 ? topo.joinOfLatest(code) : topo.joinWith(code);
    if (topo.isWayOpen(code)) {
        join = askWayOfLine(coding, questions, code, NoLineCommand).value_or(join);
        topo.sayWayOf(code, join);
    }
    std::vector<CFigures::LineMove> moves;
    for (const QString &point : join.figure == drawn.id ? QStringList() : latest)
        moves.push_back({point, drawn.id, join.figure, join.command});
    return moves;
}

void settleLinesOf(ProjectCoding &coding, StoreQuestions &questions, const QStringList &points, const QString &code)
{
    CFigures &figures = coding.figures();
    const TopoState &topo = coding.topo();
    auto moves = figures.movesWithCode(points, code);
    const figure_rec *drawn = figures.activeFigure();
    const QStringList latest = drawn && !isSameCode(drawn->code, code) ? topo.latestOf(points) : QStringList();
    const bool hasOwnLine = topo.openLineOf(code);
    std::vector<CFigures::LineMove> settled;
    if (!latest.isEmpty() && (hasOwnLine || !figures.getsCode(*drawn, {points.begin(), points.end()}, code))) {
        std::erase_if(moves, [&latest](const CFigures::LineMove &move) { return latest.contains(move.point); });
        std::ranges::copy(
            movesOfLatest(coding, questions, latest, code), std::back_inserter(hasOwnLine ? moves : settled));
    }
    const bool hasOther = std::ranges::any_of(moves, [](const CFigures::LineMove &move) { return move.to != 0; });
    if (!moves.empty() && !questions.leavesLines(figures.questionOfMoves(moves), hasOther))
        moves.clear();
    std::ranges::copy(settled, std::back_inserter(moves));
    if (!moves.empty())
        figures.MoveWhenStored(moves);
}

// ---- Storing

bool StoreCourse::store(bool isNextStation)
{
    partCode();
    m_mark.clear();
    entry.keepsElevation = false;
    settleOrigin(isNextStation);
    if (const auto failure = entry.check()) {
        const bool lacksPlace = !crds_xyDefined(entry.point) && !entry.has(PointEntry::NeedsNoPlace);
        return refuse(lacksPlace ? StoreQuestions::OfPlace : StoreQuestions::OfCode, failure->text);
    }
    if (!entry.has(PointEntry::StoresNothing) && !isNameSettled())
        return false;
    if (!entry.has(PointEntry::AcceptsAnyCode) && !m_questions.isCodeMeant(entry.point.code))
        return refuse(StoreQuestions::OfCode, {});
    if (!isMoveSettled())
        return false;
    settleLine();
    if (!entry.has(PointEntry::StoresNothing | PointEntry::NeedsNoPlace))
        return isNewPoint ? storeNew() : correct();
    if (isNewPoint)
        topo().enterPoint(entry.point.code, entry.origin, chosenLine());
    return true;
}

bool StoreCourse::storeNew()
{
    m_questions.settleAttributes(m_name, entry.point.code);
    const QString nextName = topo().pointId(), nextCode = topo().code();
    PointToStore point = entry.toStore();
    point.line = chosenLine();
    if (m_desk.points.PointExists(m_name) && !m_line.command && !m_line.isAgain())
        settleLinesOf(m_desk.coding, m_questions, {m_name}, entry.point.code);
    if (!m_corner.isEmpty())
        figures().MoveWhenStored({{.point = m_name, .to = m_line.figure, .beside = m_corner}});
    const auto failure = m_desk.coding.store(std::move(point), writeRecords);
    figures().MoveWhenStored({});
    if (failure)
        return refuse(StoreQuestions::OfNone, failure->text);
    if (m_line.isAgain())
        figures().followCorner(entry.point);
    if (const figure_rec *line = figures().FindFigureById(m_closing.figure);
        line && figures().CloseFigure(*line, m_closing.command) && line == figures().activeFigure())
        topo().SetSelectionMode(NoLineCommand);
    if (m_name != nextName && topo().pointId() != nextName)
        emit m_desk.rowLeft(nextName);
    const bool isTyped = entry.origin.role() == EnumSurveyRoleType::userEnteredPoint;
    if (isTyped && topo().code() != nextCode)
        emit m_desk.codeLeft(nextCode);
    return true;
}

/// Else "the last change" could be taken back, and nothing would be seen of it.
static bool isOtherThan(const PointToStore &begun, const PointToStore &edited)
{
    const auto textsOf = [](const PointToStore &point) { return std::pair(point.record.code, point.record.note); };
    const auto attributesOf = [](const PointToStore &point) {
        const PointAttributes chosen = point.chosen.value_or(PointAttributes());
        return std::array{chosen.role, chosen.dtmAttribute, chosen.surveyKind, chosen.geometry, chosen.zone};
    };
    return !isAtPlace(begun.record, edited.record) || textsOf(begun) != textsOf(edited)
        || attributesOf(begun) != attributesOf(edited);
}

bool StoreCourse::correct()
{
    const QString &point = entry.point.name;
    settleLinesOf(m_desk.coding, m_questions, {point}, entry.point.code);
    CFeatureDB &attributes = m_desk.coding.attributes();
    const bool hasChanged = attributes.hasOtherValues(point) || isOtherThan(m_begun, entry.toStore());
    m_questions.settleAttributes(point, entry.point.code);
    attributes.PrepareAttributes(point);
    const auto failure = hasChanged ? entry.replace() : std::nullopt; // else perhaps with another name
    figures().MoveWhenStored({});
    return failure ? refuse(StoreQuestions::OfNone, failure->text) : rename();
}

bool StoreCourse::rename()
{
    if (!mayRename || m_name == entry.point.name)
        return true;
    const auto failure = m_desk.points.RenamePoint(entry.point.name, m_name);
    if (m_desk.points.PointExists(m_name))
        entry.point.name = m_name;
    return !failure || refuse(StoreQuestions::OfNone, failure->text);
}
