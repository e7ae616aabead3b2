#pragma once

#include "shell/settings/settingssheet.h"

struct Workbench;

/// Installs the dialogs for settings and keys, what the display settings change, and the help for the bars. Must be
/// installed before all other subjects.
void installSettingsTools(Workbench &bench);

/// Returns true if the surveyor accepted the settings, which are then in force.
bool ShowSettingsDlg(Workbench &bench, SettingsPage page);

/// Lets a subject adapt rows of the settings dialog, each time before it opens. A value that is only saved does not
/// need this: read it from the settings where it is used.
///     bindSettings(bench, [this](SettingsSheet &sheet) {
///         sheet.row(text::SettingRobotic).isShown = [this] { return !isDistanceMeter(); };
///     });
void bindSettings(Workbench &bench, std::function<void(SettingsSheet &)> bind);

void ShowAdminDlg(Workbench &bench);
