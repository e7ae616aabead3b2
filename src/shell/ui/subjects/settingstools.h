#pragma once

#include "shell/settings/settingssheet.h"

struct Workbench;

/// The windows of settings and keys, what the display settings do, and the help for the bars. It is installed first.
void installSettingsTools(Workbench &bench);

/// True when the settings were changed; they are saved and in force then.
bool ShowSettingsDlg(Workbench &bench, SettingsPage page);

/// Lets a subject have its say on rows, each time before the dialog opens. A value that is simply saved needs none of
/// this: read it from the settings where it is used.
///     bindSettings(bench, [this](SettingsSheet &sheet) {
///         sheet.row(text::SettingRobotic).isShown = [this] { return !isDistanceMeter(); };
///     });
void bindSettings(Workbench &bench, std::function<void(SettingsSheet &)> bind);

void ShowAdminDlg(Workbench &bench);
