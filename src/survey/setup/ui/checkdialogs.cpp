#include "survey/setup/ui/checkdialogs.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/raw/rawlines.h"
#include "job/raw/recordedits.h"
#include "job/replay/rawreplay.h"
#include "points/ui/pointcontext.h"
#include "project/projectsession.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/workbench.h"
#include "survey/setup/setuprecord.h"
#include "text_setup.h"
#include "text_totalstation_ui.h"
#include "text_uikit.h"
#include "totalstation/profile/profilet2.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/limitslist.h"

#include <QLocale>

namespace {

/// Writes the report of a check to the raw data file and, with the time, to the COGO history.
template <class Check, class... Arguments>
void report(Workbench &bench, const Check &check, const Arguments &...arguments)
{
    RawRecords records = bench.project.rawFile().records();
    writeReport(records, check, arguments...);
    if (const auto failure = bench.project.rawFile().Append(records))
        CPrompt(bench.project.place().name).ShowMessage(failure->text);
    QStringList lines;
    for (const QByteArray &line : records.lines().trimmed().split('\n'))
        lines << recordText(line).sliced(2); // without the "--" that marks a comment
    lines.first() += QStringLiteral("  ") + QLocale().toString(bench.job.now(), QLocale::ShortFormat);
    AppendCogoHistory(bench, lines.join(u'\n'));
}

} // namespace

// ---- The backsight

CDlgCheckBs::CDlgCheckBs(Workbench &bench, const Shot &shot, const CProfileT2 &profile)
    : m_bench(bench),
      m_check(checkBacksight(shot, bench.job))
{
    const CSurveyUtility &units = bench.units;
    SetTitle(CLoadStr(text::CheckBsTitle));
    SetHelpPage(QStringLiteral("check_backsight.htm"));
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::Done));
    auto *differences = new LimitsList;
    differences->addRow({CLoadStr(text::CheckBsCircle), {}, units.FormatAngle(m_check.readingDifference),
        LimitsList::stateOf(m_check.readingDifference * 3600, profile.ToleranceHorzAngle)});
    differences->addRow({CLoadStr(text::CheckBsZenith), {}, angleOrNone(m_check.zenithDifference, units),
        LimitsList::stateOf(m_check.zenithDifference * 3600, profile.ToleranceVertAngle)});
    const double tolerance = units.fromMetres(profile.ToleranceDistance);
    const double heightTolerance = elevationTolerance(m_check.measuredDistance, profile.ToleranceVertAngle);
    const auto addLength = [&](DifferenceText::Of what, double length) {
        const DifferenceText words = describeDifference(what, length, units);
        differences->addRow({words.name, {}, words.length,
            LimitsList::stateOf(length, what == DifferenceText::Distance ? tolerance : heightTolerance)});
    };
    const bool hasElevation = isDefined(m_check.elevationDifference());
    addLength(DifferenceText::Distance, -m_check.distanceDifference());
    if (hasElevation)
        addLength(DifferenceText::Elevation, -m_check.elevationDifference());
    addLength(DifferenceText::HeightSinceSetup, m_check.heightDifference);
    form()->addWidget(differences, true);
    QVector<ValueCard::Row> values{{CLoadStr(text::CheckBsSetupCircle), units.FormatAngle(m_check.setup.horizontal)},
        {CLoadStr(text::CheckBsNowCircle), units.FormatAngle(m_check.check.horizontal)},
        {CLoadStr(text::CheckBsSetupZenith), angleOrNone(m_check.setup.zenith, units)},
        {CLoadStr(text::CheckBsNowZenith), angleOrNone(m_check.check.zenith, units)},
        {CLoadStr(text::SetupKnownDistance), lengthOrNone(m_check.knownDistance, units)},
        {CLoadStr(text::SetupMeasuredDistance), lengthOrNone(m_check.measuredDistance, units)}};
    if (hasElevation)
        values += {{CLoadStr(text::CheckBsKnownElevation), units.FormatDistance(m_check.knownElevation)},
            {CLoadStr(text::SummaryElevation), units.FormatDistance(m_check.measuredElevation)}};
    form()->addWidget(new ValueCard(values), true);
    CBtn *button = addButton(CLoadStr(text::CheckBsReorient), QStringLiteral("compass"), Extra + 1);
    connect(button, &CBtn::clicked, this, [this, button] { Reorient(button); });
    setFirstField(okButton());
}

void CDlgCheckBs::Reorient(CBtn *button)
{
    if (const auto failure = reorient(m_check, m_bench.project.rawFile(), m_bench.job))
        return CPrompt(title()).ShowMessage(failure->text);
    m_isReoriented = true;
    button->setText(CLoadStr(text::CheckBsReoriented));
    button->setEnabled(false);
    report(m_bench, m_check, m_bench.units, true);
}

int CDlgCheckBs::DoModal()
{
    const int result = CXGDialog::DoModal();
    if (!m_isReoriented)
        report(m_bench, m_check, m_bench.units, false);
    return result;
}

// ---- A known point

CDlgCheckShot::CDlgCheckShot(Workbench &bench, const ShotCheck &check) : m_bench(bench), m_check(check)
{
    const CSurveyUtility &units = bench.units;
    SetTitle(CLoadStr(text::CheckShotTitle));
    SetSubtitle(check.known.name + QStringLiteral("  ") + check.known.code);
    SetHelpPage(QStringLiteral("check_shot.htm"));
    SetOkButton(CLoadStr(text::CheckShotStore)); // opens the page that stores it
    SetDoneButton();
    setPrimaryButton(cancelButton());
    const DifferenceText inHeight = describeDifference(DifferenceText::Elevation, -check.difference().z, units);
    form()->addValues({{CLoadStr(text::CheckShotDistance), units.FormatDistance(check.distance())},
        {inHeight.name, inHeight.length}});
    QVector<ValueCard::Row> differences, measured;
    for (std::size_t which = 0; which < 3; ++which) {
        const QString label = units.GetCoordinateLabel(int(which));
        differences += {CLoadStr(text::CheckShotDelta).arg(label), coordinateTexts(check.difference(), units)[which]};
        measured += {label, coordinateTexts(check.measured, units)[which]};
    }
    form()->addNote(CLoadStr(text::CheckShotSigns));
    form()->addWidget(new ValueCard(differences), true);
    form()->addWidget(new ValueCard(measured), true);
    if (check.shot)
        form()->addValues({{CLoadStr(text::StationCircleReading), units.FormatAngle(check.shot->horizontal)},
            {CLoadStr(text::StationZenithAngle), units.FormatAngle(check.shot->zenith)},
            {CLoadStr(text::StationSlopeDistance), units.FormatDistance(check.shot->slope)},
            {CLoadStr(text::SetupTargetHeight), units.FormatDistance(check.shot->targetHeight)}});
    setFirstField(cancelButton());
}

int CDlgCheckShot::Run()
{
    const int result = DoModal();
    report(m_bench, m_check, m_bench.units);
    return result;
}

// ---- A benchmark

CDlgShootBm::CDlgShootBm(Workbench &bench, const Shot &shot) : m_bench(bench), m_shot(shot)
{
    SetTitle(CLoadStr(text::BenchmarkTitle));
    SetHelpPage(QStringLiteral("measure_benchmark.htm"));
    SetOkButton(CLoadStr(text::BenchmarkStore));
    m_ways
        = form()->addButtons({{CLoadStr(text::BenchmarkTyped), "keyboard"}, {CLoadStr(text::SetupByPoint), "geo-alt"}});
    m_elevation = addField<DistanceField>(*form(), CLoadStr(text::BenchmarkElevation), bench.units);
    m_point = addField<PointField>(*form(), CLoadStr(text::BenchmarkPoint), bench.units);
    m_targetHeight = addField<DistanceField>(*form(), CLoadStr(text::SetupTargetHeight), bench.units);
    m_instrumentHeight = addField<DistanceField>(*form(), CLoadStr(text::SetupInstrumentHeight), bench.units);
    form()->addWidget(m_result = new ValueCard);
    m_targetHeight->setValue(shot.targetHeight);
    m_instrumentHeight->setValue(bench.job.orientation.instrumentHeight);
    for (CBtn *way : m_ways) {
        way->setCheckable(true);
        connect(way, &CBtn::clicked, this, [this, way] { chooseWay(way == m_ways.last()); });
    }
    for (QLineEdit *field :
        std::initializer_list<QLineEdit *>{m_elevation, m_point, m_targetHeight, m_instrumentHeight})
        connect(field, &QLineEdit::textChanged, this, &CDlgShootBm::Refresh);
    setFirstField(m_elevation);
    chooseWay(false);
}

void CDlgShootBm::chooseWay(bool isPoint)
{
    m_isPoint = isPoint;
    m_ways.first()->setChecked(!isPoint);
    m_ways.last()->setChecked(isPoint);
    form()->setShown(m_elevation, !isPoint);
    form()->setShown(m_point, isPoint);
    Refresh();
}

Benchmark CDlgShootBm::entered() const
{
    Benchmark benchmark{m_shot, m_instrumentHeight->value().value_or(undefined),
        m_isPoint ? m_point->point().value_or(Pnt()).z : m_elevation->value().value_or(undefined)};
    benchmark.shot.targetHeight = m_targetHeight->value().value_or(undefined);
    if (m_isPoint)
        benchmark.point = m_point->point().value_or(Pnt()).name;
    return benchmark;
}

void CDlgShootBm::Refresh()
{
    const CSurveyUtility &units = m_bench.units;
    const auto station = m_bench.job.orientation.GetOccupiedPoint();
    const Benchmark benchmark = entered();
    const double elevation = stationElevation(benchmark, m_bench.job), present = station.value_or(Pnt()).z;
    QVector<ValueCard::Row> rows{{CLoadStr(text::BenchmarkNew), units.FormatDistance(elevation)},
        {CLoadStr(text::BenchmarkPresent), lengthOrNone(present, units)},
        {CLoadStr(text::BenchmarkChange), units.FormatDistance(elevation - present)}};
    if (m_isPoint)
        rows.prepend({CLoadStr(text::BenchmarkOfPoint), lengthOrNone(benchmark.elevation, units)});
    m_result->setRows(rows);
    okButton()->setEnabled(station && isDefined(elevation));
}

void CDlgShootBm::OnOK()
{
    CQuillmarkDoc &project = m_bench.project;
    const auto station = m_bench.job.orientation.GetOccupiedPoint();
    const Benchmark benchmark = entered();
    const double elevation = stationElevation(benchmark, m_bench.job);
    if (!station || !isDefined(elevation)
        || !CPrompt(CLoadStr(text::BenchmarkQuestionTitle))
                .confirmDestructive(
                    CLoadStr(text::BenchmarkQuestion).arg(station->name, m_bench.units.FormatDistance(elevation)),
                    text::BenchmarkLift, text::SetupKeep))
        return;
    RawRecords records = project.rawFile().records();
    writeBenchmark(records, benchmark, m_bench.job);
    if (const auto failure = project.Adjust(records))
        return CPrompt(title()).ShowMessage(failure->text);
    PassingNotice::showText(CLoadStr(text::BenchmarkHolds).arg(station->name, m_bench.units.FormatDistance(elevation)));
    CXGDialog::OnOK();
}
