#include "points/ui/editpoints.h"

#include "coding/ui/featuredlg.h"
#include "job/jobstate.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/pointfieldsize.h"
#include "job/points/pointreport.h"
#include "job/points/pointstore.h"
#include "job/raw/measuredheight.h"
#include "job/reduction.h"
#include "points/ui/codechoice.h"
#include "points/ui/notedlg.h"
#include "points/ui/pnteditadvanced.h"
#include "project/projectcoding.h"
#include "text_answers.h"
#include "text_gnss.h"
#include "text_job_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/fullfield.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/forms/valuecard.h"
#include "units/coordinateorder.h"
#include "units/shownunits.h"

#include <QKeyEvent>
#include <QLabel>

namespace {

constexpr int maxCodeLength = 50;
constexpr int elevation = 2; // index of the elevation, which is last in every coordinate order
constexpr int widthOfCoordinates = 360; // in pixels; enough for coordinates in the millions

int labelOf(MeasuredHeight::Of of)
{
    switch (of) {
    case MeasuredHeight::Antenna:
    case MeasuredHeight::Base:
        return text::FieldAntennaHeight;
    case MeasuredHeight::Instrument:
        return text::FieldInstrumentHeight;
    case MeasuredHeight::Target:
        break;
    }
    return text::FieldTargetHeight;
}

void setCoordinate(PntXYZ &point, int which, double value, const CSurveyUtility &units)
{
    (which == elevation ? point.z : which == northingIndex(units) ? point.y : point.x) = value;
}

} // namespace

CDlgEditPnts::CDlgEditPnts(PointContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_dialogs(context, {}),
      m_controller(context, m_dialogs)
{
    SetHelpPage(QStringLiteral("store_edit_points.htm"));
    m_dialogs.focusField = [this](StoreQuestions::Field field) {
        using enum StoreQuestions::Field;
        form()->refuse(field == OfPlace ? m_coordinates[0] : field == OfName ? m_name : m_code);
    };
    context.points.files().dropNewVoiceNote(); // it may be left from a point that was not stored
    makeForm();
    makeButtons();
    m_choice = new CodeChoice(m_code, form());
}

void CDlgEditPnts::makeForm()
{
    m_name = form()->addText(CLoadStr(text::FieldName));
    m_name->setMaxLength(pointfieldsize::name);
    setMaxBytes(*m_name, pointfieldsize::name);
    connect(m_name, &QLineEdit::textEdited, this, [this](const QString &name) {
        m_controller.enterName(name);
        showMissingAttributes();
    });
    m_code = form()->addText(CLoadStr(text::FieldCode));
    setMaxBytes(*m_code, pointfieldsize::code - pointfieldsize::blank);
    const CSurveyUtility &units = m_context.job.units;
    for (int which = 0; which < 3; ++which)
        m_coordinates[std::size_t(which)]
            = form()->addNumber(units.GetCoordinateLabel(which), {}, shownLength(0, units).unit);
    m_place = new ValueCard;
    m_place->setMinimumWidth(widthOfCoordinates);
    form()->addWidget(m_place, true);
    m_placeNote = form()->addNote({});
    m_height = form()->addNumber(CLoadStr(text::FieldTargetHeight), {}, shownLength(0, units).unit);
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
        connect(m_commands[i], &CBtn::clicked, this, [this, command = command] {
            m_controller.toggleLine(command);
            showFigureCommand();
            m_choice->hideList(); // the code is complete, although its field keeps the focus
        });
    }
    m_figures->setMinimumWidth(widthOfCoordinates);
    form()->addWidget(m_figures, true);
    m_line = form()->addNote({});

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
        m_controller.splitCode();
        showTexts();
        EditAttributes(m_context.coding.attributes(), nameOfAttributes(), m_controller.code(), this);
        showMissingAttributes();
    });
    connect(m_code, &QLineEdit::textChanged, this, [this] {
        m_controller.enterCode(m_code->text()); // the field has the completed code, the signal only the typed letters
        showMissingAttributes();
        showFigureCommand(); // the buttons show how the point will join, before it is stored
    });
    m_advanced = add(text::ButtonAdvanced, "sliders", &CDlgEditPnts::editAdvanced);
    m_measurement = add(text::ButtonMeasurement, "info-circle", &CDlgEditPnts::showMeasurement);
    form()->addWidget(m_more);
}

int CDlgEditPnts::DoModal(Pnt &record, const PointOrigin &origin, int flags, Shot *observation,
    GnssPointRecord *position, const QString &title)
{
    m_flags = flags;
    m_storedName.clear();
    isSideshot = true;
    m_shot = observation ? std::optional(*observation) : std::nullopt;
    m_position = position ? std::optional(*position) : std::nullopt;
    m_controller.isNewPoint = isNewPoint;
    m_controller.mayRename = mayRename;
    m_controller.writeRecords = writeRecords;
    m_controller.measuredWith = observation ? std::optional(InstrumentKind::TotalStation)
        : position                          ? std::optional(InstrumentKind::GnssRover)
                                            : std::nullopt;
    m_controller.begin(record, origin, flags);
    SetTitle(!title.isEmpty() ? title
                              : CLoadStr(m_controller.entry.isStored() ? text::EditPointTitle : text::NewPointTitle));
    m_dialogs.setTitle(this->title());
    if (flags & PointEntry::LooksForPoint) {
        const auto found
            = m_controller.entry.pointAtPlace(m_context.job.units, m_context.job.scale.cogoCalc_getScaleFactor());
        if (found
            && CPrompt(this->title())
                   .confirmAction(
                       CLoadStr(text::UsePointAtPlace).arg(found->name), text::UsePoint, text::NewPointTitle)) {
            record = *found;
            return Ok;
        }
    }
    const int result = CXGDialog::DoModal();
    m_context.coding.attributes().ResetSelection();
    if (result != Ok)
        return Cancel;
    record = m_controller.entry.point;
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
    m_choice->setCodes(proposedCodes(m_context.coding.codes()));
    // Begin with what is typed first: the coordinates if the point has none, otherwise the code.
    CEditEx *first
        = !crds_xyDefined(m_controller.entry.point) && !m_controller.entry.isPlaceFixed() ? m_coordinates[0] : m_code;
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
        SetDoneButton();
        return;
    }
    if (storedCount > 0) // these points are kept
        SetDoneButton();
    else
        SetCancelButton(CLoadStr(text::Cancel), "x-lg");
    SetHeaderStyle(isObserved && !(m_flags & PointEntry::HidesTraverseButton) ? OkExtraCancel : OkCancel);
    if (isObserved && (m_flags & PointEntry::IsNextStation)) {
        SetOkButton(CLoadStr(text::StoreTraverse), QStringLiteral("diagram-2"));
        SetOkTip(CLoadStr(text::StoreTraverseTip));
        SetExtraButton(CLoadStr(text::StoreSideshot), QStringLiteral("geo-alt"));
        SetExtraTip(CLoadStr(text::StoreSideshotTip));
        return;
    }
    SetOkButton(CLoadStr(isObserved                ? text::StoreSideshot
            : (m_flags & PointEntry::NeedsNoPlace) ? text::AnswerUse
                                                   : text::StorePointButton));
    SetOkTip(isObserved ? CLoadStr(text::StoreSideshotTip) : QString());
    SetExtraButton(CLoadStr(text::StoreTraverse), QStringLiteral("diagram-2"));
    SetExtraTip(CLoadStr(text::StoreTraverseTip));
}

bool CDlgEditPnts::hasHeight() const
{
    if (!isNewPoint || (m_flags & PointEntry::IsBrief))
        return false;
    return m_position || (m_shot && !m_context.hasTargetProfile());
}

void CDlgEditPnts::setControls()
{
    const bool isView = m_flags & PointEntry::IsViewOnly, isBrief = m_flags & PointEntry::IsBrief;
    const bool hasFixedName = isView || (m_flags & PointEntry::HasFixedName);
    m_name->SetReadOnly(hasFixedName || (!isNewPoint && !mayRename));
    m_code->SetReadOnly(hasFixedName);
    const bool isPlaceFixed = m_controller.entry.isPlaceFixed();
    for (CEditEx *coordinate : m_coordinates)
        form()->setShown(coordinate, !isPlaceFixed);
    form()->setShown(m_place, isPlaceFixed);
    form()->setShown(m_placeNote,
        isPlaceFixed && !m_shot && !m_position && !isView && !m_controller.entry.has(PointEntry::HasFixedPlace));
    m_placeNote->setText(CLoadStr(
        PointOrigin::isFieldRole(m_controller.entry.attributes.role) ? text::PlaceNotTyped : text::PlaceOfRole));
    form()->setShown(m_height, hasHeight());
    FormField::of(m_height)->setLabel(CLoadStr(m_position ? text::FieldAntennaHeight : text::FieldTargetHeight));
    m_height->setEnabled(!isView && !(m_flags & PointEntry::HasFixedHeight));

    const bool mayJoinLine = isNewPoint && !isBrief && !isView;
    for (CBtn *command : m_commands)
        command->setVisible(mayJoinLine);
    form()->setShown(m_line, mayJoinLine);
    m_codeList->setVisible(!hasFixedName);
    m_note->setVisible(!isView);
    m_attributes->setVisible(!isBrief && !isView && m_context.coding.attributes().isLoaded());
    m_advanced->setVisible(!isBrief && !isView);
    m_measurement->setVisible(!isBrief && (m_shot || m_position));
}

void CDlgEditPnts::showPoint()
{
    const CSurveyUtility &units = m_context.job.units;
    m_code->setMaxLength(qMax(maxCodeLength, int(m_controller.code().size())));
    showTexts();
    for (CEditEx *edit : {m_name, m_code, m_coordinates[0], m_coordinates[1], m_coordinates[2]})
        edit->setModified(false);
    showPlace();
    if (!m_height->isModified())
        m_height->setText(shownLength(m_shot ? m_shot->targetHeight
                : m_position                 ? units.fromMetres(m_position->measuredAntennaHeight)
                                             : undefined,
            units)
                              .number);
    showMissingAttributes();
}

void CDlgEditPnts::showTexts()
{
    const auto show = [](CEditEx &field, const QString &text) {
        if (field.text() == text)
            return;
        const bool isModified = field.isModified();
        field.setText(text);
        field.setModified(isModified);
    };
    show(*m_name, m_controller.name());
    show(*m_code, m_controller.typedCode());

    const QString &note = m_controller.entry.point.note;
    m_note->setText(note.isEmpty() ? CLoadStr(text::ButtonAddNote) : note);
}

QString CDlgEditPnts::nameOfAttributes() const { return isNewPoint ? m_name->text() : m_controller.entry.point.name; }

/// Shows how many required attributes are missing. The point can be stored without them, and no question reminds the
/// surveyor later.
void CDlgEditPnts::showMissingAttributes()
{
    const auto missing = m_context.coding.attributes().missingValues(nameOfAttributes(), m_controller.code()).size();
    m_attributes->setText(
        missing ? CLoadStr(text::ButtonAttributesMissing).arg(missing) : CLoadStr(text::ButtonAttributes));
    m_attributes->SetIcon(missing ? QStringLiteral("exclamation-triangle") : QStringLiteral("tags"));
}

bool CDlgEditPnts::hasEllipsoidalHeight() const
{
    const CgPointQM *stored = m_context.points.PointFromHandle(m_controller.entry.point.id);
    return m_position
        ? m_context.points.ellipsoidal().contains(m_controller.entry.point.z, m_position->height, *m_position)
        : stored && m_context.points.ellipsoidal().contains(*stored);
}

/// Shows the coordinates. Those that the surveyor has typed stay.
void CDlgEditPnts::showPlace()
{
    const CSurveyUtility &units = m_context.job.units;
    const Pnt &point = m_controller.entry.point;
    const bool isEllipsoidal = hasEllipsoidalHeight();
    QVector<ValueCard::Row> fixed;
    for (int which = 0; which < 3; ++which) {
        const ShownLength shown = shownLength(coordinateOf(point, which, units), units);
        if (CEditEx *edit = m_coordinates[std::size_t(which)]; !edit->isModified())
            edit->setText(shown.number);
        const QString label
            = which == elevation && isEllipsoidal ? CLoadStr(text::EllipsoidalHeight) : units.GetCoordinateLabel(which);
        fixed.push_back({label, shown.number, shown.number.isEmpty() ? QString() : shown.unit});
    }
    if (m_controller.entry.attributes.dtmAttribute == EnumDTMAttributeType::donotinclude)
        fixed.push_back({CLoadStr(text::ColumnSurface), CLoadStr(text::SurfaceNever)});
    m_place->setRows(fixed);
}

void CDlgEditPnts::showFigureCommand()
{
    constexpr int commands[] = {DrawLine, DrawSpline, DrawArcThrough};
    for (std::size_t i = 0; i < 3; ++i)
        m_commands[i]->setChecked(m_controller.lineCommand() == commands[i]);
    m_commands[2]->setEnabled(m_controller.canDrawArc());
    m_line->setText(m_controller.lineText());
}

// ---- Reading the fields

/// Reads only the fields that the surveyor has changed, because a measured coordinate has more decimals than its field
/// shows.
bool CDlgEditPnts::readCoordinates()
{
    for (int which = 0; which < 3; ++which) {
        CEditEx *edit = m_coordinates[std::size_t(which)];
        if (m_controller.entry.isPlaceFixed() || !edit->isModified())
            continue;
        QString error;
        const QString typed = edit->text().trimmed();
        const auto value = typed.isEmpty() ? std::optional(undefined)
                                           : m_context.job.units.RecallDistance(typed, 0, 0, false, &error);
        if (!value) {
            refuse(edit, error);
            return false;
        }
        setCoordinate(m_controller.entry.point, which, *value, m_context.job.units);
    }
    return true;
}

bool CDlgEditPnts::readHeight()
{
    if (!hasHeight() || !m_height->isModified())
        return true;
    QString error;
    const CSurveyUtility &units = m_context.job.units;
    const auto height = units.RecallDistance(m_height->text(), 0, 0, false, &error);
    std::optional<Failure> failure;
    if (!height)
        failure = Failure{error};
    else if (m_position && checkAntennaHeight)
        failure = checkAntennaHeight(units.toMetres(*height));
    if (failure)
        refuse(m_height, failure->text);
    return !failure;
}

/// Moves the point while its height is being typed.
void CDlgEditPnts::heightTyped()
{
    const CSurveyUtility &units = m_context.job.units;
    const auto height = units.RecallDistance(m_height->text(), 0, 0, false);
    if (!height || !isDefined(*height))
        return;
    if (m_shot)
        observe(*height);
    else if (m_position)
        moveAntenna(units.toMetres(*height));
    showPlace();
}

void CDlgEditPnts::observe(double targetHeight)
{
    JobState &job = m_context.job;
    m_shot->targetHeight = targetHeight;
    const auto place
        = reduceObservation(*m_shot, job.orientation, {job.units, job.scale.cogoCalc_getScaleFactor(), job.curvature});
    if (!place)
        return;
    Pnt moved(*place);
    moved.id = m_controller.entry.point.id;
    m_controller.takePlace(moved);
}

void CDlgEditPnts::moveAntenna(double heightMetres)
{
    const double down
        = setAntennaHeight ? setAntennaHeight(heightMetres) : m_position->measuredAntennaHeight - heightMetres;
    m_position->measuredAntennaHeight = heightMetres;
    m_position->height += down;
    Pnt moved = m_controller.entry.point;
    moved.z += m_context.job.units.fromMetres(down);
    m_controller.takePlace(moved);
}

void CDlgEditPnts::refuse(QWidget *field, const QString &text)
{
    CPrompt(title()).ShowMessage(text);
    form()->refuse(field);
}

// ---- Storing

void CDlgEditPnts::OnOK()
{
    isSideshot = !(m_flags & PointEntry::IsNextStation);
    accept();
}

void CDlgEditPnts::OnCommand(int)
{
    isSideshot = m_flags & PointEntry::IsNextStation;
    accept();
}

void CDlgEditPnts::OnCancel()
{
    if (!isNewPoint || !(m_shot || m_position) || confirmDiscardMeasured(*this))
        CXGDialog::OnCancel();
}

void CDlgEditPnts::accept()
{
    if (!readCoordinates() || !readHeight())
        return;
    if (m_position)
        m_controller.entry.position = positionInProject();
    const bool isDone = m_controller.store(!isSideshot);
    showTexts();
    if (!isDone)
        return;
    if (!m_controller.entry.has(PointEntry::StoresNothing | PointEntry::NeedsNoPlace)) {
        m_storedName = m_lastStored = m_controller.entry.point.name;
        ++storedCount;
        if (isNewPoint) // for a stored point, the notice says what has moved with it
            PassingNotice::showText(CLoadStr(text::PointStoredNotice).arg(m_storedName));
    }
    CXGDialog::OnOK();
}

GnssPosition CDlgEditPnts::positionInProject() const
{
    const auto shown = [this](double metres) { return m_context.job.units.fromMetres(metres); };
    return {m_position->latitude, m_position->longitude, shown(m_position->height), shown(m_position->northDeviation),
        shown(m_position->eastDeviation), shown(m_position->verticalDeviation)};
}

// A measurement that is not stored yet would be lost, like typed values.
bool CDlgEditPnts::hasOpenEdit() const { return (isNewPoint && (m_shot || m_position)) || CXGDialog::hasOpenEdit(); }

// ---- The other buttons

bool CDlgEditPnts::PreTranslateMessage(QKeyEvent *key)
{
    return (m_code->hasFocus() && m_choice->take(key)) || CXGDialog::PreTranslateMessage(key);
}

void CDlgEditPnts::chooseCode()
{
    const auto code = m_context.ShowAutomapListDlg(m_code->text(), this);
    if (!code)
        return;
    m_code->setText(*code);
    if (m_code->hasFocus())
        m_code->selectAll(); // so that typing replaces it
    if (const int zone = m_context.coding.codes().featureOf(*code).zoneNumber)
        m_controller.entry.attributes.zone = zone;
}

void CDlgEditPnts::editNote()
{
    // Another memory card may have a photo and a voice note with the same name.
    if (const auto lost = m_context.points.raw().reopenIfReplaced())
        return CPrompt(title()).ShowMessage(lost->text);
    PointDefaults &defaults = m_context.defaults;
    // The name of a new point may still change. Its files are kept apart until it is stored, so that they don't end up
    // with another point.
    const PointFiles &files = m_context.points.files();
    CNoteDlg dialog(isNewPoint ? m_name->text() : m_controller.entry.point.name,
        {m_controller.entry.point.note, defaults.keepsNote}, isNewPoint ? files.ofNewPoint() : files, this);
    if (dialog.DoModal() != Ok)
        return;
    m_controller.entry.point.note = dialog.note().text;
    defaults.keepsNote = dialog.note().isKept;
    if (defaults.keepsNote)
        defaults.note = m_controller.entry.point.note;
    showTexts();
}

void CDlgEditPnts::editAdvanced()
{
    if (!readCoordinates()) // the new role may hide their fields
        return;
    if (CPntEditAdvanced(m_controller.entry.attributes, m_controller.entry.timeStamp(), m_context.job.units, this)
            .DoModal()
        != Ok)
        return;
    setControls();
    showPlace();
}

void CDlgEditPnts::showMeasurement()
{
    const CSurveyUtility &units = m_context.job.units;
    const QString text = m_shot ? describeObservation(*m_shot, m_controller.entry.point, units)
                                : describePosition(*m_position, m_controller.entry.point, units);
    CTextDlg(this).DoModal(CLoadStr(text::MeasurementTitle), text);
}

/// Shows the height with which the point was measured, so that a wrong one can be corrected here.
void CDlgEditPnts::showMeasuredHeight()
{
    const QString name = m_controller.entry.point.name;
    const bool canCorrect = m_controller.entry.isStored() && !isNewPoint && !(m_flags & PointEntry::IsViewOnly)
        && std::ranges::count(m_context.commands, text::DatabaseHeight, &PointCommand::caption);
    const auto found = canCorrect ? m_context.heightOf(name) : std::nullopt;
    form()->setShown(m_measuredHeight, found.has_value());
    if (found)
        m_measuredHeight->setText(CLoadStr(labelOf(found->of)) + u' '
            + withSpacedUnits(m_context.job.units.FormatDistance(found->height, false, unit::Display)));
}

/// Correcting the height may move the point, so its coordinates are read again.
void CDlgEditPnts::correctHeight()
{
    m_context.run(text::DatabaseHeight, {m_controller.entry.point.name});
    const CgPointQM *point = m_context.points.FindPoint(m_controller.entry.point.name);
    if (!point)
        return EndDialog(Cancel);
    m_controller.takePlace(point->NewPnt());
    showMeasuredHeight();
    showPlace();
}
