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
}

TopoState &StoreCourse::topo() const { return m_desk.coding.topo(); }
CFigures &StoreCourse::figures() const { return m_desk.coding.figures(); }

void StoreCourse::begin(const Pnt &given, const PointOrigin &origin, int flags)
{
    m_origin = origin;
    m_isCodeChosen = m_hasCodeOfStored = false;
    m_desk.habits.code = topo().codeFor(origin);
    m_isLineChosen = origin.isTyped() && (flags & PointEntry::KeepsNameAndCode); // it is wanted for something else
    m_line = m_isLineChosen ? LineJoin() : joinWith(topo().code());
    entry.begin(given, origin, flags, m_desk.habits, m_line.command);
    m_begun = entry.toStore();
    m_name = entry.point.name;
    enterCode(entry.point.code);
}

// ---- Name and code

/// A point that is measured again, or a mean that is stored as one of its points, is that point still, whatever was
/// measured last. The line that is being drawn gives it its code.
void StoreCourse::enterName(const QString &name)
{
    m_name = name;
    if (!isNewPoint || m_isCodeChosen || (m_line.command && !m_hasCodeOfStored))
        return;
    const CgPointQM *stored = m_desk.points.FindPoint(name.trimmed());
    if (std::exchange(m_hasCodeOfStored, stored != nullptr) || stored)
        enterCode(stored ? stored->getCode() : m_begun.record.code);
}

void StoreCourse::enterCode(const QString &typed)
{
    Pnt parted;
    takeTypedCode(parted, typed.trimmed());
    m_typedCode = typed.trimmed();
    m_code = parted.code;
    if (!m_isLineChosen)
        m_line = joinWith(m_code);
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
               isOfLine = !m_isCodeChosen && !m_isLineChosen && m_code == topo().codeFor(m_origin);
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
    if (verdict.kind == Verdict::HasLetters) {
        if (m_questions.allowsLetters(verdict.text)) {
            m_desk.names.allowsLetters = true;
            m_desk.points.setAlphaNumericIds(true);
            emit m_desk.lettersAllowed();
        }
        return refuse(StoreQuestions::OfName, {});
    }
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
    if (m_origin.isTyped() || !entry.origin.joinsLine())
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

/// Typed coordinates may have changed places.
bool StoreCourse::isPlaceSettled()
{
    const Pnt &typed = entry.point;
    const CgPointQM *stored = isNewPoint ? nullptr : m_desk.points.FindPoint(typed.name);
    if (entry.isPlaceFixed() || !crds_xyDefined(typed) || (stored && isAtPlaceInPlan(stored->NewPnt(), typed)))
        return true;
    scene::Box place;
    place.add(scene::Point{typed.x, typed.y, typed.z});
    return m_desk.coordSys.confirmArea(title, place) || refuse(StoreQuestions::OfPlace, {});
}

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
    return isNewPoint && m_origin.joinsLine() ? topo().joinWith(code) : LineJoin();
}

void StoreCourse::toggleLine(int command)
{
    const figure_rec *active = figures().activeFigure();
    m_isLineChosen = true;
    m_line = m_line.command == command ? LineJoin() : LineJoin{command, active ? active->id : 0};
}

bool StoreCourse::canDrawArc() const { return !m_desk.points.PointExists(entry.point.name) && topo().canDrawArc(); }

QString StoreCourse::wayOfLine() const
{
    if (!m_line.command || entry.has(PointEntry::IsBrief))
        return {};
    const figure_rec *line = figures().FindFigureById(m_line.figure);
    const FigureVertex last = CFigures::GetLastVertex(line);
    if (last && isArcKind(last->kind))
        return CLoadStr(text::EndsArc).arg(last->point.name);
    if (m_line.command == DrawArcThrough)
        return last ? CLoadStr(text::LiesOnArc).arg(last->point.name) : CLoadStr(text::BeginsArc);
    return line && !isSameCode(line->code, m_code) ? CLoadStr(text::JoinsOtherLine).arg(figures().GetFigureLabel(line))
                                                   : QString();
}

// ---- Storing

bool StoreCourse::store(bool isNextStation)
{
    partCode();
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
    if (!isPlaceSettled() || !isMoveSettled())
        return false;
    if (!entry.has(PointEntry::StoresNothing | PointEntry::NeedsNoPlace))
        return isNewPoint ? storeNew() : correct();
    if (isNewPoint)
        topo().enterPoint(entry.point.code, entry.origin, m_isLineChosen ? std::optional(m_line) : std::nullopt);
    return true;
}

bool StoreCourse::storeNew()
{
    m_questions.settleAttributes(m_name, entry.point.code);
    PointToStore point = entry.toStore();
    point.line = m_isLineChosen ? std::optional(m_line) : std::nullopt;
    const auto failure = m_desk.coding.store(std::move(point), writeRecords);
    return !failure || refuse(StoreQuestions::OfNone, failure->text);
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
    CFeatureDB &attributes = m_desk.coding.attributes();
    const bool hasChanged = attributes.hasOtherValues(point) || isOtherThan(m_begun, entry.toStore());
    m_questions.settleAttributes(point, entry.point.code);
    attributes.PrepareAttributes(point);
    const auto failure = hasChanged ? entry.replace() : std::nullopt; // else perhaps with another name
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
