#pragma once

#include "shell/keymap.h"
#include "uikit/ui/dialogs/xgdialog.h"

class GridView;
class RowModel;
class SwitchBtn;

/// Assigns keys to the program's actions.
class CKeyMapDlg : public CXGDialog {
    Q_OBJECT

public:
    /// Borrows both objects. Changes `settings` if the dialog ends with Ok.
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
    std::vector<int> m_entries; // indexes of the offered actions in KeyMap::actions()
    RowModel *m_rows;
    GridView *m_list;
    SwitchBtn *m_off;
    bool m_isCapturing = false;
};
