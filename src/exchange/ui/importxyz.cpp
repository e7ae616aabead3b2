#include "exchange/ui/importxyz.h"

#include "coordsys/projectconverter.h"
#include "coordsys/systemlines.h"
#include "document/points/cgpointqm.h"
#include "exchange/fileunit.h"
#include "exchange/ui/exchangerun.h"
#include "exchange/ui/pointlayouts.h"
#include "foundation/writtennumbers.h"
#include "job/jobstate.h"
#include "job/points/pointreport.h"
#include "job/points/pointstore.h"
#include "job/points/pointwords.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "text_exchange.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/valuecard.h"
#include "units/coordinateorder.h"

#include <QFileInfo>
#include <QLabel>

namespace {

// Lists of points have all kinds of extensions, so all files are offered except those that have the extension of
// another format.
const QString listPatterns = QStringLiteral(
    "*.*,!*.byn,!*.bin,!*.gtx,!*.csmap,!*.dxf,!*.dwg,!*.xml,!*.jpg,!*.jpeg,!*.jgw,!*.tif,!*.tfw,!*.png,"
    "!*.pdf,!*.svg,!*.shp,!*.shx,!*.dbf,!*.prj,!*.cpg,!*.nvb,!*.tpl,!*.pattern,!*.fea,!*.raw,!*.ini");

} // namespace

CDlgImportXYZ::CDlgImportXYZ(PointContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_positions(context.positions()),
      m_import(context.points, context.job, m_positions.get())
{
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
    setPrimaryButton(browse);
    setFirstField(browse);
    connect(browse, &CBtn::clicked, this, &CDlgImportXYZ::chooseFile);

    m_order = form()->addCombo(CLoadStr(text::ImportOrder),
        {CLoadStr(text::ImportNorthingFirst), CLoadStr(text::ImportEastingFirst)},
        m_context.job.units.coordinateOrder != NorthingFirst);
    m_unit = form()->addCombo(CLoadStr(text::FileUnit));
    for (const auto &[length, name] : unitsOfFiles())
        m_unit->AddItem(name, length);
    m_unit->SelectData(CSurveyUtility::GetUnitCode(m_context.job.units.GetDistanceUnits()));
    // The first point is shown beside order and unit, so that a wrong choice is noticed.
    m_firstHeading = form()->addHeading(CLoadStr(text::ImportFirstPoint));
    m_first = form()->addValues({{}, {}, {}, {}, {}});
    const auto system = m_context.coordSys.converter();
    m_middle = form()->addNote(system ? coordinatesText(system->system(), m_context.job.units) : QString());
    m_counts = form()->addValues({{}, {}, {}, {}});
    m_remark = form()->addNote({});
    m_format = form()->addCombo(CLoadStr(text::ImportFormat));
    for (int i = 0; i < readablePointLayouts; ++i)
        m_format->addItem(CLoadStr(pointLayouts[i].name));
    m_format->setCurrentIndex(defaultPointLayout);
    m_separator = form()->addCombo(
        CLoadStr(text::ImportSeparator), {CLoadStr(text::ImportCommas), CLoadStr(text::ImportBlanks)});
    m_replaces = form()->addSwitch(CLoadStr(text::ImportReplaces));
    m_role = form()->addCombo(CLoadStr(text::ImportRole));
    const PointWords words(m_context.job.units);
    for (const int role : {1, 2, 3, 8, 4, 5, 6, 7})
        m_role->AddItem(words.role(role), role);
    m_role->SelectData(EnumSurveyRoleType::userEnteredPoint);
    m_writesRecords = form()->addSwitch(CLoadStr(text::ImportWritesRecords), true);
    for (CComboEx *combo : {m_format, m_order, m_unit, m_separator})
        connect(combo, &QComboBox::activated, this, &CDlgImportXYZ::makePlan);
    connect(m_replaces, &SwitchBtn::clicked, this, &CDlgImportXYZ::makePlan);
}

void CDlgImportXYZ::chooseFile()
{
    CFileBrowse browser;
    browser.SetTitle(title());
    browser.SetOptions(CFileBrowse::Open | CFileBrowse::CanView);
    browser.SetPattern(listPatterns);
    browser.SetExchangeFolder(m_context.folder);
    if (browser.DoModal() == Ok && openFile(browser.GetPathName()))
        setPrimaryButton(okButton());
}

bool CDlgImportXYZ::openFile(const QString &path)
{
    const auto failure = m_import.open(path);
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
    m_order->setCurrentIndex(!likely.isNorthingFirst);
    makePlan();
    return true;
}

ImportOptions CDlgImportXYZ::options() const
{
    ImportOptions options;
    const PointLayout &layout = pointLayouts[m_format->currentIndex()];
    options.layout = {.line = layout.line,
        .hasHeadings = layout.hasHeadings,
        .separator = m_separator->currentIndex() == 1 ? ' ' : ',',
        .isNorthingFirst = m_order->currentIndex() == 0,
        .lengthFactor = m_context.job.units.ConvertDistance(1, m_unit->GetSelectedData(), unit::Display)};
    options.role = m_role->GetSelectedData();
    options.replaces = m_replaces->isChecked();
    options.writesRecords = m_writesRecords->isChecked();
    return options;
}

void CDlgImportXYZ::makePlan()
{
    if (m_isOpen)
        updatePlan(options());
    showPlan();
}

void CDlgImportXYZ::updatePlan(const ImportOptions &options)
{
    DelayedProgress progress(title(), CLoadStr(text::ImportLooking), 100, this);
    m_plan = m_import.plan(options, std::ref(progress));
}

void CDlgImportXYZ::showPlan()
{
    form()->setShown(m_counts, m_isOpen);
    form()->setShown(m_remark, m_isOpen);
    okButton()->setEnabled(m_isOpen && !m_plan.isCancelled && m_plan.points > 0);
    if (m_isOpen) {
        m_counts->setRows({{CLoadStr(text::ImportPoints), withThousands(m_plan.points)},
            {CLoadStr(m_replaces->isChecked() ? text::ImportReplaced : text::ImportKept),
                withThousands(m_plan.existing)},
            {CLoadStr(text::ImportWithoutElevation), withThousands(m_plan.withoutElevation.size())},
            {CLoadStr(text::ImportLeftOut), withThousands(m_plan.refused)}});
        QStringList remarks;
        const QString lastPoint = m_import.pointWithoutLineEnd();
        if (m_plan.isCancelled)
            remarks << CLoadStr(text::ImportNotLookedThrough);
        else if (m_plan.problem)
            remarks << CLoadStr(text::ImportLineProblem).arg(m_plan.problem->line).arg(m_plan.problem->text);
        else if (lastPoint.isEmpty())
            remarks << CLoadStr(text::ImportAllGood);
        if (!lastPoint.isEmpty())
            remarks << CLoadStr(text::ImportNoLineEnd).arg(lastPoint);
        if (const QString western = m_import.firstWesternText(); !western.isEmpty())
            remarks << CLoadStr(text::ImportWesternText).arg(western);
        if (m_plan.measured > 0 && m_replaces->isChecked())
            remarks << CLoadStr(text::ImportOverMeasured).arg(withThousands(m_plan.measured));
        if (m_plan.points + m_plan.existing == 0)
            remarks << CLoadStr(text::ImportColumns);
        m_remark->setText(remarks.join(u'\n'));
    }
    showFirstPoint();
}

/// Shows the first point as it will be stored, so that exchanged coordinates are noticed before the import.
void CDlgImportXYZ::showFirstPoint()
{
    const bool isShown = m_isOpen && m_plan.firstPoint;
    form()->setShown(m_firstHeading, isShown);
    form()->setShown(m_first, isShown);
    form()->setShown(m_middle, isShown && !m_middle->text().isEmpty());
    if (!isShown)
        return;
    const Pnt &point = *m_plan.firstPoint;
    const CSurveyUtility &units = m_context.job.units;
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
    if (!m_plan.problem)
        return 0;
    const auto &[line, problem] = *m_plan.problem;
    QString question = CLoadStr(text::ImportLineQuestion).arg(line).arg(problem);
    if (m_plan.existing > 0 && !m_replaces->isChecked())
        question += u' ' + CLoadStr(text::ImportHowToReplace).arg(m_replaces->text());
    if (m_plan.refused > 1)
        question += u' ' + CLoadStr(text::ImportFurtherLines).arg(withThousands(m_plan.refused - 1));
    const bool goesOn
        = CPrompt(CLoadStr(text::ImportLineTitle)).confirmAction(question, text::ImportGoOn, text::ImportEndHere);
    return goesOn ? 0 : line;
}

/// Moves the points of the project to their places in the file and recomputes what was measured from them.
/// `followedText` receives a text on what has moved with them.
std::optional<Failure> CDlgImportXYZ::correctMoved(QString &followedText)
{
    std::vector<Pnt> moved;
    for (const ImportPlan::Moved &each : std::as_const(m_plan.moved))
        moved.push_back(each.point);
    if (moved.empty() || !m_replaces->isChecked())
        return std::nullopt;
    auto failure = m_context.project.correctPlaces(moved);
    Recomputed followed = m_context.project.recomputed();
    followed.moved.removeIf([this](const QString &name) { return m_plan.moved.contains(name); });
    followedText = followed.text();
    return failure;
}

void CDlgImportXYZ::OnOK()
{
    ImportOptions chosen = options();
    chosen.upToLine = askAboutLines();
    if (chosen.upToLine) // the lines after it do not count
        updatePlan(chosen);
    if (m_plan.isCancelled)
        return showPlan();
    QString followedText;
    auto failure = correctMoved(followedText);
    if (!failure)
        failure = ImportFile(chosen, followedText);
    if (!failure)
        return CXGDialog::OnOK();
    CPrompt(title()).ShowMessage(failure->text);
    makePlan();
}

/// Returns a text such as "100 by 0.300m, 101 by 0.020m (staked already)".
QString CDlgImportXYZ::movedPoints() const
{
    QStringList names = m_plan.moved.keys(), moved;
    sortNames(names);
    for (const QString &name : std::as_const(names)) {
        const ImportPlan::Moved &point = m_plan.moved[name];
        if (point.by == 0) // only the elevation is new
            continue;
        const CgPointQM *stored = m_context.points.FindPoint(name);
        const bool isOpen = stored && stored->GetStakeOrder() > 0 && stored->IsPointStakable(1);
        const int staked = isOpen ? text::ImportMovedToStake : text::ImportMovedStaked;
        const QString text = CLoadStr(point.isStaked ? staked : text::ImportMovedPoint);
        moved << text.arg(name, m_context.job.units.FormatDistance(point.by));
    }
    return shortList(moved);
}

std::optional<Failure> CDlgImportXYZ::ImportFile(const ImportOptions &options, const QString &followedText)
{
    CoordinateImport::Result result;
    std::optional<Failure> failure;
    {
        DelayedProgress progress(title(), CLoadStr(text::ImportStoring), 100, this);
        failure = m_import.run(options, result, std::ref(progress));
    }
    m_stored = result.stored;
    const QString moved = movedPoints();
    const QString movedRemark = moved.isEmpty()
        ? moved
        : CLoadStr(m_replaces->isChecked() ? text::ImportMoved : text::ImportElsewhere).arg(moved);
    if (failure && m_replaces->isChecked() && !moved.isEmpty()) // these points were moved before
        failure->text = QStringList{movedRemark, followedText, CLoadStr(text::ImportRestFailed).arg(failure->text)}
                            .join(u'\n')
                            .replace(u"\n\n"_qs, u"\n"_qs);
    if (failure)
        return failure;
    if (!result.lastName.isEmpty())
        m_context.nextName.SetNextPointIdText(result.lastName);
    const int text = result.isCancelled ? text::ImportCancelled : text::ImportDone;
    ExchangeOutcome outcome{
        .remarks = {CLoadStr(text).arg(withThousands(result.stored)) + u' '
            + CLoadStr(text::ExchangeCoordinates).arg(unitAndSystem(m_context.job, m_unit->GetSelectedData()))}};
    if (m_plan.refused > 0 && !result.isCancelled)
        outcome.remark(CLoadStr(text::ImportDoneWithout).arg(withThousands(m_plan.refused)));
    outcome.remark(remarkOnPoints(text::ExchangeWithoutElevation, m_plan.withoutElevation));
    outcome.remark(movedRemark);
    outcome.remark(followedText);
    showOutcome(title(), outcome);
    return std::nullopt;
}
