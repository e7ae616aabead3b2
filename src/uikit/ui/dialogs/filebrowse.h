#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class FileModel;
class FolderTree;
class FormField;
class GridView;

/// The page on which the surveyor chooses a file or a folder. Callers use CFileBrowse.
class CFileBrowseQM : public CXGDialog {
    Q_OBJECT
public:
    enum Option {
        ChooseFolder = 1,
        Open = 2,
        Save = 4,
        /// With Save: an existing file may be replaced, after a question; without this option its name is refused.
        MayReplace = 16,
        CanView = 32, ///< with Open: a button shows the text of the selected file
        NoSize = 256,
        NoDate = 512
    };

    explicit CFileBrowseQM(QWidget *parent = nullptr);
    ~CFileBrowseQM() override;

    void SetOptions(int options);
    void SetPattern(const QString &patternList) { m_patterns = patternList; }
    void SetStartFolder(const QString &folder);
    void SetFileName(const QString &name);

    QString folder() const { return m_folder; } ///< the open folder, with a slash at its end
    QString name() const { return m_name; }
    QString path() const { return m_path; }

    // For tests.
    FolderTree *folders() const { return m_tree; }
    GridView *files() const { return m_list; }

protected:
    void OnInitDialog() override;
    void OnOK() override;
    void OnCommand(int command) override;

private:
    void enterFolder(const QString &folder);
    void takeFile(int row);
    void takeTypedName();
    void setReady(bool isReady);
    bool acceptTypedName();
    void viewFile();
    void makeFolder();

    int m_options = Open;
    QString m_patterns = QStringLiteral("*");
    QString m_folder;
    QString m_name;
    QString m_path;
    FolderTree *m_tree;
    FileModel *m_files;
    GridView *m_list;
    FormField *m_nameField;
    CEditEx *m_nameEdit;
};

/// Lets the surveyor choose a file or a folder.
///     CFileBrowse browser;
///     browser.SetTitle(CLoadStr(text::ExportPoints));
///     browser.SetOptions(CFileBrowse::Save | CFileBrowse::MayReplace);
///     browser.SetPattern("*.csv");
///     browser.SetStartFolder(folder);
///     if (browser.DoModal() == CXGDialog::Ok && !exportPoints(browser.GetPathName())) browser.ShowFileWritten();
class CFileBrowse {
public:
    enum Option {
        ChooseFolder = CFileBrowseQM::ChooseFolder,
        Open = CFileBrowseQM::Open,
        Save = CFileBrowseQM::Save,
        MayReplace = CFileBrowseQM::MayReplace,
        CanView = CFileBrowseQM::CanView,
        NoSize = CFileBrowseQM::NoSize,
        NoDate = CFileBrowseQM::NoDate
    };

    void SetTitle(const QString &title) { m_dialog.SetTitle(title); }
    void SetHelpPage(const QString &page) { m_dialog.SetHelpPage(page); }
    void SetOptions(int options) { m_dialog.SetOptions(options); }
    /// Sets one or more patterns, separated by commas.
    void SetPattern(const QString &patternList) { m_dialog.SetPattern(patternList); }
    void SetStartFolder(const QString &folder) { m_dialog.SetStartFolder(folder); }
    /// For a file that is exchanged with the office: starts in the folder that was chosen for the last one, or at first
    /// in `own`, a folder of the project. DoModal() remembers the chosen folder for the next time, unless it belongs to
    /// a project.
    void SetExchangeFolder(const QString &own);
    void SetFileName(const QString &name) { m_dialog.SetFileName(name); }
    int DoModal();

    QString GetChosenFolder() const { return m_dialog.folder(); }
    QString GetChosenName() const { return m_dialog.name(); }
    QString GetPathName() const { return m_dialog.path(); }
    /// Returns the extension in lower case, without the dot.
    QString GetFileExt() const;
    void ShowFileWritten();

private:
    CFileBrowseQM m_dialog;
    bool m_isExchange = false;
};
