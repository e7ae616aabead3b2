#pragma once

#include "shell/keymap.h"
#include "uikit/ui/dialogs/xgdialog.h"

class GridView;
class RowModel;
class SwitchBtn;

/// The keys for the program's actions.
class CKeyMapDlg : public CXGDialog {
    Q_OBJECT

public:
    /// Changes the settings when it ends with Ok.
    CKeyMapDlg(const KeyMap &map, ProgramSettings::Shortcuts &settings, QWidget *parent = nullptr);

    bool PreTranslateMessage(QKeyEvent *key) override;

protected:
    void OnOK() override;
    void OnCancel() override;
    void OnCommand(int command) override;

private:
    enum Command { Assign = 1153, Clear = 1154, UserButton = 1151, Defaults = 1152 };
    int selectedEntry() const;
    void setKey(int entry, int key);
    void showRows();
    void capture(bool isOn);

    const KeyMap &m_map;
    ProgramSettings::Shortcuts &m_settings;
    ProgramSettings::Shortcuts m_working;
    std::vector<int> m_entries; // places in the table of the actions that the program has
    RowModel *m_rows;
    GridView *m_list;
    SwitchBtn *m_off;
    bool m_isCapturing = false;
};
