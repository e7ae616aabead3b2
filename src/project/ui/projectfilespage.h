#pragma once

#include "project/projectsession.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CBtn;
class SwitchBtn;

/// The page for reviewing the files of a project, whenever it is created or opened.
class CProjStart : public CXGDialog {
    Q_OBJECT

public:
    /// The page changes `files` directly, so use them only if it ends with Ok.
    CProjStart(ProjectFiles &files, std::function<void()> showJobPage, QWidget *parent = nullptr);

protected:
    void OnOK() override;
    void OnCommand(int command) override;

private:
    void ShowNames();
    void chooseRawFile();
    void nameNewRawFile();
    void chooseExistingRawFile();
    void takeRawFile(const QString &path, bool isNew);
    void chooseAutomap();
    void chooseFeatureLibrary();
    void encipher(bool isEnciphered);
    bool acceptFiles();
    QString browse(int title, const QString &pattern);

    ProjectFiles &m_files;
    std::function<void()> m_showJobPage;
    CBtn *m_raw;
    CBtn *m_automap;
    CBtn *m_features;
    SwitchBtn *m_enciphered;
};
