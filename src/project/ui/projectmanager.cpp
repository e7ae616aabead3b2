#include "project/ui/projectmanager.h"

#include "project/projectlist.h"
#include "text_answers.h"
#include "text_app_ui.h"
#include "text_settings.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/lists/gridview.h"

#include <QDir>
#include <QLocale>
#include <QSortFilterProxyModel>

namespace {

QString shortDate(const QDateTime &time)
{
    if (!time.isValid())
        return CLoadStr(text::ProjectDateUnknown);
    const QLocale locale;
    const qint64 days = time.date().daysTo(QDate::currentDate());
    if (days == 0)
        return CLoadStr(text::Today).arg(locale.toString(time.time(), "HH:mm"));
    if (days == 1)
        return CLoadStr(text::Yesterday).arg(locale.toString(time.time(), "HH:mm"));
    return locale.toString(time.date(), "d MMM yyyy");
}

QString withSeparator(const QString &folder)
{
    return folder.isEmpty() || folder.endsWith('/') ? folder : folder + '/';
}

} // namespace

CDlgStart::CDlgStart(
    const QString &projectsFolder, const QString &recentName, const QString &openFolder, QWidget *parent)
    : CXGDialog(parent),
      m_folder(withSeparator(projectsFolder)),
      m_name(recentName.contains('/') ? QString() : recentName),
      m_openFolder(openFolder),
      m_projects(new RowModel({CLoadStr(text::ProjectColumn), CLoadStr(text::ProjectChangedColumn)}, this)),
      m_sorted(new QSortFilterProxyModel(this)),
      m_list(new GridView(m_sorted)),
      m_folderButton(new CBtn({}, "folder2-open"))
{
    SetTitle(CLoadStr(text::ProjectsTitle));
    SetHelpPage("project_manager.htm");
    SetOkButton(CLoadStr(text::OpenProject), "folder2-open");
    if (openFolder.isEmpty())
        SetCancelButton(CLoadStr(text::ExitProgram), "box-arrow-right");
    else
        SetCancelButton(CLoadStr(text::ExitProjects), "arrow-left");
    m_newButton = addButton(CLoadStr(text::NewProject), "plus-lg", New);
    m_deleteButton = addButton(CLoadStr(text::DeleteProject), "trash", Delete);
    addButton(CLoadStr(text::AdminTitle), "shield-lock", Admin)->hide(); // not needed while nothing ends this mode

    m_sorted->setSourceModel(m_projects);
    m_sorted->setSortRole(RowModel::SortRole);
    m_sorted->setSortCaseSensitivity(Qt::CaseInsensitive);
    m_list->setSortable(true);
    m_list->sortByColumn(1, Qt::DescendingOrder);
    m_list->setEmptyText(CLoadStr(text::NoProjectsYet));
    setContent({m_folderButton, m_list}, m_list);

    connect(m_folderButton, &CBtn::clicked, this, &CDlgStart::OnBrowseFolder);
    connect(m_list, &GridView::chosen, this, &CDlgStart::OnOK);
}

void CDlgStart::OnInitDialog()
{
    FillProjectList();
    setFirstField(m_projects->rowOf(m_name) >= 0 ? okButton() : m_newButton);
}

void CDlgStart::FillProjectList()
{
    m_folderButton->setText(CLoadStr(text::ChangeFolder).arg(QDir::toNativeSeparators(m_folder)));
    QList<RowModel::Row> rows;
    for (const ProjectEntry &project : projectsIn(m_folder))
        rows.append({.texts = {project.name, shortDate(project.changed)},
            .data = project.name,
            .sortValues = {{1, project.changed}}});
    m_projects->setRows(rows);
    if (!rows.isEmpty())
        m_list->selectRow(std::max(0, m_sorted->mapFromSource(m_projects->index(m_projects->rowOf(m_name), 0)).row()));
    okButton()->setEnabled(!rows.isEmpty());
    m_deleteButton->setEnabled(!rows.isEmpty());
    setPrimaryButton(rows.isEmpty() ? m_newButton : okButton());

    if (!QDir(m_folder).exists()
        && CPrompt(CLoadStr(text::ProjectsFolderTitle))
               .confirmAction(
                   CLoadStr(text::ProjectsFolderMissing).arg(m_folder), text::AnswerChoose, text::AnswerCancel))
        OnBrowseFolder();
}

QString CDlgStart::selectedName() const
{
    const int row = m_list->selectedRow();
    return row < 0 ? QString() : m_list->model()->index(row, 0).data(RowModel::DataRole).toString();
}

bool CDlgStart::isOpen(const QString &name) const
{
    return !m_openFolder.isEmpty() && QDir(m_folder + name) == QDir(m_openFolder);
}

void CDlgStart::OnOK()
{
    const QString name = selectedName();
    if (name.isEmpty())
        return;
    if (isOpen(name) && !m_mayReopen) {
        CPrompt(title()).ShowMessage(CLoadStr(text::ProjectAlreadyOpen).arg(name));
        return;
    }
    m_name = name;
    EndDialog(OpenExisting);
}

void CDlgStart::OnCommand(int command)
{
    if (command == New)
        OnNewProject();
    else if (command == Delete)
        OnDeleteProject();
    else if (command == Admin)
        emit administratorAsked();
    else
        CXGDialog::OnCommand(command);
}

void CDlgStart::OnNewProject()
{
    CDlgNewProj dialog(m_folder, this);
    if (dialog.DoModal() != Ok)
        return;
    m_name = dialog.name();
    EndDialog(CreateNew);
}

void CDlgStart::OnDeleteProject()
{
    const QString name = selectedName();
    if (name.isEmpty())
        return;
    if (isOpen(name)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::OpenProjectNotDeleted).arg(name));
        return;
    }
    if (!CPrompt(title()).confirmDestructive(
            CLoadStr(text::DeleteProjectQuestion).arg(name), text::DeleteProject, text::KeepProject))
        return;
    if (const auto failure = deleteProject(m_folder, name))
        CPrompt(title()).ShowMessage(failure->text);
    FillProjectList();
}

void CDlgStart::OnBrowseFolder()
{
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(text::ProjectsFolderTitle));
    browser.SetOptions(CFileBrowse::ChooseFolder);
    browser.SetStartFolder(m_folder);
    if (browser.DoModal() != Ok)
        return;
    m_folder = withSeparator(browser.GetChosenFolder());
    FillProjectList();
}

CDlgNewProj::CDlgNewProj(const QString &projectsFolder, QWidget *parent) : CXGDialog(parent), m_folder(projectsFolder)
{
    SetTitle(CLoadStr(text::NewProjectTitle));
    SetHelpPage("new_project.htm");
    SetOkButton(CLoadStr(text::AnswerCreate), "check-lg");
    m_edit = form()->addText(CLoadStr(text::ProjectName));
    setFirstField(m_edit);
}

void CDlgNewProj::OnOK()
{
    QString name = m_edit->text();
    while (name.endsWith(' '))
        name.chop(1);
    m_edit->setText(name);
    if (const auto failure = checkProjectName(m_folder, name)) {
        CPrompt(title()).ShowMessage(failure->text);
        form()->refuse(m_edit);
        return;
    }
    m_name = name;
    CXGDialog::OnOK();
}
