#include "project/storecontroller.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/codechange.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "text_coding.h"
#include "text_job_ui.h"

StoreContext::StoreContext(CQuillmarkDoc &theProject, ProjectCoding &projectCoding, ProjectCoordSys &projectSystem)
    : project(theProject),
      job(project.job()),
      points(project.points()),
      nextName(project.nextPointId()),
      coding(projectCoding),
      coordSys(projectSystem)
{
}

StoreController::StoreController(StoreContext &context, StoreQuestions &questions)
    : entry(context.points, context.nextName),
      m_context(context),
      m_questions(questions)
{
}

TopoState &StoreController::topo() const { return m_context.coding.topo(); }
CFigures &StoreController::figures() const { return m_context.coding.figures(); }

void StoreController::begin(const Pnt &given, const PointOrigin &origin, int flags)
{
    m_origin = origin;
    m_context.defaults.code = topo().code();
    // A typed point with a given name is needed for something else, such as a set-up, and joins no line.
    m_isLineChosen = origin.isTyped() && (flags & PointEntry::KeepsNameAndCode);
    m_line = m_isLineChosen ? LineJoin() : joinWith(topo().code());
    entry.begin(given, origin, flags, m_context.defaults, m_line.command);
    m_initial = entry.toStore();
    m_name = entry.point.name;
    enterCode(entry.point.code);
}

void StoreController::enterCode(const QString &typed)
{
    Pnt parted;
    setTypedCode(parted, typed.trimmed());
    m_typedCode = typed.trimmed();
    m_code = parted.code;
    if (!m_isLineChosen)
        m_line = joinWith(m_code);
}

void StoreController::splitCode()
{
    if (m_code != m_typedCode)
        setTypedCode(entry.point, std::exchange(m_typedCode, m_code));
}

void StoreController::takePlace(const Pnt &point)
{
    entry.point.id = point.id;
    static_cast<PntXYZ &>(entry.point) = static_cast<PntXYZ &>(m_initial.record) = point;
}

bool StoreController::refuse(StoreQuestions::Field field, const QString &why)
{
    m_questions.refuse(field, why);
    return false;
}

// ---- The name of the point

bool StoreController::resolveName()
{
    using Verdict = PointEntry::NameVerdict;
    const Verdict verdict = entry.ValidateName(m_name, m_context.names, isNewPoint);
    if (verdict.kind == Verdict::Refused)
        return refuse(StoreQuestions::OfName, verdict.text);
    if (verdict.kind == Verdict::HasLetters)
        return m_questions.allowsLetters(verdict.text) ? resolveName() : refuse(StoreQuestions::OfName, {});
    if (verdict.kind == Verdict::Taken && !resolveTakenName(verdict))
        return false;
    if (isNewPoint)
        entry.point.name = m_name;
    return true;
}

/// Asks what to do about a name that is taken. A new point may replace another one, but not the station or backsight of
/// the set-up with which it was measured.
bool StoreController::resolveTakenName(const PointEntry::NameVerdict &verdict)
{
    const COrientate &setup = m_context.job.orientation;
    const bool isInSetup = measuredWith == InstrumentKind::TotalStation
        && (setup.IsOccupiedPoint(m_name, *measuredWith) || setup.IsBacksightPoint(m_name, *measuredWith));
    if (!isNewPoint || isInSetup)
        return refuse(StoreQuestions::OfName,
            CLoadStr(isNewPoint ? text::EntryNameInSetup : text::CoordinateLineNameTaken).arg(m_name));
    Pnt there(entry.point);
    there.name = m_name;
    const QString remark = setup.isInvalidatedByMoveFrom(there) ? m_context.points.setUpRemark({m_name}) : QString();
    switch (m_questions.askAboutTakenName(verdict.text + remark, verdict.freeName)) {
    case StoreQuestions::Replace:
        return true;
    case StoreQuestions::FreeName:
        m_name = verdict.freeName;
        return resolveName();
    default:
        return refuse(StoreQuestions::OfName, {});
    }
}

// ---- The line that the point joins

LineJoin StoreController::joinWith(const QString &code) const
{
    return isNewPoint && m_origin.joinsLine() ? topo().joinWith(code) : LineJoin();
}

void StoreController::toggleLine(int command)
{
    const figure_rec *active = figures().activeFigure();
    m_isLineChosen = true;
    m_line = m_line.command == command ? LineJoin() : LineJoin{command, active ? active->id : 0};
}

QString StoreController::lineText() const
{
    if (m_line.command == NoLineCommand)
        return CLoadStr(text::NoFigure);
    const figure_rec *line = figures().FindFigureById(m_line.figure);
    if (!line)
        return CLoadStr(text::NewFigure);
    const QString label = figures().GetFigureLabel(line);
    const bool isOtherCode = !m_code.isEmpty() && m_code.compare(line->code, Qt::CaseInsensitive) != 0;
    return isOtherCode ? CLoadStr(text::PointJoinsOtherLine).arg(label, m_code)
                       : CLoadStr(text::PointJoinsLine).arg(label);
}

bool StoreController::canDrawArc() const
{
    return !m_context.points.PointExists(entry.point.name) && topo().canDrawArc();
}

// ---- Storing

bool StoreController::store(bool isNextStation)
{
    splitCode();
    // Only the button tells whether the point is a traverse leg, which joins no line.
    entry.origin = isNextStation ? m_origin.asNextStation() : m_origin;
    entry.point.code = m_code;
    if (const auto failure = entry.check()) {
        const bool lacksPlace = !crds_xyDefined(entry.point) && !entry.has(PointEntry::NeedsNoPlace);
        return refuse(lacksPlace ? StoreQuestions::OfPlace : StoreQuestions::OfCode, failure->text);
    }
    if (!entry.has(PointEntry::StoresNothing) && !resolveName())
        return false;
    if (!entry.has(PointEntry::AcceptsAnyCode) && !m_questions.confirmUnknownCode(entry.point.code))
        return refuse(StoreQuestions::OfCode, {});
    if (!entry.has(PointEntry::StoresNothing | PointEntry::NeedsNoPlace))
        return isNewPoint ? storeNew() : correct();
    if (isNewPoint)
        topo().enterPoint(entry.point.code, entry.origin, chosenLine());
    return true;
}

bool StoreController::storeNew()
{
    PointToStore point = entry.toStore();
    point.line = chosenLine();
    if (m_origin.isMeasured()) // stored as measured first; a place that was typed over that is a correction
        static_cast<PntXYZ &>(point.record) = m_initial.record;
    if (const auto failure = m_context.coding.store(std::move(point), writeRecords))
        return refuse(StoreQuestions::OfNone, failure->text);
    if (m_origin.isMeasured())
        correctPlace();
    return true;
}

/// Returns whether anything was changed on the page. Storing an unchanged point would only give the surveyor a step to
/// undo that shows no effect.
static bool isChangedFrom(const PointToStore &begun, const PointToStore &edited)
{
    const auto textsOf = [](const PointToStore &point) { return std::pair(point.record.code, point.record.note); };
    const auto attributesOf = [](const PointToStore &point) {
        const PointAttributes chosen = point.chosen.value_or(PointAttributes());
        return std::array{chosen.role, chosen.dtmAttribute, chosen.surveyKind, chosen.geometry, chosen.zone};
    };
    return !isAtPlace(begun.record, edited.record) || textsOf(begun) != textsOf(edited)
        || attributesOf(begun) != attributesOf(edited);
}

/// Corrects the place if another one was typed. It counts from the beginning, so that all that was measured from the
/// point follows.
bool StoreController::correctPlace()
{
    if (isAtPlace(m_initial.record, entry.point))
        return true;
    const auto failure = m_context.project.correctPlaces({entry.point});
    m_questions.showCorrected(failure);
    if (!failure)
        takePlace(*m_context.points.pointRecord(entry.point.name));
    return !failure;
}

bool StoreController::correct()
{
    if (!correctPlace())
        return false;
    const QString point = entry.point.name;
    std::optional<Failure> failure;
    CFeatureDB &attributes = m_context.coding.attributes();
    const bool hasChanged = attributes.hasOtherValues(point) || isChangedFrom(m_initial, entry.toStore());
    attributes.PrepareAttributes(point);
    if (hasChanged)
        failure = m_context.points.AddOrReplacePoint(entry.toStore());
    if (!failure && mayRename && m_name != point) {
        failure = m_context.points.RenamePoint(point, m_name);
        entry.point.name = failure ? point : m_name;
    }
    return !failure || refuse(StoreQuestions::OfNone, failure->text);
}
