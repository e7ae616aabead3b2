#pragma once

struct Workbench;

/// The windows of settings and keys, what the display settings do, and the help for the bars.
void installSettingsTools(Workbench &bench);

/// On a page of CSettingsDlg.
void ShowSettingsDlg(Workbench &bench, int page);
