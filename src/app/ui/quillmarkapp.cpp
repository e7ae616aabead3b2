#include "app/ui/quillmarkapp.h"

#include "app/batterytext.h"
#include "app/startlanguage.h"
#include "app/ui/starttipsdlg.h"
#include "app/ui/subjects.h"
#include "app/version.h"
#include "shell/ui/shell.h"
#include "shell/ui/subjects/coordsystools.h"
#include "shell/ui/subjects/pointtools.h"
#include "shell/ui/subjects/projecttools.h"
#include "shell/ui/tools/toolresults.h"
#include "text_app_ui.h"
#include "text_foundation.h"
#include "totalstation/ui/robot/robottools.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QDir>

CQuillmarkApp::CQuillmarkApp(const DeviceFolders &folders)
    : m_settings(QDir(folders.data).filePath(IniStore::defaultFileName))
{
    QStringList notices;
    if (const auto failure = m_settings.load())
        notices << failure->text;
    m_settings->program.versionNumber = programVersion();
    if (const auto failure = startLanguage(folders.data, m_settings->program))
        notices << failure->text;
    if (m_settings->program.projectsFolder.isEmpty())
        m_settings->program.projectsFolder = folders.projects;

    m_shell = std::make_unique<Shell>(m_settings, folders);
    bench().startNotices << notices;
    bench().menu.bind(MenuId::About, [this] { ShowAboutBox(); });
    installSubjects(bench());
}

CQuillmarkApp::~CQuillmarkApp() { m_shell.reset(); }

Workbench &CQuillmarkApp::bench() const { return m_shell->bench(); }

void CQuillmarkApp::RunStartWorkflow()
{
    for (const QString &notice : std::exchange(bench().startNotices, {}))
        ShowErrorBox(notice);
    checkOwnSystems(bench());
    CStartTipsDlg tips(readStartTips(GetHelpFolder() + "StartTips.txt"), m_settings->program.startTips, &frame());
    if (tips.ShowTips() == CXGDialog::Ok)
        m_settings.save();
    if (!ShowProjectStart(bench())) {
        QuitFromStart(bench());
        return;
    }
    bench().model.redrawSwitch().set(true);
    bench().map.UpdateSafe();
}

// The shell's own windows call this while the shell is created or destroyed.
CQMBaseMainFrame &CQuillmarkApp::GetMainFrame() { return m_shell ? frame() : KitServices::GetMainFrame(); }

bool CQuillmarkApp::FindShortcut(KeyId action, int key) const
{
    return m_shell && bench().keys.FindShortcut(action, KeyMap::codeOf(key));
}

void CQuillmarkApp::SetExchangeFolder(const QString &folder)
{
    if (std::exchange(m_settings->program.exchangeFolder, folder) != folder)
        m_settings.save();
}

int CQuillmarkApp::GetInputSources() const
{
    int ways = CEditEx::PointName | CEditEx::FromKeyPadOnLeft | CEditEx::SeedPoint;
    if (m_shell && frame().fieldSources.calculator)
        ways |= CEditEx::FromCalculator;
    if (m_shell && frame().fieldSources.map) {
        ways |= CEditEx::DistanceFromMap | CEditEx::DirectionFromMap | CEditEx::SecondDistanceFromMap
            | CEditEx::SecondDirectionFromMap;
    }
    if (rangefinder() && !rangefinder()->NoRangefinderLink())
        ways |= CEditEx::FromInstrument;
    return ways;
}

RangefinderLink *CQuillmarkApp::rangefinder() const
{
    return m_shell ? bench().subjects.find<RangefinderLink>() : nullptr;
}

QString CQuillmarkApp::GetInstrumentWaitText() const
{
    return rangefinder() ? rangefinder()->GetRangefinderMenuText() : QString();
}

void CQuillmarkApp::SetInstrumentReceiver(QObject *edit)
{
    if (rangefinder())
        rangefinder()->SetRangefinderTarget(qobject_cast<CEditEx *>(edit));
}

std::optional<QString> CQuillmarkApp::GetInstrumentReadingText()
{
    return rangefinder() ? std::optional(rangefinder()->GetRangefinderDistanceText()) : std::nullopt;
}

void CQuillmarkApp::TraceText(const QString &text)
{
    if (auto *tools = m_shell ? bench().subjects.find<TotalStationTools>() : nullptr)
        tools->station().TraceText(text);
}

QString CQuillmarkApp::ShowCalculator(const QString &text, int flag)
{
    return frame().fieldSources.calculator ? frame().fieldSources.calculator(text, flag != 0) : QString();
}

std::optional<QString> CQuillmarkApp::EnterNewPoint(const QString &name) { return ::EnterNewPoint(bench(), name); }
std::optional<QString> CQuillmarkApp::StoreDesignPoint(const QString &name, const QString &title)
{
    return storeDesignPoint(bench(), name, title);
}

void CQuillmarkApp::ShowAboutBox()
{
    CPrompt(CLoadStr(text::MenuAbout)).ShowNotice(CLoadStr(text::AboutText).arg(programVersion()));
}

void CQuillmarkApp::ShowErrorBox(const QString &message) { CPrompt(CLoadStr(text::ProgramName)).ShowMessage(message); }

KitServices::Battery CQuillmarkApp::GetBatteryState()
{
    const ::BatteryState state = batteryState();
    return {state.flag, state.percent == 255 ? -1 : state.percent, batteryText(state)};
}
