#pragma once

#include "project/settings/programsettings.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <vector>

class COptionTree;
class COptionTreeItem;

/// The program's settings as a tree. They change when the surveyor saves; the caller then writes them to their file and
/// puts them in force.
class CSettingsDlg : public CXGDialog {
    Q_OBJECT

public:
    /// A tool opens the dialog on its own subject.
    enum Page { AllBranches = 0, LabelBranch = 3 };

    /// The folder is where other languages lie.
    CSettingsDlg(ProgramSettings &settings, Page page, const QString &languageFolder, QWidget *parent = nullptr);

protected:
    void OnOK() override;

private:
    struct Choice {
        int text;
        int value;
    };
    void addDisplay();
    void addOperation();
    void addLabels();
    void addSystem(const QString &languageFolder);
    void addSwitch(COptionTreeItem *branch, int label, bool &value, int info = 0);
    void addChoice(COptionTreeItem *branch, int label, const std::vector<Choice> &choices, int value,
        std::function<void(int)> take, int info = 0);

    ProgramSettings &m_settings;
    COptionTree *m_tree;
    std::vector<std::function<void()>> m_takes; // each brings one row into the settings
};
