#include "exchange/ui/importxyz.h"

#include "coding/ui/featuredlg.h"
#include "exchange/fileunit.h"
#include "exchange/outcome.h"
#include "exchange/ui/axesquestion.h"
#include "exchange/ui/pointlayouts.h"
#include "foundation/somenames.h"
#include "foundation/writtennumbers.h"
#include "job/jobstate.h"
#include "job/points/pointreport.h"
#include "job/points/pointstore.h"
#include "job/points/pointwords.h"
#include "points/ui/storedialogs.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "project/ui/recomputednotice.h"
#include "text_answers.h"
#include "text_coordsys.h"
#include "text_exchange.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/patientprogress.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/valuecard.h"
#include "units/coordinateorder.h"

#include <QFileInfo>
#include <QLabel>

namespace {

constexpr int wholeFile = 1000;
// Lists have all kinds of endings; these belong to other files that lie beside them.
const QString listPatterns = QStringLiteral(
    "*.*,!*.byn,!*.bin,!*.gtx,!*.csmap,!*.dxf,!*.dwg,!*.xml,!*.jpg,!*.jpeg,!*.jgw,!*.tif,!*.tfw,!*.png,"
    "!*.pdf,!*.svg,!*.shp,!*.shx,!*.dbf,!*.prj,!*.cpg,!*.nvb,!*.tpl,!*.pattern,!*.fea,!*.raw,!*.ini");

} // namespace

CDlgImportXYZ::CDlgImportXYZ(PointDesk &desk, ListHabits &habits, QWidget *parent)
    : CXGDialog(parent),
      m_desk(desk),
      m_habits(habits),
      m_positions(desk.positions()),
      m_import(desk.points, desk.job, m_positions.get())
{
    m_import.hasAttributes
        = [&desk](const QString &point) { return desk.coding.attributes().inWords(point).has_value(); };
    SetTitle(CLoadStr(text::ImportTitle));
    SetHelpPage(QStringLiteral("ascii_coordinate_file_import.htm"));
    SetOkButton(CLoadStr(text::ImportButton), QStringLiteral("box-arrow-in-down"));
    makeFields();
    showPlan();
}

void CDlgImportXYZ::makeFields()
{
    m_file = form()->addText(CLoadStr(text::ImportFile), CLoadStr(text::ImportNoFile));
    m_file->SetReadOnly(true);
    auto *browse = new CBtn(CLoadStr(text::ImportBrowse), QStringLiteral("folder2-open"));
    browse->setFixedHeight(Theme::current().rowHeight());
    form()->addWidget(browse, true);
    setFirstField(browse);
    connect(browse, &CBtn::clicked, this, &CDlgImportXYZ::chooseFile);

    m_order = form()->addCombo(CLoadStr(text::ImportOrder),
        {CLoadStr(text::ImportNorthingFirst), CLoadStr(text::ImportEastingFirst)},
        m_habits.ofProject.orderIn.value_or(
            m_habits.ofProject.orderOut.value_or(m_desk.job.units.coordinateOrder != 1)));
    m_chosenOrder = m_order->currentIndex();
    connect(m_order, &QComboBox::activated, this, [this](int order) { m_chosenOrder = order; });
    m_orderNote = form()->addWarning({});
    m_unit = form()->addCombo(CLoadStr(text::FileUnit));
    for (const auto &[length, name] : unitsOfFiles())
        m_unit->AddItem(name, length);
    m_chosenUnit = CSurveyUtility::GetUnitCode(m_desk.job.units.GetDistanceUnits());
    m_unit->SelectData(m_chosenUnit);
    connect(m_unit, &QComboBox::activated, this, [this] { m_chosenUnit = m_unit->GetSelectedData(); });
    // Beside order and unit, where a wrong one shows.
    m_firstHeading = form()->addHeading(CLoadStr(text::ImportFirstPoint));
    m_first = form()->addValues({{}, {}, {}, {}, {}});
    m_counts = form()->addValues({{}, {}, {}});
    m_remark = form()->addNote({});
    m_format = form()->addCombo(CLoadStr(text::ImportFormat));
    for (int i = 0; i < readablePointLayouts; ++i)
        m_format->addItem(CLoadStr(pointLayouts[i].name));
    m_format->setCurrentIndex(usualPointLayout);
    m_separator = form()->addCombo(
        CLoadStr(text::ImportSeparator), {CLoadStr(text::ImportCommas), CLoadStr(text::ImportBlanks)});
    m_replaces = form()->addSwitch(CLoadStr(text::ImportReplaces));
    m_role = form()->addCombo(CLoadStr(text::ImportRole));
    const PointWords words(m_desk.job.units);
    for (const int role : {1, 2, 3, 8, 4, 5, 6, 7})
        m_role->AddItem(words.role(role), role);
    m_role->SelectData(EnumSurveyRoleType::userEnteredPoint);
    m_writesRecords = form()->addSwitch(CLoadStr(text::ImportWritesRecords), true);
    for (CComboEx *combo : {m_format, m_order, m_unit, m_separator})
        connect(combo, &QComboBox::activated, this, [this] {
            m_isOrderByPlace = m_hasOtherSigns = false;
            makePlan();
        });
    connect(m_order, &QComboBox::activated, this, [this] {
        m_hasLetters = false;
        showPlan();
    });
    connect(m_replaces, &SwitchBtn::clicked, this, &CDlgImportXYZ::makePlan);
}

void CDlgImportXYZ::chooseFile()
{
    CFileBrowse browser;
    browser.SetTitle(title());
    browser.SetOptions(CFileBrowse::Open | CFileBrowse::CanView);
    browser.SetPattern(listPatterns);
    browser.SetExchangeFolder(m_desk.folder);
    if (browser.DoModal() == Ok)
        openFile(browser.GetPathName());
}

bool CDlgImportXYZ::openFile(const QString &path)
{
    const auto failure = m_import.open(path);
    m_lostZeros.clear();
    m_isOpen = !failure;
    m_file->setText(failure ? CLoadStr(text::ImportNoFile) : QFileInfo(path).fileName());
    if (failure) {
        showPlan();
        CPrompt(title()).ShowMessage(failure->text);
        return false;
    }
    const CoordinateLayout likely = m_import.likelyLayout();
    const auto layout = std::ranges::find_if(pointLayouts, [&likely](const PointLayout &offered) {
        return offered.line == likely.line && offered.hasHeadings == likely.hasHeadings;
    });
    m_format->setCurrentIndex(int(layout - std::begin(pointLayouts)));
    m_separator->setCurrentIndex(likely.separator == ' ');
    takeHeadings();
    m_isOrderByPlace = m_hasOtherSigns = false;
    makePlan();
    const auto better = m_plan.betterReading();
    m_isOrderByNames = better.has_value();
    if (m_plan.isNumberedAnew
        && (m_import.headings().isNorthingFirst || better->points < qint64(m_plan.elsewhere.size())
            || CPrompt(title()).AskYesNo(CLoadStr(text::ImportFitsBothWays), 1, {}, CLoadStr(text::ImportOtherNumbers),
                   CLoadStr(text::ImportOtherOrder))
                == 1))
        return true;
    if (!better && !liesOnlyTheOtherWayRound(m_plan.area))
        return true;
    if (!better || better->isExchanged)
        m_order->setCurrentIndex(!m_order->currentIndex());
    if (better)
        m_unit->SelectData(better->unit);
    m_isOrderByPlace = true;
    makePlan();
    return true;
}

void CDlgImportXYZ::takeHeadings()
{
    const ListHeadings told = m_import.headings();
    m_order->setCurrentIndex(told.isNorthingFirst ? !*told.isNorthingFirst : m_chosenOrder);
    m_hasLetters = told.areLetters;
    m_elevationUnit = told.elevationUnit;
    int length = told.unit == ListHeadings::Metres ? unit::Metre
        : told.unit == ListHeadings::UsFeet        ? unit::UsFoot
                                                   : m_chosenUnit;
    DialogQuestions questions;
    if (told.unit == ListHeadings::Feet && length == unit::Metre)
        length = askWhichFeet(questions, title());
    m_unit->SelectData(length);
}

bool CDlgImportXYZ::haveElevationsOther() const
{
    const bool areInMetres = m_unit->GetSelectedData() == unit::Metre;
    return m_isOpen && m_elevationUnit && areInMetres != (m_elevationUnit == ListHeadings::Metres);
}

bool CDlgImportXYZ::isOrderOpen() const
{
    const scene::Box turned = FileAxes{.isExchanged = true}.inProject(m_plan.area);
    return m_isOpen && m_plan.points > 0 && m_hasLetters && m_desk.coordSys.doubtAbout(turned).isEmpty();
}

bool CDlgImportXYZ::liesOnlyTheOtherWayRound(const scene::Box &area) const
{
    const scene::Box turned = FileAxes{.isExchanged = true}.inProject(area);
    const ProjectCoordSys &system = m_desk.coordSys;
    if (m_plan.isNearerExchanged() && !m_import.headings().isNorthingFirst)
        return true;
    if (system.doubtAbout(area).isEmpty())
        return false;
    return system.doubtAbout(turned).isEmpty() ? m_desk.points.GetCount() > 0
                                               : !system.fitsWithOtherSigns(area) && system.fitsWithOtherSigns(turned);
}

ImportOptions CDlgImportXYZ::options() const
{
    ImportOptions options;
    const PointLayout &layout = pointLayouts[m_format->currentIndex()];
    options.layout = {.line = layout.line,
        .hasHeadings = layout.hasHeadings,
        .separator = m_separator->currentIndex() == 1 ? ' ' : ',',
        .isNorthingFirst = m_order->currentIndex() == 0,
        .lengthFactor = m_desk.job.units.ConvertDistance(1, m_unit->GetSelectedData(), unit::Display),
        .hasOtherSigns = m_hasOtherSigns,
        .zoneInEasting = m_zoneInEasting};
    options.role = m_role->GetSelectedData();
    options.replaces = m_replaces->isChecked();
    options.lostZeros = m_lostZeros;
    options.writesRecords = m_writesRecords->isChecked();
    return options;
}

void CDlgImportXYZ::makePlan()
{
    if (m_isOpen) {
        PatientProgress progress(title(), CLoadStr(text::ImportLooking), wholeFile, this);
        m_zoneInEasting = 0;
        m_plan = m_import.plan(options(), std::ref(progress));
        m_zoneInEasting = m_desk.coordSys.zoneInEasting(m_plan.area);
        if (m_zoneInEasting != 0)
            m_plan = m_import.plan(options(), std::ref(progress));
    }
    showPlan();
}

void CDlgImportXYZ::showPlan()
{
    QString warning = m_isOpen ? m_desk.coordSys.warningAbout(m_plan.area) : QString();
    if (m_isOpen && m_desk.coordSys.axesThatFit(m_plan.area))
        warning += CLoadStr(text::ImportOffersSigns);
    m_orderNote->setText(!warning.isEmpty() ? warning
            : m_zoneInEasting != 0          ? CLoadStr(text::ImportZoneTaken)
            : haveElevationsOther()         ? CLoadStr(text::ImportElevationUnit)
            : m_hasOtherSigns               ? CLoadStr(text::ImportSignsChanged)
            : m_isOrderByPlace ? CLoadStr(m_isOrderByNames ? text::ImportOrderByNames : text::ImportOrderByPlace)
            : isOrderOpen()    ? CLoadStr(text::ImportOrderOpen)
                               : QString());
    form()->setShown(m_orderNote, !m_orderNote->text().isEmpty());
    form()->setShown(m_counts, m_isOpen);
    form()->setShown(m_remark, m_isOpen);
    okButton()->setEnabled(m_isOpen && !m_plan.isCancelled && m_plan.points > 0);
    if (m_isOpen) {
        m_counts->setRows({{CLoadStr(text::ImportPoints), withThousands(m_plan.points)},
            {CLoadStr(m_replaces->isChecked() ? text::ImportReplaced : text::ImportKept),
                withThousands(m_plan.existing + m_plan.repeated)},
            {CLoadStr(text::ImportLeftOut), withThousands(m_plan.refused)}});
        const bool isCutOff = m_import.seemsCutOff();
        QStringList remarks;
        if (m_plan.isCancelled)
            remarks << CLoadStr(text::ImportNotLookedThrough);
        else if (!m_plan.problems.empty())
            remarks << CLoadStr(text::ImportLineProblem).arg(m_plan.problems[0].line).arg(m_plan.problems[0].text);
        else if (!isCutOff)
            remarks << CLoadStr(text::ImportAllGood);
        if (isCutOff)
            remarks << CLoadStr(text::ImportSeemsCutOff);
        if (m_plan.points + m_plan.existing == 0)
            remarks << CLoadStr(text::ImportColumns);
        m_remark->setText(remarks.join(u'\n'));
    }
    showFirstPoint();
}

/// Exchanged coordinates show here before they are in the project.
void CDlgImportXYZ::showFirstPoint()
{
    const bool isShown = m_isOpen && !m_plan.firstPoints.empty();
    form()->setShown(m_firstHeading, isShown);
    form()->setShown(m_first, isShown);
    if (!isShown)
        return;
    const Pnt &point = m_plan.firstPoints.front();
    const CSurveyUtility &units = m_desk.job.units;
    QVector<ValueCard::Row> rows{{CLoadStr(text::FieldName), point.name}};
    for (int which = 0; which < 3; ++which) {
        const ShownLength shown = shownLength(coordinateOf(point, which, units), units);
        rows.append(
            {units.GetCoordinateLabel(which), shown.number.isEmpty() ? CLoadStr(text::ImportMissing) : shown.number,
                shown.number.isEmpty() ? QString() : shown.unit});
    }
    rows.append({CLoadStr(text::FieldCode), point.code});
    m_first->setRows(rows);
}

qint64 CDlgImportXYZ::askAboutLines()
{
    for (const ImportPlan::Problem &problem : m_plan.problems) {
        CPrompt box(CLoadStr(text::ImportLineTitle));
        const QString question = CLoadStr(text::ImportLineQuestion).arg(problem.line).arg(problem.text);
        const bool goesOn = box.AskYesNo(question, 1, CLoadStr(text::ImportAskNoMore), CLoadStr(text::ImportGoOn),
                                CLoadStr(text::ImportEndHere))
            == 1;
        if (!goesOn)
            return problem.line;
        if (box.isChecked())
            break;
    }
    return 0;
}

void CDlgImportXYZ::askWhatStays(ImportOptions &options)
{
    const auto ask = [&](const QStringList &names, const QString &question, int replace, int keep) {
        if (CPrompt(title()).AskYesNo(question, 0, {}, CLoadStr(replace), CLoadStr(keep)) == 1)
            return;
        for (const QString &name : names) {
            options.kept.insert(name);
            m_plan.newCodes.remove(name);
        }
    };
    if (!m_plan.ambiguous.isEmpty())
        ask(m_plan.ambiguous, CLoadStr(text::ImportAmbiguous).arg(shortList(m_plan.ambiguous)), text::AnswerUseAnyway,
            text::AnswerLeaveOut);
    auto [putBack, merged, earlier, moves, added, marks] = m_import.findPutBack(m_plan, options);
    if (!m_plan.measured.isEmpty()) {
        QStringList keepCode = m_plan.measured; // the others are asked about with their new codes
        keepCode.removeIf([this](const QString &name) { return m_plan.newCodes.contains(name); });
        QString attributes = m_desk.coding.attributes().remarkOnStaying(keepCode);
        if (!attributes.isEmpty())
            attributes += QStringLiteral("\n\n");
        ask(m_plan.measured, CLoadStr(text::ImportOverMeasured).arg(shortList(m_plan.measured), attributes),
            text::AnswerReplace, text::AnswerKeep);
    }
    const auto isKept = [&options](const auto &name) { return options.kept.contains(name); };
    putBack.removeIf(isKept);
    earlier.removeIf(isKept);
    merged.removeIf([&](const auto &point) { return isKept(point.key()); });
    if (putBack.isEmpty())
        return;
    const QHash<QString, QString> newCodes = m_plan.newCodes;
    const bool isInPart = !merged.isEmpty() || !added.isEmpty();
    QString question = CLoadStr(isInPart ? text::ImportPutsBackInPart : text::ImportPutsBack).arg(shortList(putBack));
    if (isInPart && !earlier.isEmpty())
        question += QStringLiteral("\n\n") + CLoadStr(text::ImportOfEarlierList).arg(shortList(earlier));
    ask(putBack, question, text::AnswerUseAnyway, text::AnswerLeaveOut);
    const auto isAsInFile = [&options](const auto &point) { return !options.kept.remove(point.key()); };
    merged.removeIf(isAsInFile);
    added.removeIf(isAsInFile);
    for (const auto &[name, point] : merged.asKeyValueRange()) {
        if (newCodes.contains(name) && newCodes[name] == point.code)
            m_plan.newCodes.insert(name, point.code);
    }
    options.merged = merged;
    options.added = added;
    options.marks = marks;
}

bool CDlgImportXYZ::isAreaSettled()
{
    const auto axes = askForAxes(m_desk.coordSys, title(), m_plan.area);
    if (axes && *axes != FileAxes()) {
        if (axes->isExchanged)
            m_order->setCurrentIndex(m_chosenOrder = !m_order->currentIndex());
        m_hasOtherSigns = m_hasOtherSigns != axes->hasOtherSigns;
        makePlan();
    }
    if (!axes || m_plan.isCancelled)
        return false;
    const double off = m_plan.metresOff();
    return off == 0
        || CPrompt(title()).AskYesNo(CLoadStr(text::ImportOffPositions).arg(off, 0, 'f', off < 10 ? 1 : 0), 0, {},
               CLoadStr(text::AnswerUseAnyway), CLoadStr(text::AnswerCancel))
        == 1;
}

void CDlgImportXYZ::OnOK()
{
    if (!isAreaSettled())
        return;
    askForZeros();
    if (!giveWay())
        return;
    const qint64 upToLine = askAboutLines();
    m_renumbering = {};
    ImportOptions chosen = options();
    DialogQuestions questions;
    chosen.isZeroMissing = m_plan.heights.areMissing(questions, title());
    askWhatStays(chosen);
    if (upToLine || takeNames(chosen))
        ImportFile(upToLine, chosen);
    else
        takeNamesBack();
}

std::optional<Failure> CDlgImportXYZ::rename(const QHash<QString, QString> &names)
{
    if (auto failure = m_desk.points.RenumberPoints(names))
        return failure;
    QHash<QString, QString> before;
    for (const auto &[name, first] : m_namesBefore.asKeyValueRange())
        if (!names.contains(name))
            before.insert(name, first);
    for (const auto &[name, now] : names.asKeyValueRange())
        before.insert(now, m_namesBefore.value(name, name));
    before.removeIf([](const auto &name) { return name.key() == *name; });
    m_namesBefore = before;
    return std::nullopt;
}

bool CDlgImportXYZ::giveWay()
{
    m_namesBefore.clear();
    const QHash<QString, QString> names = m_import.findInTheWay(m_plan, options());
    QStringList entries;
    for (const auto &[before, now] : names.asKeyValueRange())
        entries << CLoadStr(text::ImportRenumberedEntry).arg(before, now);
    sortNames(entries);
    if (names.isEmpty()
        || CPrompt(title()).AskYesNo(CLoadStr(text::ImportInTheWay).arg(shortList(entries, mostToDo)), 1, {},
               CLoadStr(text::ImportOtherPoints), CLoadStr(text::ImportSamePoints))
            != 1)
        return true;
    if (const auto failure = rename(names)) {
        CPrompt(title()).ShowMessage(failure->text);
        return false;
    }
    makePlan();
    return true;
}

void CDlgImportXYZ::takeNamesBack()
{
    if (m_namesBefore.isEmpty())
        return;
    if (const auto failure = m_desk.points.RenumberPoints(std::exchange(m_namesBefore, {})))
        CPrompt(title()).ShowMessage(failure->text);
    makePlan();
}

/// The surveyor hears of them first: all that the list changes is told with its names.
bool CDlgImportXYZ::takeNames(const ImportOptions &chosen)
{
    m_renumbering = m_import.findRenumbered(m_plan, chosen);
    const QHash<QString, QString> &names = m_renumbering.names;
    QStringList entries, dropped;
    for (const auto &[before, now] : names.asKeyValueRange())
        (std::ranges::count(m_renumbering.dropped, now, &Renumbering::Corner::name) ? dropped : entries)
            << CLoadStr(text::ImportRenumberedEntry).arg(before, now);
    sortNames(entries);
    sortNames(dropped);
    QString told = CLoadStr(text::ImportRenumbered).arg(shortList(entries, mostToDo));
    if (!dropped.isEmpty())
        told += QStringLiteral("\n\n") + CLoadStr(text::ImportDropped).arg(shortList(dropped, mostToDo));
    const auto failure = rename(names);
    if (failure || !names.isEmpty())
        CPrompt(title()).ShowMessage(failure ? failure->text : told);
    return !failure;
}

/// Spreadsheets make numbers of names such as 007.
void CDlgImportXYZ::askForZeros()
{
    const QStringList names = m_plan.nearlyNamed;
    if (!m_replaces->isChecked() || names.isEmpty()
        || CPrompt(title()).AskYesNo(CLoadStr(text::ImportLostZeros).arg(shortList(names)), 1, {},
               CLoadStr(text::ImportSamePoints), CLoadStr(text::ImportOtherPoints))
            != 1)
        return;
    m_lostZeros = {names.begin(), names.end()};
    makePlan();
}

/// What was measured from control that the list has elsewhere follows it.
void CDlgImportXYZ::followMoved(const ImportOptions &options)
{
    std::vector<Pnt> moved;
    for (const QString &name : m_plan.moved.keys()) {
        if (const auto point = options.kept.contains(name) ? std::nullopt : m_desk.points.pointRecord(name))
            moved.push_back(*point);
    }
    if (moved.empty())
        return;
    const auto failure = m_desk.project.correctPlaces(moved);
    if (failure || !m_desk.project.recomputed().text().isEmpty())
        tellRecomputed(m_desk.project, title(), failure);
}

void CDlgImportXYZ::ImportFile(qint64 upToLine, const ImportOptions &chosen)
{
    CoordinateImport::Result result;
    std::optional<Failure> failure;
    CFeatureDB &attributes = m_desk.coding.attributes();
    PrepareAttributes(attributes, m_plan.newCodes);
    {
        PatientProgress progress(title(), CLoadStr(text::ImportStoring), wholeFile, this);
        failure = m_import.run(chosen, result, upToLine, std::ref(progress));
    }
    PrepareAttributes(attributes, {});
    m_stored = result.stored;
    const QStringList inLines
        = failure || result.isCancelled ? QStringList() : m_renumbering.takeLinesAlong(m_desk.coding.figures());
    if (result.isRevision && !failure)
        emit m_desk.listRevised();
    if (failure) {
        CPrompt(title()).ShowMessage(failure->text);
        takeNamesBack();
        return;
    }
    if (!result.isCancelled && !upToLine)
        followMoved(chosen);
    if (std::optional<int> &order = m_habits.ofProject.orderIn; m_stored)
        order = order ? m_chosenOrder : m_order->currentIndex();
    QString ownName = m_desk.nextName.GetNextPointIdString();
    if (!result.lastName.isEmpty())
        m_desk.nextName.SetNextPointIdText(result.lastName);
    const int text = result.isCancelled ? text::ImportCancelled : text::ImportDone;
    QString done = result.stored == 1 && !result.isCancelled ? CLoadStr(text::ImportDoneOne)
                                                             : CLoadStr(text).arg(withThousands(result.stored));
    if (m_plan.refused > 0 && !result.isCancelled && !upToLine) // of many only the first were asked about
        done += u' ' + CLoadStr(text::ImportDoneWithout).arg(withThousands(m_plan.refused));
    if (!inLines.isEmpty())
        done += QStringLiteral("\n\n") + CLoadStr(text::ImportInLines).arg(shortList(inLines));
    // The surveyor's own points may run 1, 2, 3 beside control K1 to K5.
    const QString nextName = m_desk.nextName.GetNextPointIdString();
    if (ownName.isEmpty() || !m_desk.points.MakeUniqueName(ownName) || ownName == nextName)
        CPrompt(title()).ShowNotice(done);
    else if (CPrompt(title()).AskYesNo(
                 done + QStringLiteral("\n\n") + CLoadStr(text::ImportNextName), 1, {}, ownName, nextName)
        == 1)
        m_desk.nextName.SetNextPointIdText(ownName);
    CXGDialog::OnOK();
}
