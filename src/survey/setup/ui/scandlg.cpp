#include "survey/setup/ui/scandlg.h"

#include "coding/topostate.h"
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "project/projectcoding.h"
#include "shell/ui/workbench.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_robot.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/robot/setangledlg.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QLabel>

namespace {

constexpr int pointsBeforeEstimate = 5;
constexpr int maxPollMs = 2000;

const Want scanned{.isForScan = true};

/// Calls `begin` and waits until its operation has ended or the surveyor cancels; windows stay responsive. Returns a
/// failure without a text if cancelled.
std::optional<Failure> await(CProgressWnd &progress, const std::function<void(CompletionHandler)> &begin)
{
    struct Outcome {
        QEventLoop loop;
        bool hasEnded = false;
        std::optional<Failure> failure = Failure();
    };
    const auto outcome = std::make_shared<Outcome>();
    begin([outcome](const std::optional<Failure> &failure) {
        outcome->failure = failure;
        outcome->hasEnded = true;
        outcome->loop.quit();
    });
    QObject::connect(&progress, &CProgressWnd::cancelled, &outcome->loop, &QEventLoop::quit);
    if (!outcome->hasEnded)
        outcome->loop.exec();
    return outcome->failure;
}

QString timeLeft(qint64 elapsedMs, qint64 done, qint64 count)
{
    if (done <= pointsBeforeEstimate)
        return CLoadStr(text::ScanEstimating);
    const auto seconds = qint64(double(elapsedMs) / 1000 / double(done) * double(count - done));
    return CLoadStr(text::ScanRemaining).arg(seconds / 3600).arg(seconds / 60 % 60).arg(seconds % 60);
}

/// Opens the scan from the list of measuring modes, as a command: the present mode stays.
struct ScanTool : MeasureTool {
    explicit ScanTool(CSetupManager &setup) : manager(setup) { }
    ~ScanTool() override { manager.instruments().removeTool(*this); }

    QString caption() const override { return CLoadStr(text::ScanTitle); }
    bool take(const Reading &) override { return false; }
    bool enter() override
    {
        if (manager.CheckSetupComplete(true))
            CT2ScanDlg(manager).DoModal();
        return false;
    }

    CSetupManager &manager;
};

} // namespace

void installScanTool(CSetupManager &manager)
{
    const auto isOffered = [&manager](Instrument &instrument) {
        const t2::ModelRecord &model = manager.station().station().model();
        return isOrientedStation(instrument) && model.IsMotorised() && model.id != t2::model::Nova;
    };
    manager.instruments().addTool(MeasureMode::PointScanning, manager.bench().subjects.make<ScanTool>(manager),
        {.title = CLoadStr(text::ScanTitle), .icon = "grid-3x3", .isOffered = isOffered, .isCommand = true});
}

CT2ScanDlg::CT2ScanDlg(CSetupManager &manager) : m_manager(manager), m_tools(manager.station())
{
    SetTitle(CLoadStr(text::ScanTitle));
    SetHelpPage(QStringLiteral("Point_Scanning.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::ScanStart), QStringLiteral("grid-3x3"));
    SetExtraButton(CLoadStr(text::ScanCorners), QStringLiteral("bounding-box"));
    SetDoneButton();
    m_count = form()->addNote({});
    for (const auto &[label, value] :
        {std::pair<int, double ScanGrid::*>(text::ScanHorizontalStart, &ScanGrid::horizontalStart),
            {text::ScanHorizontalEnd, &ScanGrid::horizontalEnd}, {text::ScanVerticalStart, &ScanGrid::verticalStart},
            {text::ScanVerticalEnd, &ScanGrid::verticalEnd}, {text::ScanStep, &ScanGrid::step}}) {
        auto *field = addField<AngleField>(*form(), CLoadStr(label), manager.bench().units);
        connect(field, &AngleField::textChanged, this, &CT2ScanDlg::OnEditChanged);
        m_fields.emplace_back(field, value);
    }
    m_passesFailures = form()->addSwitch(CLoadStr(text::ScanWithoutAsking));
    UpdateFields();
}

// ---- The window

void CT2ScanDlg::OnEditChanged()
{
    for (const auto &[field, value] : m_fields)
        m_grid.*value = field->value().value_or(undefined);
    m_count->setText(m_grid.isValid() ? CLoadStr(text::ScanCount).arg(m_grid.count()) : CLoadStr(text::ScanNeedsStep));
    okButton()->setEnabled(m_grid.isValid());
}

void CT2ScanDlg::UpdateFields()
{
    const ScanGrid grid = m_grid; // a copy, because each field that changes reads all fields back into m_grid
    for (const auto &[field, value] : m_fields)
        field->setValue(grid.*value);
    OnEditChanged();
}

void CT2ScanDlg::switchLaser(bool on)
{
    if (m_tools.station().model().HasLaserPointer())
        m_tools.wait(title(), [&](T2::Done done) { return m_tools.station().SetLaserPointer(on, done); });
}

void CT2ScanDlg::OnPickCorners()
{
    const auto corner = [this](int request) {
        CPrompt(title()).ShowNotice(CLoadStr(request));
        return readAngles(m_tools);
    };
    switchLaser(true);
    const auto first = corner(text::ScanFirstCorner);
    if (const auto second = first ? corner(text::ScanSecondCorner) : std::nullopt)
        m_grid = {first->horizontal, second->horizontal, second->zenith, first->zenith, m_grid.step};
    else
        CPrompt(title()).ShowMessage(CLoadStr(text::ScanCornerFailed));
    switchLaser(false);
    UpdateFields();
}

// ---- The scan

std::optional<int> CT2ScanDlg::reflectorlessTarget() const
{
    T2 &station = m_tools.station();
    const auto suits = [&](const CTarget &target) {
        return target.GetReflectorKind() == CTarget::Reflectorless && target.suits(station.GetGeoComFamily());
    };
    const std::vector<CTarget> &all = station.targets().all();
    const auto first = std::ranges::find_if(all, suits);
    if (first == all.end() || !station.model().HasReflectorlessEDMMode())
        return std::nullopt;
    const bool isCurrent = suits(*station.GetCurrentTarget(T2::Foresight));
    return isCurrent ? station.GetProfile().CurrentForesightIndex : int(first - all.begin());
}

/// Scans with a reflectorless target. With a prism as the target, its pole height would be subtracted from every
/// scanned point.
void CT2ScanDlg::OnOK()
{
    const auto target = reflectorlessTarget();
    if (!target)
        return CPrompt(title()).ShowMessage(CLoadStr(text::ScanNeedsReflectorless));
    T2 &station = m_tools.station();
    const int before = station.GetProfile().CurrentForesightIndex;
    station.SetSight(T2::Foresight); // not the sight with a temporary target height
    station.SetCurrentTarget(T2::Foresight, *target);
    if (confirm())
        scan();
    station.SetCurrentTarget(T2::Foresight, before);
}

bool CT2ScanDlg::confirm()
{
    m_tools.ChooseEDMMode();
    const QString height = m_manager.bench().units.FormatDistance(m_tools.instrument().targetHeight(Want::Foresight));
    const QString question
        = CLoadStr(text::ScanQuestion).arg(m_grid.count()).arg(m_manager.bench().coding.topo().pointId(), height);
    return CPrompt(title()).confirmAction(question, text::ScanStart, text::AnswerCancel);
}

std::optional<Failure> CT2ScanDlg::scanPoint(const Shot &direction, CProgressWnd &progress)
{
    T2 &station = m_tools.station();
    int turning = 0;
    const auto turn = [&](CompletionHandler ended) {
        turning = station.TurnToAngles(direction.horizontal, direction.zenith, false, [ended](const T2Result &result) {
            ended(result.isGood() ? std::nullopt : std::optional(Failure{result.message}));
        });
    };
    if (auto failure = await(progress, turn)) {
        station.Cancel(turning); // the telescope may still be turning if the surveyor cancelled
        return failure;
    }
    const auto isStored = std::make_shared<bool>(false);
    const auto store = [&manager = m_manager, isStored](const Reading &reading) {
        const StoreOptions options{.origin = PointOrigin::measuredAuxiliary(), .isQuick = true, .isInSeries = true};
        return *isStored = manager.StoreMeasuredPoint(reading, options).has_value();
    };
    const auto failure
        = await(progress, [&](CompletionHandler ended) { m_tools.instrument().measure(scanned, store, ended); });
    m_tools.instrument().cancel();
    return *isStored ? std::nullopt : std::optional(failure.value_or(Failure()));
}

bool CT2ScanDlg::wantsToStop(CProgressWnd &progress)
{
    if (!progress.PeekAndPump())
        return false;
    progress.Hide();
    progress.Clear();
    return CPrompt(title()).confirmAction(CLoadStr(text::ScanStopQuestion), text::ScanStop, text::ScanGoOn);
}

/// Returns whether the instrument has stopped answering. Called after a point has failed: a single command may get
/// lost, but an instrument that is still there answers the next poll.
bool CT2ScanDlg::hasLostInstrument() const
{
    const T2 &station = m_tools.station();
    const auto isInDoubt = [&station] { return station.IsConnected() && station.state().isSilent; };
    if (isInDoubt()) {
        QEventLoop loop;
        connect(&station, &T2::changed, &loop, [&] {
            if (!isInDoubt())
                loop.quit();
        });
        QTimer::singleShot(maxPollMs, &loop, &QEventLoop::quit);
        loop.exec();
    }
    return !station.IsConnected() || station.state().isSilent;
}

void CT2ScanDlg::scan()
{
    const ScanGrid grid = m_grid;
    CProgressWnd progress(this, CLoadStr(text::ScanProgressTitle));
    QElapsedTimer time;
    time.start();
    m_tools.instrument().beginScan();
    bool passesFailures = m_passesFailures->isChecked();
    qint64 done = 0, failures = 0;
    while (done < grid.count()) {
        progress.SetPos(int(100 * done / grid.count()));
        progress.SetText(timeLeft(time.elapsed(), done, grid.count()));
        progress.Show();
        const auto failure = scanPoint(grid.direction(done), progress);
        const bool isCutShort = failure && progress.isCancelled();
        if (wantsToStop(progress))
            return;
        if (isCutShort) // measure this point again
            continue;
        if (failure && hasLostInstrument())
            break;
        ++done;
        failures += failure.has_value();
        if (failure && !passesFailures) {
            progress.Hide();
            const QString question = (failure->text + u' ' + CLoadStr(text::ScanFailureQuestion)).trimmed();
            CPrompt prompt(title());
            prompt.SetOkButton(CLoadStr(text::ScanGoOn));
            prompt.SetCancelButton(CLoadStr(text::ScanKeepTelling));
            prompt.SetExtraButton(CLoadStr(text::ScanStop));
            const int answer = prompt.PromptWithExtraButton(question);
            if (answer == Extra)
                return;
            passesFailures = answer == Ok;
        }
    }
    progress.Hide();
    CPrompt(title()).ShowNotice(CLoadStr(text::ScanEnded).arg(done).arg(failures + grid.count() - done));
}
