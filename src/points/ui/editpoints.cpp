#include "points/ui/editpoints.h"

#include "coding/ui/featuredlg.h"
#include "datamodel/xml/enumerations.h"
#include "foundation/somenames.h"
#include "job/jobstate.h"
#include "job/points/codechange.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/pointreport.h"
#include "job/points/pointroom.h"
#include "job/points/pointstore.h"
#include "job/raw/measuredheight.h"
#include "job/reduction.h"
#include "points/ui/codechoice.h"
#include "points/ui/notedlg.h"
#include "points/ui/pnteditadvanced.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "text_answers.h"
#include "text_coding.h"
#include "text_gnss.h"
#include "text_job_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/fullfield.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/dropquestion.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textdlg.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/forms/valuecard.h"
#include "units/coordinateorder.h"
#include "units/shownunits.h"

#include <QKeyEvent>
#include <QLabel>

namespace {

constexpr int longestCode = 50;
constexpr int elevation = 2; // of the coordinates, in every order
constexpr int widthOfCoordinates = 360; // pixels, also for those in the millions

int labelOf(MeasuredHeight::Of of)
{
    return of == MeasuredHeight::Antenna   ? text::FieldAntennaHeight
        : of == MeasuredHeight::Instrument ? text::FieldInstrumentHeight
        : of == MeasuredHeight::Backsight  ? text::FieldBacksightHeight
                                           : text::FieldTargetHeight;
}

void setCoordinate(PntXYZ &point, int which, double value, const CSurveyUtility &units)
{
    (which == elevation ? point.z : which == placeOfNorthing(units) ? point.y : point.x) = value;
}

} // namespace

CDlgEditPnts::CDlgEditPnts(PointDesk &desk, QWidget *parent)
    : CXGDialog(parent),
      m_desk(desk),
      m_entry(desk.points, desk.nextName)
{
    SetHelpPage(QStringLiteral("store_edit_points.htm"));
    m_entry.roleBefore = [&desk](const CgPointQM &listed) { return desk.coding.stakingList().roleBefore(listed); };
    desk.points.files().dropNewVoiceNote(); // of a point that was given up
    makeForm();
    makeButtons();
    m_choice = new CodeChoice(m_code, form());
    connect(m_choice, &CodeChoice::changed, this, [this](const QString &code) {
        m_entry.point.code = code;
        m_isCodeChosen = true;
    });
}

void CDlgEditPnts::makeForm()
{
    m_name = form()->addText(CLoadStr(text::FieldName));
    m_name->setMaxLength(pointroom::name);
    setRoom(*m_name, pointroom::name);
    connect(m_name, &QLineEdit::textEdited, this, &CDlgEditPnts::followName);
    m_code = form()->addText(CLoadStr(text::FieldCode));
    setRoom(*m_code, pointroom::code - pointroom::blank);
    const auto addCoordinate = [this](int which) {
        m_coordinates[std::size_t(which)]
            = form()->addNumber(m_desk.job.units.GetCoordinateLabel(which), {}, shownLength(0, m_desk.job.units).unit);
    };
    addCoordinate(0);
    addCoordinate(1);
    m_place = new ValueCard;
    m_place->setMinimumWidth(widthOfCoordinates);
    form()->addWidget(m_place, true);
    m_placeNote = form()->addNote(CLoadStr(text::PlaceNotTyped));
    addCoordinate(elevation); // which may be missing below a computed place
    m_height = form()->addNumber(CLoadStr(text::FieldTargetHeight), {}, shownLength(0, m_desk.job.units).unit);
    connect(m_height, &QLineEdit::textEdited, this, &CDlgEditPnts::heightTyped);
    m_measuredHeight = new CBtn({}, "arrow-down-up");
    form()->addWidget(m_measuredHeight, true);
    connect(m_measuredHeight, &CBtn::clicked, this, &CDlgEditPnts::correctHeight);
}

void CDlgEditPnts::makeButtons()
{
    m_figures = new ButtonGrid(3);
    constexpr std::tuple<int, int, const char *> figures[] = {{DrawLine, text::FigureLine, "slash-lg"},
        {DrawSpline, text::FigureSmooth, "bezier2"}, {DrawArcThrough, text::FigureArc, "curve"}};
    for (std::size_t i = 0; i < 3; ++i) {
        const auto &[command, caption, icon] = figures[i];
        m_commands[i] = m_figures->add(CLoadStr(caption), QLatin1String(icon));
        m_commands[i]->setCheckable(true);
        connect(m_commands[i], &CBtn::clicked, this, [this, command = command] { useFigureCommand(command); });
    }
    m_figures->setMinimumWidth(widthOfCoordinates);
    form()->addWidget(m_figures, true);
    m_joined = form()->addWarning({});

    m_more = new ButtonGrid(2);
    m_more->setLowScreenColumns(5);
    const auto add = [this](int caption, const char *icon, void (CDlgEditPnts::*action)()) {
        CBtn *button = m_more->add(CLoadStr(caption), QLatin1String(icon));
        connect(button, &CBtn::clicked, this, action);
        return button;
    };
    m_codeList = add(text::ButtonCodes, "list-ul", &CDlgEditPnts::chooseCode);
    m_note = add(text::ButtonAddNote, "chat-left-text", &CDlgEditPnts::editNote);
    m_attributes = m_more->add(CLoadStr(text::ButtonAttributes), QStringLiteral("tags"));
    connect(m_attributes, &CBtn::clicked, this, [this] {
        partCode();
        EditAttributes(m_desk.coding.attributes(), nameOfAttributes(), m_code->text().trimmed(), this);
        showMissingAttributes();
    });
    connect(m_code, &QLineEdit::textChanged, this, &CDlgEditPnts::showMissingAttributes);
    connect(m_code, &QLineEdit::textChanged, this, &CDlgEditPnts::followCode);
    m_advanced = add(text::ButtonAdvanced, "sliders", &CDlgEditPnts::editAdvanced);
    m_measurement = add(text::ButtonMeasurement, "info-circle", &CDlgEditPnts::showMeasurement);
    form()->addWidget(m_more);
}

int CDlgEditPnts::DoModal(Pnt &record, const PointOrigin &origin, int flags, Shot *observation,
    GnssPointRecord *position, const QString &title)
{
    m_flags = flags;
    m_storedName.clear();
    m_codeOfCommand.reset();
    m_isCodeChosen = m_beginsLine = false;
    m_origin = origin;
    hasContinued = true;
    m_shot = observation ? std::optional(*observation) : std::nullopt;
    m_position = position ? std::optional(*position) : std::nullopt;
    m_desk.habits.code = m_desk.coding.topo().codeFor(origin);
    m_command = lineWith(m_desk.coding.topo().code()).command;
    m_entry.begin(record, origin, flags, m_desk.habits, m_command);
    m_begun = m_entry.toStore();
    SetTitle(!title.isEmpty() ? title : CLoadStr(m_entry.isStored() ? text::EditPointTitle : text::NewPointTitle));
    if (flags & PointEntry::LooksForPoint) {
        const auto found = m_entry.pointAtPlace(m_desk.job.units, m_desk.job.scale.cogoCalc_getScaleFactor());
        if (found
            && CPrompt(this->title())
                    .AskYesNo(CLoadStr(text::UsePointAtPlace).arg(found->name), 1, {}, CLoadStr(text::UsePoint),
                        CLoadStr(text::NewPointTitle))
                == 1) {
            record = *found;
            return Ok;
        }
    }
    const int result = CXGDialog::DoModal();
    m_desk.coding.attributes().ResetSelection();
    if (result != Ok)
        return Cancel;
    record = m_entry.point;
    record.flags = 1;
    if (observation)
        *observation = *m_shot;
    if (position)
        *position = *m_position;
    return Ok;
}

int CDlgEditPnts::StoreManualPoint(const QString &title)
{
    for (Pnt point; DoModal(point, PointOrigin::typed(), 0, nullptr, nullptr, title) == Ok; point = {}) {
    }
    return storedCount;
}

void CDlgEditPnts::OnInitDialog()
{
    setButtons();
    setControls();
    m_height->setModified(false);
    showMeasuredHeight();
    showPoint();
    showFigureCommand();
    m_choice->setCodes(proposedCodes(m_desk.coding.codes()));
    // What is typed first: the place of a point that has none, else its code.
    CEditEx *first = !crds_xyDefined(m_entry.point) && !m_entry.isPlaceFixed() ? m_coordinates[0] : m_code;
    setFirstField(first);
    if (!first->isReadOnly()) {
        first->setFocus();
        first->selectAll();
    }
}

void CDlgEditPnts::setButtons()
{
    const bool isObserved = m_shot && !(m_flags & PointEntry::HasPlainButtons);
    if (m_flags & PointEntry::IsViewOnly) {
        SetHeaderStyle(CancelOnly);
        SetCancelButton(CLoadStr(text::Done));
        return;
    }
    SetCancelButton(CLoadStr(storedCount > 0 ? text::Done : text::Cancel)); // those before are kept
    SetHeaderStyle(isObserved && !(m_flags & PointEntry::HasOneWay) ? OkExtraCancel : OkCancel);
    if (isObserved && (m_flags & PointEntry::IsNextStation)) {
        SetOkButton(CLoadStr(text::StoreTraverse), QStringLiteral("signpost-split"));
        SetOkTip(CLoadStr(text::StoreTraverseTip));
        SetExtraButton(CLoadStr(text::StoreSideshot), QStringLiteral("geo-alt"));
        SetExtraTip(CLoadStr(text::StoreSideshotTip));
        return;
    }
    SetOkButton(CLoadStr(isObserved                ? text::StoreSideshot
            : (m_flags & PointEntry::NeedsNoPlace) ? text::AnswerUse
                                                   : text::StorePointButton));
    SetOkTip(isObserved ? CLoadStr(text::StoreSideshotTip) : QString());
    SetExtraButton(CLoadStr(text::StoreTraverse), QStringLiteral("signpost-split"));
    SetExtraTip(CLoadStr(text::StoreTraverseTip));
}

bool CDlgEditPnts::hasHeight() const
{
    if (!isNewPoint || (m_flags & PointEntry::IsBrief))
        return false;
    return m_position || (m_shot && !m_desk.hasTargetProfile());
}

void CDlgEditPnts::setControls()
{
    const bool isView = m_flags & PointEntry::IsViewOnly, isBrief = m_flags & PointEntry::IsBrief;
    const bool hasFixedName = isView || (m_flags & PointEntry::HasFixedName);
    m_name->SetReadOnly(hasFixedName || (!isNewPoint && !mayRename));
    m_code->SetReadOnly(hasFixedName);
    const bool isPlaceFixed = m_entry.isPlaceFixed();
    for (int which = 0; which < 3; ++which)
        form()->setShown(m_coordinates[std::size_t(which)], !isFixed(which));
    form()->setShown(m_place, isPlaceFixed);
    form()->setShown(
        m_placeNote, isPlaceFixed && m_entry.isStored() && !isView && !m_entry.has(PointEntry::HasFixedPlace));
    form()->setShown(m_height, hasHeight());
    FormField::of(m_height)->setLabel(CLoadStr(m_position ? text::FieldAntennaHeight : text::FieldTargetHeight));
    m_height->setEnabled(!isView && !(m_flags & PointEntry::HasFixedHeight));

    for (CBtn *command : m_commands)
        m_figures->setShown(command, isNewPoint && !isBrief && !isView);
    m_more->setShown(m_codeList, !hasFixedName);
    m_more->setShown(m_note, !isView);
    m_more->setShown(m_attributes, !isBrief && !isView && m_desk.coding.attributes().isLoaded());
    m_more->setShown(m_advanced, !isBrief && !isView);
    m_more->setShown(m_measurement, !isBrief && (m_shot || m_position));
}

void CDlgEditPnts::showPoint()
{
    const CSurveyUtility &units = m_desk.job.units;
    const Pnt &point = m_entry.point;
    m_name->setText(point.name);
    m_code->setMaxLength(qMax(longestCode, int(point.code.size())));
    m_code->setText(point.code);
    showPlace();
    if (!m_height->isModified())
        m_height->setText(shownLength(m_shot ? m_shot->targetHeight
                : m_position ? units.ConvertDistance(m_position->measuredAntennaHeight, unit::Metre, unit::Display)
                             : undefined,
            units)
                              .number);
    showNote();
    showMissingAttributes();
}

void CDlgEditPnts::showNote()
{
    const QString &note = m_entry.point.note;
    m_note->setText(note.isEmpty() ? CLoadStr(text::ButtonAddNote) : note);
}

QString CDlgEditPnts::nameOfAttributes() const { return isNewPoint ? m_name->text() : m_entry.point.name; }

QString CDlgEditPnts::typedCode() const
{
    Pnt typed;
    takeTypedCode(typed, m_code->text().trimmed());
    return typed.code;
}

/// The point can be stored without, and nobody is asked again before the office misses them.
void CDlgEditPnts::showMissingAttributes()
{
    const auto missing = m_desk.coding.attributes().missingValues(nameOfAttributes(), typedCode()).size();
    m_attributes->setText(
        missing ? CLoadStr(text::ButtonAttributesMissing).arg(missing) : CLoadStr(text::ButtonAttributes));
    m_attributes->SetIcon(missing ? QStringLiteral("exclamation-triangle") : QStringLiteral("tags"));
}

bool CDlgEditPnts::hasEllipsoidalHeight() const
{
    const CgPointQM *stored = m_desk.points.PointFromHandle(m_entry.point.id);
    return m_position ? m_desk.ellipsoidal.contains(m_entry.point.z, m_position->height, *m_position)
                      : stored && m_desk.ellipsoidal.containsMeasured(*stored);
}

bool CDlgEditPnts::isFixed(int coordinate) const
{
    return coordinate == elevation ? m_entry.isElevationFixed() : m_entry.isPlaceFixed();
}

void CDlgEditPnts::showPlace()
{
    const CSurveyUtility &units = m_desk.job.units;
    const Pnt &point = m_entry.point;
    const bool isEllipsoidal = hasEllipsoidalHeight();
    QVector<ValueCard::Row> fixed;
    for (int which = 0; which < 3; ++which) {
        const ShownLength shown = shownLength(coordinateOf(point, which, units), units);
        m_coordinates[std::size_t(which)]->setText(shown.number);
        const QString label
            = which == elevation && isEllipsoidal ? CLoadStr(text::EllipsoidalHeight) : units.GetCoordinateLabel(which);
        if (isFixed(which))
            fixed.push_back({label, shown.number, shown.number.isEmpty() ? QString() : shown.unit});
    }
    m_place->setRows(fixed);
}

void CDlgEditPnts::showFigureCommand()
{
    constexpr int commands[] = {DrawLine, DrawSpline, DrawArcThrough};
    for (std::size_t i = 0; i < 3; ++i)
        m_commands[i]->setChecked(m_command == commands[i]);
    m_commands[2]->setEnabled(!m_desk.points.PointExists(m_entry.point.name) && m_desk.coding.topo().canDrawArc());
    showJoinedLine();
}

void CDlgEditPnts::showJoinedLine()
{
    const QString way = m_command && !(m_flags & PointEntry::IsBrief) ? wayOfLine() : QString();
    m_joined->setText(way);
    form()->setShown(m_joined, !way.isEmpty());
}

/// What is not plain from the buttons: where an arc begins and ends, and which line runs through a point that has not
/// the code of the one being measured.
QString CDlgEditPnts::wayOfLine() const
{
    const TopoState &topo = m_desk.coding.topo();
    const QString code = typedCode();
    const bool isOfOtherLine = topo.isOfOtherLine(code);
    const figure_rec *line = m_codeOfCommand ? m_desk.coding.figures().activeFigure() : lineWith(code).line;
    if (m_beginsLine || (isOfOtherLine && !line))
        return CLoadStr(text::BeginsLine).arg(code);
    if (line != m_desk.coding.figures().activeFigure())
        return CLoadStr(text::GoesOnWithLine).arg(m_desk.coding.figures().GetFigureLabel(line));
    const FigureVertex last = topo.currentVertex();
    if (last && !topo.canDrawArc())
        return CLoadStr(text::EndsArc).arg(last->point.name);
    if (m_command == DrawArcThrough)
        return last ? CLoadStr(text::LiesOnArc).arg(last->point.name) : CLoadStr(text::BeginsArc);
    return isOfOtherLine ? CLoadStr(text::JoinsOtherLine).arg(m_desk.coding.figures().GetFigureLabel(line)) : QString();
}

/// A mean that is stored as one of its points is that point still, whatever was measured last. A corner gets the code
/// of the line that it joins.
void CDlgEditPnts::followName(const QString &name)
{
    if (!isNewPoint || m_isCodeChosen || m_codeOfCommand || m_origin.joinsLine())
        return;
    const CgPointQM *stored = m_desk.points.FindPoint(name.trimmed());
    m_code->setText(stored ? stored->getCode() : m_begun.record.code);
}

/// The buttons show how the point will join, before it is stored.
void CDlgEditPnts::followCode()
{
    if (!m_codeOfCommand)
        m_command = lineWith(typedCode()).command;
    showFigureCommand();
}

// The choice is for this point. Without a line for one point, the line goes on with the next.
void CDlgEditPnts::useFigureCommand(int command)
{
    m_command = m_command == command ? 0 : command;
    m_codeOfCommand = typedCode();
    m_beginsLine = m_command && m_desk.coding.topo().beginsOwnLine(*m_codeOfCommand);
    showFigureCommand();
    m_choice->hideList(); // the code is done with, though its field keeps the focus
}

// ---- Reading the fields

/// Only what was typed is read: a measured coordinate has more decimals than it shows.
bool CDlgEditPnts::readCoordinates()
{
    for (int which = 0; which < 3; ++which) {
        CEditEx *edit = m_coordinates[std::size_t(which)];
        if (isFixed(which) || !edit->isModified())
            continue;
        QString error;
        const QString typed = edit->text().trimmed();
        const auto value
            = typed.isEmpty() ? std::optional(undefined) : m_desk.job.units.RecallDistance(typed, 0, 0, false, &error);
        if (!value) {
            refuse(edit, error);
            return false;
        }
        setCoordinate(m_entry.point, which, *value, m_desk.job.units);
    }
    return true;
}

bool CDlgEditPnts::readHeight()
{
    if (!hasHeight() || !m_height->isModified())
        return true;
    QString error;
    const CSurveyUtility &units = m_desk.job.units;
    const auto height = units.RecallDistance(m_height->text(), 0, 0, false, &error);
    std::optional<Failure> failure;
    if (!height)
        failure = Failure{error};
    else if (m_position && checkAntennaHeight)
        failure = checkAntennaHeight(units.ConvertDistance(*height, unit::Display, unit::Metre));
    if (failure)
        refuse(m_height, failure->text);
    return !failure;
}

/// The point follows the height while it is typed.
void CDlgEditPnts::heightTyped()
{
    const CSurveyUtility &units = m_desk.job.units;
    const auto height = units.RecallDistance(m_height->text(), 0, 0, false);
    if (!height || !isDefined(*height))
        return;
    if (m_shot)
        observe(*height);
    else if (m_position)
        moveAntenna(units.ConvertDistance(*height, unit::Display, unit::Metre));
    showPlace();
}

void CDlgEditPnts::observe(double targetHeight)
{
    JobState &job = m_desk.job;
    m_shot->targetHeight = targetHeight;
    const auto place
        = reduceObservation(*m_shot, job.orientation, {job.units, job.scale.cogoCalc_getScaleFactor(), job.curvature});
    if (place)
        static_cast<PntXYZ &>(m_entry.point) = *place;
}

void CDlgEditPnts::moveAntenna(double heightMetres)
{
    const double down
        = setAntennaHeight ? setAntennaHeight(heightMetres) : m_position->measuredAntennaHeight - heightMetres;
    m_position->measuredAntennaHeight = heightMetres;
    m_position->height += down;
    m_entry.point.z += m_desk.job.units.ConvertDistance(down, unit::Metre, unit::Display);
}

void CDlgEditPnts::refuse(QWidget *field, const QString &text)
{
    CPrompt(title()).ShowMessage(text);
    form()->refuse(field);
}

// ---- Storing

void CDlgEditPnts::OnOK()
{
    hasContinued = !(m_flags & PointEntry::IsNextStation);
    accept();
}

void CDlgEditPnts::OnCommand(int)
{
    hasContinued = m_flags & PointEntry::IsNextStation;
    accept();
}

void CDlgEditPnts::OnCancel()
{
    const bool isMeasured = m_shot || m_position;
    if (!isNewPoint || (isMeasured ? mayDropMeasured(*this) : mayDropTyped(*this)))
        CXGDialog::OnCancel();
}

/// What was typed behind a colon is a note.
void CDlgEditPnts::partCode()
{
    const QString typed = m_code->text().trimmed();
    Pnt parted = m_entry.point;
    takeTypedCode(parted, typed);
    if (parted.code == typed)
        return;
    m_entry.point.note = parted.note;
    m_code->setText(parted.code);
    m_code->setModified(true);
    showNote();
}

/// Only the button tells that a point is a traverse leg. It stays beside the line, whose code goes unless the surveyor
/// chose it.
void CDlgEditPnts::settleOrigin()
{
    m_entry.origin = hasContinued ? m_origin : m_origin.asNextStation();
    const QString code = m_code->text().trimmed();
    const TopoState &topo = m_desk.coding.topo();
    const bool leavesLine = !hasContinued && m_origin.joinsLine() && topo.selectionMode() != NoLineCommand,
               isOfLine = !m_isCodeChosen && !m_codeOfCommand && code == topo.codeFor(m_origin);
    m_entry.point.code = leavesLine && isOfLine ? QString() : code;
}

void CDlgEditPnts::accept()
{
    if (!readCoordinates() || !readHeight())
        return;
    if (m_desk.asksForNewCodes && !m_entry.has(PointEntry::AcceptsAnyCode))
        m_choice->completion().settle(title(), m_desk.codeLetters);
    partCode();
    settleOrigin();
    if (const auto failure = m_entry.check()) {
        refuse(!crds_xyDefined(m_entry.point) && !m_entry.has(PointEntry::NeedsNoPlace) ? m_coordinates[0] : m_code,
            failure->text);
        return;
    }
    if (!m_entry.has(PointEntry::StoresNothing) && !isNameSettled())
        return;
    if (!isCodeSettled() || !isPlaceSettled() || !isMoveSettled())
        return;
    settleLine();
    const bool stores = !m_entry.has(PointEntry::StoresNothing | PointEntry::NeedsNoPlace);
    if (stores && !isNewPoint)
        settleLinesOf(m_desk, title(), {m_entry.point.name}, m_entry.point.code);
    if (stores && !store())
        return;
    if (!stores && isNewPoint)
        m_desk.coding.topo().enterPoint(m_entry.point.code, m_entry.origin, lineChoice());
    CXGDialog::OnOK();
}

LineJoin CDlgEditPnts::lineWith(const QString &code) const
{
    return isNewPoint && m_origin.joinsLine() ? m_desk.coding.topo().joinWith(code) : LineJoin();
}

std::optional<LineChoice> CDlgEditPnts::lineChoice() const
{
    return m_codeOfCommand ? std::optional(LineChoice{m_command, m_beginsLine}) : std::nullopt;
}

// A measurement that is not stored yet is lost like a typed value.
bool CDlgEditPnts::hasOpenEdit() const { return (isNewPoint && (m_shot || m_position)) || CXGDialog::hasOpenEdit(); }

bool CDlgEditPnts::isNameSettled()
{
    const PointEntry::NameVerdict verdict = m_entry.ValidateName(m_name->text(), m_desk.names, isNewPoint);
    if (verdict.kind == PointEntry::NameVerdict::Refused)
        refuse(m_name, verdict.text);
    else if (verdict.kind == PointEntry::NameVerdict::HasLetters)
        offerLetters(verdict.text);
    const bool isSettled = verdict.kind == PointEntry::NameVerdict::Valid
        || (verdict.kind == PointEntry::NameVerdict::Taken && isTakenNameSettled(verdict));
    if (isSettled && isNewPoint)
        m_entry.point.name = m_name->text();
    return isSettled;
}

void CDlgEditPnts::offerLetters(const QString &problem)
{
    CPrompt box(CLoadStr(text::NumbersOnlyTitle));
    box.ShowMessage(problem, CLoadStr(text::AllowLetters));
    if (box.isChecked()) {
        m_desk.names.allowsLetters = true;
        m_desk.points.setAlphaNumericIds(true);
        emit m_desk.lettersAllowed();
    }
    form()->refuse(m_name);
}

/// The same mark measured again, or another point: the distance tells. Of a mark there is a mean to take.
static QString comparisonWith(const Pnt &stored, const Pnt &measured, const JobState &job, const QString &freeName)
{
    constexpr double sameMarkMetres = 0.1;
    const CSurveyUtility &units = job.units;
    const double away = dist(stored, measured, job.scale.cogoCalc_getScaleFactor()), rise = measured.z - stored.z;
    const QString apart = isDefined(rise)
        ? CLoadStr(text::EntryNameApartInHeight).arg(units.FormatDistance(away), units.FormatDistance(std::abs(rise)))
        : CLoadStr(text::EntryNameApart).arg(units.FormatDistance(away));
    const bool isSameMark = units.ConvertDistance(away, unit::Display, unit::Metre) < sameMarkMetres;
    return isSameMark && !freeName.isEmpty() ? apart + u' ' + CLoadStr(text::EntryNameForMean).arg(freeName) : apart;
}

/// A new point may take the place of another, unless it was measured from there.
bool CDlgEditPnts::isTakenNameSettled(const PointEntry::NameVerdict &verdict)
{
    const QString name = m_name->text();
    const COrientate &setup = m_desk.job.orientation;
    const bool isInSetup = m_shot
        && (setup.IsOccupiedPoint(name, InstrumentKind::TotalStation)
            || setup.IsBacksightPoint(name, InstrumentKind::TotalStation));
    if (!isNewPoint || isInSetup) {
        refuse(m_name, CLoadStr(isNewPoint ? text::EntryNameInSetup : text::CoordinateLineNameTaken).arg(name));
        return false;
    }
    // A corner that is measured again stays one. A stake would bend the line.
    const bool isCornerAgain = m_entry.origin.joinsLine();
    const QString bentLines = isCornerAgain ? QString() : m_desk.coding.figures().warningOfReplacement(name);
    QStringList question{verdict.text};
    if (const auto stored = m_desk.points.pointRecord(name); stored && crds_xyDefined(m_entry.point))
        question << comparisonWith(
            *stored, m_entry.point, m_desk.job, m_shot || m_position ? verdict.freeName : QString());
    if (!bentLines.isEmpty())
        question << bentLines;
    CPrompt box(title());
    box.SetOkButton(CLoadStr(text::ReplacePoint));
    box.SetExtraButton(CLoadStr(text::StoreAsFreeName).arg(verdict.freeName));
    box.SetCancelButton(CLoadStr(text::Cancel));
    const int answer = verdict.freeName.isEmpty()
        ? box.AskYesNo(question.join("\n\n"), 0, {}, CLoadStr(text::ReplacePoint), CLoadStr(text::Cancel))
        : box.PromptWithExtraButton(question.join("\n\n"), 0);
    if (answer == Extra) {
        m_name->setText(verdict.freeName);
        return isNameSettled();
    }
    if (answer != 1)
        form()->refuse(m_name);
    return answer == 1;
}

bool CDlgEditPnts::isCodeSettled()
{
    if (m_entry.has(PointEntry::AcceptsAnyCode) || ::isCodeSettled(m_desk, title(), m_entry.point.code))
        return true;
    form()->refuse(m_code);
    return false;
}

/// Typed coordinates may have changed places.
bool CDlgEditPnts::isPlaceSettled()
{
    const Pnt &typed = m_entry.point;
    const CgPointQM *stored = isNewPoint ? nullptr : m_desk.points.FindPoint(typed.name);
    if (m_entry.isPlaceFixed() || !crds_xyDefined(typed) || (stored && isAtPlaceInPlan(stored->NewPnt(), typed)))
        return true;
    scene::Box place;
    place.add(scene::Point{typed.x, typed.y, typed.z});
    if (m_desk.coordSys.confirmArea(title(), place))
        return true;
    form()->refuse(m_coordinates[0]);
    return false;
}

/// Whoever corrects a station may expect its shots to follow.
bool CDlgEditPnts::isMoveSettled()
{
    const QString consequences
        = m_entry.has(PointEntry::StoresNothing) ? QString() : m_entry.consequencesOfMove(m_desk.job).text();
    m_entry.isMoveSettled = consequences.isEmpty()
        || CPrompt(title()).AskYesNo(
               CLoadStr(text::StationMoveQuestion).arg(m_entry.point.name) + "\n\n" + consequences, 0, {},
               CLoadStr(text::AnswerChange), CLoadStr(text::Cancel))
            == 1;
    return m_entry.isMoveSettled;
}

/// After a house the kerb may go on, or another one begin. None where the page has told what the point does.
const figure_rec *CDlgEditPnts::lineLeftOpen(const QString &code) const
{
    const TopoState &topo = m_desk.coding.topo();
    const bool isSwitchedOff = m_codeOfCommand && !m_command;
    if (!isNewPoint || !m_entry.origin.joinsLine() || isSwitchedOff || m_beginsLine
        || m_desk.coding.figures().activeFigure() || topo.joinWith(code).line)
        return nullptr;
    if (const figure_rec *interrupted = m_command ? topo.interruptedLineFor(code) : nullptr)
        return interrupted;
    return code != topo.code() ? topo.openLineOf(code) : nullptr;
}

void CDlgEditPnts::settleOpenLine(const QString &code)
{
    const figure_rec *line = lineLeftOpen(code);
    if (!line)
        return;
    const bool isLikely = m_command || line->vertices.size() > 1; // not where a tree had begun a line by mistake
    const QString question = CLoadStr(text::OpenLineQuestion).arg(m_desk.coding.figures().GetFigureLabel(line));
    const bool goesOn = CPrompt(title()).AskYesNo(question, isLikely, {}, CLoadStr(text::AnswerGoOn),
                            CLoadStr(m_command ? text::NewFigure : text::OnlyPoint))
        == 1;
    if (!goesOn && !isLikely)
        m_desk.coding.topo().leaveLine(*line);
    if (!goesOn)
        return;
    if (code.isEmpty())
        m_entry.point.code = line->code;
    m_desk.coding.topo().goOnWith(*line);
}

/// A line button that was tapped for this code has said it. One that was tapped before the code was typed has not.
void CDlgEditPnts::settleLine()
{
    const QString &code = m_entry.point.code;
    settleOpenLine(code);
    const bool isSaid = m_codeOfCommand == code || !m_command;
    if (isSaid || !m_entry.origin.joinsLine() || !m_desk.coding.topo().isWayOpen(code))
        return;
    const LineChoice choice = askWayOfLine(m_desk, title(), code, m_codeOfCommand ? m_command : 0);
    m_codeOfCommand = code;
    m_command = choice.command;
    m_beginsLine = choice.beginsLine;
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

void sayStored(const TopoState &topo, const QString &name)
{
    PassingNotice::say(topo.storedNotice(name), topo.hasOtherName(name) ? PassingNotice::Caution : PassingNotice::Done);
}

bool CDlgEditPnts::store()
{
    CFeatureDB &attributes = m_desk.coding.attributes();
    const bool isAsBefore = !isNewPoint && !attributes.hasOtherValues(m_entry.point.name)
        && !isOtherThan(m_begun, m_entry.toStore()); // perhaps with another name
    if (m_position) {
        const auto shown
            = [this](double metres) { return m_desk.job.units.ConvertDistance(metres, unit::Metre, unit::Display); };
        m_entry.position = GnssPosition{m_position->latitude, m_position->longitude, shown(m_position->height),
            shown(m_position->northDeviation), shown(m_position->eastDeviation), shown(m_position->verticalDeviation)};
    }
    PrepareAttributes(attributes, m_entry.point.name.trimmed(), m_entry.point.code);
    const TopoState &topo = m_desk.coding.topo();
    const QString nextName = topo.pointId(), nextCode = topo.code();
    // Mending an old point must not change the code of the line that is being measured.
    const auto failure = isNewPoint ? m_desk.coding.store(m_entry.toStore(), writeRecords, lineChoice())
        : isAsBefore                ? std::nullopt
                                    : m_entry.replace();
    m_desk.coding.figures().MoveWhenStored({});
    if (failure) {
        CPrompt(title()).ShowMessage(failure->text);
        return false;
    }
    if (!isNewPoint && !rename())
        return false;
    m_storedName = m_lastStored = m_entry.point.name;
    ++storedCount;
    sayStored(topo, m_storedName);
    if (isNewPoint && m_storedName != nextName && topo.pointId() != nextName)
        emit m_desk.rowLeft(nextName);
    const bool isTyped = isNewPoint && m_entry.origin.role() == EnumSurveyRoleType::userEnteredPoint;
    if (isTyped && topo.code() != nextCode)
        emit m_desk.codeLeft(nextCode);
    return true;
}

bool CDlgEditPnts::rename()
{
    const QString name = m_name->text();
    if (!mayRename || name == m_entry.point.name)
        return true;
    const auto failure = m_desk.points.RenamePoint(m_entry.point.name, name);
    if (m_desk.points.PointExists(name))
        m_entry.point.name = name;
    if (failure)
        CPrompt(title()).ShowMessage(failure->text);
    return !failure;
}

// ---- The other buttons

bool CDlgEditPnts::PreTranslateMessage(QKeyEvent *key)
{
    return (m_code->hasFocus() && m_choice->take(key)) || CXGDialog::PreTranslateMessage(key);
}

void CDlgEditPnts::chooseCode()
{
    const auto code = m_desk.chooseCode(m_code->text(), this);
    if (!code)
        return;
    m_entry.point.code = *code;
    m_isCodeChosen = true;
    m_code->setText(*code);
    m_code->selectAll(); // what is typed next is another code
    if (const int zone = m_desk.coding.codes().featureOf(*code).zoneNumber)
        m_entry.attributes.zone = zone;
}

void CDlgEditPnts::editNote()
{
    // Another card may have a photo and a voice note of that name.
    if (const auto lost = m_desk.points.raw().findAgain())
        return CPrompt(title()).ShowMessage(lost->text);
    PointHabits &habits = m_desk.habits;
    // A point that is not stored yet has no name for certain, and its files must not become those of another.
    const PointFiles &files = m_desk.points.files();
    CNoteDlg dialog(isNewPoint ? m_name->text() : m_entry.point.name, {m_entry.point.note, habits.keepsNote},
        isNewPoint ? files.ofNewPoint() : files, this);
    if (dialog.DoModal() != Ok)
        return;
    m_entry.point.note = dialog.note().text;
    habits.keepsNote = dialog.note().isKept;
    if (habits.keepsNote)
        habits.note = m_entry.point.note;
    showNote();
}

void CDlgEditPnts::editAdvanced()
{
    if (CPntEditAdvanced(m_entry.attributes, m_entry.timeStamp(), m_desk.job.units, this).DoModal() != Ok)
        return;
    setControls();
}

void CDlgEditPnts::showMeasurement()
{
    const CSurveyUtility &units = m_desk.job.units;
    const QString text = m_shot ? describeObservation(*m_shot, m_entry.point, units)
                                : describePosition(*m_position, m_entry.point, units);
    CTextDlg(this).DoModal(CLoadStr(text::MeasurementTitle), text);
}

/// It was measured with that, and a wrong one is corrected where it is seen.
void CDlgEditPnts::showMeasuredHeight()
{
    const QString name = m_entry.point.name;
    const bool canCorrect = m_entry.isStored() && !isNewPoint && !(m_flags & PointEntry::IsViewOnly)
        && std::ranges::count(m_desk.commands, text::DatabaseHeight, &PointCommand::caption);
    const auto heights
        = canCorrect ? findMeasuredHeights(m_desk.points.raw(), {name}) : QHash<QString, MeasuredHeight>();
    form()->setShown(m_measuredHeight, !heights.isEmpty());
    if (heights.isEmpty())
        return;
    const MeasuredHeight found = *heights.cbegin();
    m_measuredHeight->setText(CLoadStr(labelOf(found.of)) + u' '
        + withSpacedUnits(m_desk.job.units.FormatDistance(found.height, false, unit::Display)));
}

/// The point may lie elsewhere then. What was typed for it meanwhile stays.
void CDlgEditPnts::correctHeight()
{
    m_desk.run(text::DatabaseHeight, {m_entry.point.name});
    const CgPointQM *point = m_desk.points.FindPoint(m_entry.point.name);
    if (!point)
        return EndDialog(Cancel);
    const Pnt stored = point->NewPnt();
    m_entry.point.id = stored.id;
    static_cast<PntXYZ &>(m_entry.point) = static_cast<PntXYZ &>(m_begun.record) = stored;
    showMeasuredHeight();
    if (std::ranges::none_of(m_coordinates, &CEditEx::isModified))
        showPlace();
}
