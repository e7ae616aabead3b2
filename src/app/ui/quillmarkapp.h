#pragma once

#include "kit/device/devicefolders.h"
#include "kit/device/eventsounds.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "uikit/ui/kitservices.h"

#include <memory>

class RangefinderLink;
class Shell;

/// The program: the shell with all subjects installed. Tools and dialogs receive the objects that they use; none of
/// them uses this class.
class CQuillmarkApp : public QObject, public KitServices {
    Q_OBJECT

public:
    explicit CQuillmarkApp(const DeviceFolders &folders);
    ~CQuillmarkApp() override;

    Workbench &bench() const;
    CMainFrame &frame() const { return bench().frame; }

    /// Shows notices and a tip, and then the list of projects until a project is open. If the surveyor leaves the list
    /// without one, the program ends.
    void RunStartWorkflow();

    // KitServices: functions of the program for windows and lower layers
    CQMBaseMainFrame &GetMainFrame() override;
    bool FindShortcut(KeyId action, int key) const override;
    bool HasMenuKeys() const override { return m_settings->display.menuShortcuts; }
    QString GetProjectsFolder() const override { return m_settings->program.projectsFolder; }
    QString GetExchangeFolder() const override { return m_settings->program.exchangeFolder; }
    void SetExchangeFolder(const QString &folder) override;
    int GetInputSources() const override;
    QString ShowCalculator(const QString &text, int flag) override;
    std::optional<QString> EnterNewPoint(const QString &name) override;
    std::optional<QString> StoreDesignPoint(const QString &name, const QString &title) override;
    bool CannotReadInstrument() const override { return !m_shell; }
    QString GetInstrumentWaitText() const override;
    void SetInstrumentReceiver(QObject *edit) override;
    std::optional<QString> GetInstrumentReadingText() override;
    void ShowAboutBox() override;
    void ShowErrorBox(const QString &message) override;
    void PlaySoundEvent(int event) override { m_sounds.play(event); }
    Battery GetBatteryState() override;
    bool IsKeyPadEnabled() const override
    {
        return m_settings->display.inputPanel == ProgramSettings::Display::ownKeyPad;
    }
    int GetTapMode() const override { return m_settings->display.extendedEdit; }
    int GetDisplayOption() const override { return m_settings->program.viewDebug; }
    void TraceText(const QString &text) override;

private:
    RangefinderLink *rangefinder() const;

    LiveSettings m_settings;
    EventSounds m_sounds;
    std::unique_ptr<Shell> m_shell;
};
