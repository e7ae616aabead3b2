#include "survey/methods/ui/modes.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "instrument/readingrecords.h"
#include "job/jobstate.h"
#include "job/raw/rawwriter.h"
#include "mapview/ndcview.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/tools/selectpointbar.h"
#include "shell/ui/workbench.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_methods.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/pagestack.h"

bool PagedMethod::enter()
{
    if (m_manager.CheckSetupComplete(true)) {
        m_manager.instruments().SetMeasureMode(m_mode);
        reset();
        showPage();
    }
    return false;
}

void PagedMethod::leave()
{
    reset();
    setTitle({});
    clearMethodSketch(m_manager.bench());
}

bool PagedMethod::take(const Reading &reading)
{
    SetObservation(reading);
    showPage();
    return true;
}

std::vector<MeasureTool::Choice> PagedMethod::choices()
{
    return {{CLoadStr(text::MethodGoOn), {}}, {CLoadStr(text::MethodShots), [this] { showPage(); }},
        endChoice(text::MethodEnd)};
}

void PagedMethod::showPage()
{
    Instruments &instruments = m_manager.instruments();
    setTitle({});
    const std::optional<QString> next = runPage();
    if (instruments.mode() != m_mode)
        return;
    if (!next)
        return instruments.RestoreMeasureMode();
    setTitle(*next);
    emit instruments.changed();
    m_manager.measureIfQuick();
}

double azimuthOfSight(Workbench &bench, const Shot &sight)
{
    constexpr double anyLength = 1000;
    const Shot level{onFaceOne(sight).horizontal, 90, anyLength, 0};
    const auto end = reduceObservation(level, bench.job.orientation, reductionRules(bench.job));
    return end ? azm(*bench.job.orientation.GetOccupiedPoint(), *end) : undefined;
}

bool storeOffsetShot(CSetupManager &manager, const Shot &shot, const TscStat &how)
{
    JobState &job = manager.bench().job;
    const Reading reading{
        .place = reduceObservation(shot, job.orientation, reductionRules(job)).value_or(PntXYZ()), .shot = shot};
    const bool isAloft = how.method == TscStat::VerticalAngleOffset || how.method == TscStat::VerticalPlane;
    StoreOptions options{.origin = PointOrigin::measured(isAloft ? PointOrigin::AboveGround : PointOrigin::OnGround)};
    if (isAloft)
        options.flags |= PointEntry::HasFixedHeight;
    options.writeRecords = [&](RawWriter &records, const Pnt &point, const Reading &typed, bool isTraverse) {
        if (how.method == TscStat::SideShot)
            records.WriteLine(CLoadStr(text::ManualDistanceNote));
        else
            records.WriteStakeRecords(how);
        writeReading(records, job, point, typed, isTraverse);
    };
    return manager.StoreMeasuredPoint(reading, options).has_value();
}

static const QString methodSketch = QStringLiteral("method");

scene::Key openMethodSketch(Workbench &bench) { return bench.model.OpenSketch(methodSketch); }

void clearMethodSketch(Workbench &bench)
{
    bench.model.DeleteSketch(methodSketch);
    bench.map.UpdateSafe();
}

void pickPointFor(Workbench &bench, PointField &field, const QString &prompt)
{
    bench.frame.pages().hidePages();
    ToolBar::of<CSelectPointToolbar>(bench).start(
        prompt, {}, [&bench, field = QPointer(&field)](const std::optional<QString> &name) {
            if (!field)
                return;
            bench.frame.pages().restorePages();
            if (name)
                field->setText(*name);
        });
}
