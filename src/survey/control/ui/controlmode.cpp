#include "survey/control/ui/controlmode.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/jobstate.h"
#include "job/raw/rawfile.h"
#include "project/projectsession.h"
#include "shell/ui/workbench.h"
#include "survey/setup/checks.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_setup.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QTimer>

void ControlMode::showDialogSoon()
{
    QTimer::singleShot(0, &m_lifetime, [this] {
        if (m_manager.instruments().mode() != m_mode)
            return;
        setTitle({});
        showDialog();
    });
}

MeasureTool::Choice ControlMode::dialogChoice(int caption)
{
    return {CLoadStr(caption), [this] { showDialogSoon(); }};
}

void ControlMode::begin()
{
    m_manager.instruments().SetMeasureMode(m_mode);
    showDialog();
}

void ControlMode::awaitShot(const QString &title)
{
    m_manager.instruments().SetMeasureMode(m_mode);
    setTitle(title);
}

void ControlMode::endMode()
{
    if (m_manager.instruments().mode() == m_mode)
        m_manager.instruments().RestoreMeasureMode();
}

void recordStationElevation(CSetupManager &manager, const Shot &toMark, const Pnt &mark)
{
    Workbench &bench = manager.bench();
    const Benchmark benchmark{onFaceOne(toMark), bench.job.orientation.instrumentHeight, mark.z, mark.name};
    if (!isDefined(stationElevation(benchmark, bench.job)))
        return;
    RawRecords records = bench.project.rawFile().records();
    writeBenchmark(records, benchmark, bench.job);
    if (const auto failure = bench.project.rawFile().Append(records))
        CPrompt(CLoadStr(text::SetupCaption)).ShowMessage(failure->text);
}
