#include "uikit/ui/dialogs/filebrowse.h"

#include "foundation/files/filetext.h"
#include "text_answers.h"
#include "text_uikit.h"
#include "uikit/filechoice.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/lists/foldertree.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>

namespace {

constexpr qint64 largestToView = 500'000;

/// Arranges folders and files side by side, or below each other on a narrow screen, with the name field under them.
class BrowsePage : public QWidget {
public:
    BrowsePage(QWidget *tree, QWidget *list, QWidget *name) : m_tree(tree), m_list(list), m_name(name)
    {
        for (QWidget *part : {tree, list, name})
            part->setParent(this);
    }

    void arrange()
    {
        constexpr int gap = Theme::gap;
        const int nameHeight = m_name->isHidden() ? 0 : Theme::current().rowHeight();
        const int room = height() - (nameHeight ? nameHeight + gap : 0);
        if (m_list->isHidden()) {
            m_tree->setGeometry(0, 0, width(), room);
        } else if (width() >= 700) {
            const int left = (width() - gap) * 2 / 5;
            m_tree->setGeometry(0, 0, left, room);
            m_list->setGeometry(left + gap, 0, width() - left - gap, room);
        } else {
            const int top = (room - gap) * 2 / 5 / 4 * 4;
            m_tree->setGeometry(0, 0, width(), top);
            m_list->setGeometry(0, top + gap, width(), room - top - gap);
        }
        m_name->setGeometry(0, height() - nameHeight, width(), nameHeight);
    }

protected:
    void resizeEvent(QResizeEvent *) override { arrange(); }

private:
    QWidget *m_tree;
    QWidget *m_list;
    QWidget *m_name;
};

/// Returns the projects folder; if there is none, the home folder or the root folder.
QString defaultFolder()
{
    const auto places = filechoice::places(KitServices::current().GetProjectsFolder());
    const auto projectsPlace = std::ranges::find(places, nullptr, &filechoice::Place::icon);
    return projectsPlace == places.end() ? places.last().folder : projectsPlace->folder;
}

QString withSlash(const QString &folder)
{
    return folder.endsWith(QLatin1Char('/')) ? folder : folder + QLatin1Char('/');
}

/// Returns whether the folder is that of a project, or lies in one. A folder beside the projects is not, for instance
/// the copy of a memory stick.
bool isOfProject(const QString &folder)
{
    const QString projects = KitServices::current().GetProjectsFolder();
    if (projects.isEmpty() || !folder.startsWith(withSlash(projects)))
        return false;
    const QString name = folder.mid(withSlash(projects).size()).section(QLatin1Char('/'), 0, 0);
    return QFile::exists(withSlash(projects) + name + QLatin1Char('/') + name + QStringLiteral(".ini"));
}

} // namespace

CFileBrowseQM::CFileBrowseQM(QWidget *parent)
    : CXGDialog(parent),
      m_folder(defaultFolder()),
      m_tree(new FolderTree),
      m_files(new FileModel(this)),
      m_list(new GridView(m_files)),
      m_nameEdit(new CEditEx)
{
    SetHelpPage(QStringLiteral("choose_file.htm"));
    m_nameEdit->Init(CEditEx::FromKeyPad);
    m_nameField = new FormField(CLoadStr(text::FileNameLabel), m_nameEdit);
    m_list->setEmptyText(CLoadStr(text::NoFilesHere));
    setContent(new BrowsePage(m_tree, m_list, m_nameField));
    connect(m_tree, &FolderTree::folderSelected, this, &CFileBrowseQM::enterFolder);
    connect(m_tree, &FolderTree::folderChosen, this, [this] {
        if (m_options & ChooseFolder)
            OnOK();
    });
    connect(m_list, &GridView::rowSelected, this, &CFileBrowseQM::takeFile);
    connect(m_list, &GridView::clicked, this, [this](const QModelIndex &index) { takeFile(index.row()); });
    connect(m_list, &GridView::chosen, this, [this](int row) {
        takeFile(row);
        OnOK();
    });
    connect(m_nameEdit, &QLineEdit::textChanged, this, &CFileBrowseQM::takeTypedName);
    SetOptions(Open);
}

CFileBrowseQM::~CFileBrowseQM() = default;

void CFileBrowseQM::SetOptions(int options)
{
    m_options = options;
    const bool makesFolders = options & (Save | ChooseFolder);
    SetHeaderStyle(makesFolders || options & CanView ? OkExtraCancel : OkCancel);
    if (makesFolders)
        SetExtraButton(CLoadStr(text::NewFolder), QStringLiteral("folder-plus"));
    else
        SetExtraButton(CLoadStr(text::ViewFile), QStringLiteral("eye"));
    SetOkButton(CLoadStr(options & ChooseFolder ? text::ChooseFolder
            : options & Save                    ? text::SaveFile
                                                : text::OpenFile));
    m_list->setVisible(!(options & ChooseFolder));
    m_nameField->setVisible(options & Save);
    static_cast<BrowsePage *>(content())->arrange();
}

void CFileBrowseQM::SetStartFolder(const QString &folder)
{
    if (!folder.isEmpty())
        m_folder = withSlash(QDir::cleanPath(QString(folder).replace(QLatin1Char('\\'), QLatin1Char('/'))));
}

void CFileBrowseQM::SetFileName(const QString &name)
{
    m_name = name.mid(qMax(name.lastIndexOf(QLatin1Char('/')), name.lastIndexOf(QLatin1Char('\\'))) + 1);
}

void CFileBrowseQM::OnInitDialog()
{
    const QString name = m_name;
    m_files->setColumns(!(m_options & NoSize), !(m_options & NoDate));
    if (m_files->columnCount() > 2)
        m_list->setTwoLines({0}, {1, 2}); // names are long and get a line of their own
    m_tree->showFolder(m_folder);
    enterFolder(m_tree->folder());
    if (m_options & Save) {
        m_nameEdit->setText(name);
        takeTypedName();
        setFirstField(m_nameEdit);
    } else {
        const bool hasFiles = !(m_options & ChooseFolder) && m_files->rowCount() > 0;
        setFirstField(hasFiles ? static_cast<QWidget *>(m_list) : m_tree);
    }
}

void CFileBrowseQM::enterFolder(const QString &folder)
{
    m_folder = folder;
    SetSubtitle(folder);
    m_name.clear();
    m_path.clear();
    if (m_options & ChooseFolder) {
        m_path = folder;
        setReady(true);
        return;
    }
    QApplication::setOverrideCursor(Qt::WaitCursor);
    m_files->setFolder(folder, m_patterns);
    QApplication::restoreOverrideCursor();
    m_list->setEmptyText(CLoadStr(QFileInfo(folder).isReadable() ? text::NoFilesHere : text::FolderNotRead));
    if (m_options & Save)
        takeTypedName();
    else
        setReady(false);
}

void CFileBrowseQM::takeFile(int row)
{
    if (row < 0)
        return;
    m_name = m_files->name(row);
    m_path = m_folder + m_name;
    if (m_options & Save)
        m_nameEdit->setText(m_name);
    setReady(true);
}

void CFileBrowseQM::takeTypedName()
{
    if (!(m_options & Save))
        return;
    m_name = m_nameEdit->text().trimmed();
    m_path = m_folder + m_name;
    setReady(!m_name.isEmpty());
}

void CFileBrowseQM::setReady(bool isReady)
{
    okButton()->setEnabled(isReady);
    extraButton()->setEnabled(isReady || m_options & (Save | ChooseFolder));
}

void CFileBrowseQM::OnOK()
{
    if (!okButton()->isEnabled())
        return;
    if ((m_options & Save) && !acceptTypedName())
        return;
    CXGDialog::OnOK();
}

bool CFileBrowseQM::acceptTypedName()
{
    m_name = filechoice::withExtension(m_name, m_patterns);
    m_path = m_folder + m_name;
    std::optional<QString> problem = filechoice::refusal(m_name);
    if (!problem && !QFileInfo(m_folder).isWritable())
        problem = CLoadStr(text::FolderReadOnly).arg(m_folder);
    const QFileInfo existing(m_path);
    const bool exists = !problem && (existing.exists() || existing.isSymLink());
    // A file never replaces a folder.
    if (exists && (existing.isDir() || !(m_options & MayReplace)))
        problem = CLoadStr(text::FileExistsAlready).arg(m_name);
    if (problem) {
        CPrompt(title()).ShowMessage(*problem);
        m_nameField->setError(true);
        return false;
    }
    return !exists
        || CPrompt(title()).confirmDestructive(
            CLoadStr(text::ReplaceFileQuestion).arg(m_name), text::ReplaceFile, text::KeepFile);
}

void CFileBrowseQM::OnCommand(int command)
{
    if (command != Extra)
        CXGDialog::OnCommand(command);
    else if (m_options & (Save | ChooseFolder))
        makeFolder();
    else
        viewFile();
}

void CFileBrowseQM::makeFolder()
{
    CDlgPromptInput box;
    box.SetTitle(CLoadStr(text::NewFolder));
    box.SetOkButton(CLoadStr(text::AnswerCreate));
    box.lines = {CLoadStr(text::NewFolderName).arg(m_folder)};
    while (box.DoModal() == Ok) {
        const QString name = box.value.trimmed();
        const auto problem = filechoice::makeFolder(name, m_folder);
        if (!problem)
            return m_tree->showFolder(m_folder + name);
        CPrompt(box.title()).ShowMessage(*problem);
    }
}

void CFileBrowseQM::viewFile()
{
    QFile file(m_path);
    if (!QFileInfo(file).isFile())
        return;
    if (file.size() > largestToView) {
        CPrompt(title()).ShowMessage(CLoadStr(text::FileTooLargeToView));
        return;
    }
    if (!file.open(QIODevice::ReadOnly)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::FileNotReadable).arg(m_name));
        return;
    }
    TextPage(CLoadStr(text::FileContents), textFromFile(file.readAll()), this).DoModal();
}

void CFileBrowse::SetExchangeFolder(const QString &own)
{
    const QString last = KitServices::current().GetExchangeFolder();
    m_isExchange = true;
    SetStartFolder(!last.isEmpty() && QDir(last).exists() ? last : own);
}

int CFileBrowse::DoModal()
{
    const int result = m_dialog.DoModal();
    if (m_isExchange && result == CXGDialog::Ok) {
        // A folder of this project is not remembered, because the next project must start in its own folder.
        const QString chosen = m_dialog.folder();
        KitServices::current().SetExchangeFolder(isOfProject(chosen) ? QString() : chosen);
    }
    return result;
}

QString CFileBrowse::GetFileExt() const
{
    const QString path = m_dialog.path();
    const qsizetype point = path.lastIndexOf(QLatin1Char('.'));
    return point < 0 ? QString() : path.mid(point + 1).toLower();
}

void CFileBrowse::ShowFileWritten() { PassingNotice::showText(CLoadStr(text::FileWritten).arg(GetPathName())); }
