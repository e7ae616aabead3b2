#include "survey/methods/ui/linemethoddlg.h"

#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/jobstate.h"
#include "job/notes/sightnote.h"
#include "job/raw/rawwriter.h"
#include "mapview/ndcview.h"
#include "shell/ui/workbench.h"
#include "survey/methods/ui/modes.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_methods.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QLabel>

LineMethodDlg::LineMethodDlg(CSetupManager &manager, LineShots &shots, const Texts &texts)
    : MethodPage(manager),
      m_shots(shots),
      m_texts(texts),
      m_rows({{}, CLoadStr(text::ShotCircle), CLoadStr(text::ShotZenith), CLoadStr(text::ShotSlope),
          CLoadStr(text::ShotTarget), CLoadStr(text::ShotHeight)}),
      m_grid(new GridView(&m_rows))
{
    SetTitle(CLoadStr(texts.title));
    SetHelpPage(QLatin1String(texts.helpPage));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::MethodMeasure), QStringLiteral("total-station"));
    SetExtraButton(CLoadStr(text::MethodStore), QStringLiteral("check-lg"));
    SetDoneButton();
    // The gap leaves room for a scroll bar.
    m_grid->setFixedHeight((slotCount() + 1) * Theme::current().rowHeight() + Theme::gap);
    form()->addWidget(m_grid);
    m_note = form()->addNote({});
    connect(m_grid, &GridView::rowSelected, this, [this](int row) {
        if (row >= 0)
            m_shots.current = row;
    });
}

QString LineMethodDlg::nextShot() const
{
    return CLoadStr(text::LineMeasure).arg(CLoadStr(m_texts.slotNames[std::size_t(m_shots.current)]));
}

MeasuredLine LineMethodDlg::line(int number) const { return {placeOf(2 * number), placeOf(2 * number + 1)}; }

PntXYZ LineMethodDlg::placeOf(int slot) const { return m_shots.placeOf(slot, reductionRules(m_manager.bench().job)); }

bool LineMethodDlg::isComplete() const
{
    return std::all_of(m_shots.all.begin(), m_shots.all.begin() + slotCount(),
        [](const LineShots::Slot &slot) { return slot.shot.has_value(); });
}

void LineMethodDlg::RefreshGrid()
{
    const CSurveyUtility &units = m_manager.bench().units;
    QList<RowModel::Row> rows;
    for (const int name : m_texts.slotNames) {
        const LineShots::Slot &slot = m_shots.all[std::size_t(rows.size())];
        QStringList texts{CLoadStr(name)};
        if (const auto &shot = slot.shot)
            texts << units.FormatAngle(shot->horizontal) << units.FormatAngle(shot->zenith)
                  << units.FormatDistance(shot->slope) << units.FormatDistance(shot->targetHeight)
                  << units.FormatDistance(slot.instrumentHeight);
        rows << RowModel::Row{texts};
    }
    const int current = m_shots.current;
    m_rows.setRows(rows);
    m_grid->fitColumns();
    m_grid->selectRow(current);
    showNote();
    setPrimaryButton(isComplete() ? extraButton() : okButton());
    extraButton()->setEnabled(isComplete());
    emit m_manager.instruments().changed(); // the unstored shots have changed
}

void LineMethodDlg::showNote()
{
    const QString lines = isComplete() ? withSpacedUnits(describeLines()) : QString();
    m_note->setText(lines);
    form()->setShown(m_note, !lines.isEmpty());
}

void LineMethodDlg::ShowLineGraphics()
{
    Workbench &bench = m_manager.bench();
    const scene::Key sketch = openMethodSketch(bench);
    for (int number = 0; number < lineCount(); ++number) {
        const MeasuredLine ends = line(number);
        for (const PntXYZ &end : {ends.first, ends.second})
            bench.model.MarkPosition(sketch, end, Mark::Start);
        bench.model.InsertSketchLine(sketch, ends.first, ends.second, {.pattern = scene::LinePattern::Dashed});
    }
    bench.map.UpdateSafe();
}

void LineMethodDlg::OnOK()
{
    if (!takeFields())
        return;
    ShowLineGraphics();
    CXGDialog::OnOK();
}

void LineMethodDlg::OnCommand(int command) { command == Extra ? OnStore() : CXGDialog::OnCommand(command); }

void LineMethodDlg::OnStore()
{
    if (!takeFields() || !isComplete())
        return;
    std::optional<PntXYZ> place = solve();
    if (!place)
        return CPrompt(title()).ShowNotice(CLoadStr(m_texts.failure));
    const QString station = m_manager.bench().job.orientation.GetOccupiedPoint().value_or(Pnt()).name;
    const auto writeRecords = [this](RawWriter &records, const Pnt &point, const Reading &, bool) {
        writeComments(records);
        writeSight(records, point);
        records.WriteStorePoint(point);
    };
    const StoreOptions options{
        .origin = PointOrigin::computedDetail({station, m_shots.thirdPoint}), .writeRecords = writeRecords};
    if (!m_manager.StoreMeasuredPoint({.place = *place}, options))
        return;
    m_shots = {};
    showFields();
    RefreshGrid();
}

/// Writes the sight to the point, so that recomputing moves the point like a shot. This is only possible if all sights
/// belong to the current set-up. If their target heights differ, the sight leads to the point itself.
void LineMethodDlg::writeSight(RawWriter &records, const Pnt &point) const
{
    JobState &job = m_manager.bench().job;
    const auto station = job.orientation.GetOccupiedPoint();
    bool isOfSetup = station && isAtPlace(*station, m_shots.station);
    double targetHeight = m_shots.all[0].shot.value_or(Shot()).targetHeight;
    for (const auto &[shot, instrumentHeight, azimuth] : std::span(m_shots.all).first(std::size_t(slotCount()))) {
        isOfSetup = isOfSetup && shot && instrumentHeight == job.orientation.instrumentHeight;
        if (shot && isDefined(shot->slope) && shot->targetHeight != targetHeight)
            targetHeight = 0;
    }
    if (!isOfSetup)
        return;
    if (const auto shot = observationOf(point, targetHeight, job.orientation, reductionRules(job))) {
        records.WriteHeights(job.orientation.instrumentHeight, targetHeight);
        writeSightNote(records, point.name, *shot);
    }
}

QString LineMethodDlg::labelInRecords(int slot) const { return QStringLiteral("Pnt %1 of Line").arg(slot + 1); }

void LineMethodDlg::writeComments(RawWriter &records) const
{
    records.WriteLine(CLoadStr(m_texts.note));
    for (int number = 0; number < slotCount(); ++number) {
        const LineShots::Slot &slot = m_shots.all[std::size_t(number)];
        if (!slot.shot)
            continue;
        const Shot &shot = *slot.shot;
        const QString sight = QString::asprintf("HI%.3f,HR%.3f,AR%s,ZE%s", slot.instrumentHeight, shot.targetHeight,
            qPrintable(records.FormatAngle(shot.horizontal)), qPrintable(records.FormatAngle(shot.zenith)));
        records.WriteLine(isDefined(shot.slope)
                ? sight + QString::asprintf(",SD%.4f,--", shot.slope) + labelInRecords(number)
                : sight + QStringLiteral(",--Angle Offset"));
    }
    writeOwnComments(records);
}
