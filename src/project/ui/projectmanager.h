#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CBtn;
class GridView;
class QSortFilterProxyModel;
class RowModel;

/// The page with the projects of a folder, where the surveyor chooses one, names a new one, or deletes one. The caller
/// then opens or creates the chosen project.
class CDlgStart : public CXGDialog {
    Q_OBJECT

public:
    enum Result { CreateNew = 57600, OpenExisting = 57601 };

    /// `openFolder` is that of the open project, which cannot be opened again or deleted; empty while none is open.
    CDlgStart(
        const QString &projectsFolder, const QString &recentName, const QString &openFolder, QWidget *parent = nullptr);

    /// Allows opening the open project again, for when its files were replaced or its medium was removed.
    void setMayReopen(bool mayReopen) { m_mayReopen = mayReopen; }
    QString projectsFolder() const { return m_folder; } ///< ends with a separator
    QString projectName() const { return m_name; }
    QString projectPath() const { return m_folder + m_name; }

signals:
    void administratorAsked();

protected:
    void OnInitDialog() override;
    void OnOK() override;
    void OnCommand(int command) override;

private:
    enum Command { New = 2807, Delete = 1188, Admin = 1151 };
    void FillProjectList();
    void OnNewProject();
    void OnDeleteProject();
    void OnBrowseFolder();
    QString selectedName() const;
    /// Returns whether this is the open project. A copy of it in another folder is another project.
    bool isOpen(const QString &name) const;

    QString m_folder;
    QString m_name;
    QString m_openFolder;
    bool m_mayReopen = false;
    RowModel *m_projects;
    QSortFilterProxyModel *m_sorted;
    GridView *m_list;
    CBtn *m_folderButton;
    CBtn *m_newButton;
    CBtn *m_deleteButton;
};

/// Asks for the name of a new project and checks it.
class CDlgNewProj : public CXGDialog {
    Q_OBJECT

public:
    explicit CDlgNewProj(const QString &projectsFolder, QWidget *parent = nullptr);
    QString name() const { return m_name; }

protected:
    void OnOK() override;

private:
    QString m_folder;
    QString m_name;
    class CEditEx *m_edit;
};
