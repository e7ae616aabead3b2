#include "project/ui/projectfilespage.h"

#include "coding/edfcfdoc.h"
#include "foundation/files/freename.h"
#include "text_answers.h"
#include "text_app_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QDateTime>
#include <QFileInfo>

namespace {

constexpr int jobCommand = 2815;

bool exists(const QString &path) { return QFileInfo(path).isFile(); }

QString ending(bool isEnciphered) { return isEnciphered ? QStringLiteral(".rae") : QStringLiteral(".raw"); }

} // namespace

CProjStart::CProjStart(ProjectFiles &files, std::function<void()> showJobPage, QWidget *parent)
    : CXGDialog(parent),
      m_files(files),
      m_showJobPage(std::move(showJobPage))
{
    // The common feature-code list is only a proposal: if it is missing, a new project begins without codes.
    if (files.isNewProject && !exists(files.automapSource))
        files.automapSource.clear();
    SetTitle(CLoadStr(text::ProjectFilesTitle));
    SetSubtitle(files.place.name, true);
    SetHelpPage("review_project_files.htm");
    SetOkButton(CLoadStr(text::StartWork), "check-lg");
    SetCancelButton(CLoadStr(text::LeaveProject), "x-lg");
    addButton(CLoadStr(text::JobTitle), "info-circle", jobCommand);

    const auto addFile = [this](int label, const QString &icon) {
        form()->addHeading(CLoadStr(label));
        return form()->addButtons({{QString(), icon}}).first();
    };
    m_raw = addFile(text::RawDataFile, "journal-text");
    m_enciphered = form()->addSwitch(CLoadStr(text::EncipheredRawFile), files.isEnciphered);
    form()->setShown(m_enciphered, files.isNewProject);
    m_automap = addFile(text::AutomapList, "tags");
    m_features = addFile(text::FeatureLibrary, "card-list");
    ShowNames();
    setFirstField(okButton()); // usually, nothing is changed here

    connect(m_raw, &CBtn::clicked, this, &CProjStart::chooseRawFile);
    connect(m_automap, &CBtn::clicked, this, &CProjStart::chooseAutomap);
    connect(m_features, &CBtn::clicked, this, &CProjStart::chooseFeatureLibrary);
    connect(m_enciphered, &SwitchBtn::clicked, this, [this](bool isOn) { encipher(isOn); });
}

void CProjStart::ShowNames()
{
    const auto show = [](CBtn *button, const QString &path) {
        button->setText(path.isEmpty() ? CLoadStr(text::NoFileChosen) : QFileInfo(path).fileName());
    };
    show(m_raw, m_files.rawFile);
    show(m_automap, m_files.automapSource);
    show(m_features, m_files.featureLibrary);
}

void CProjStart::encipher(bool isEnciphered)
{
    m_files.isEnciphered = isEnciphered;
    if (m_files.rawFile.endsWith(ending(!isEnciphered)))
        m_files.rawFile = m_files.rawFile.chopped(4) + ending(isEnciphered);
    m_enciphered->setChecked(isEnciphered);
    ShowNames();
}

QString CProjStart::browse(int title, const QString &pattern)
{
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(title));
    browser.SetPattern(pattern);
    browser.SetStartFolder(m_files.browseFolder);
    return browser.DoModal() == Ok ? browser.GetPathName() : QString();
}

void CProjStart::chooseRawFile()
{
    CMenuPage menu(CLoadStr(text::RawDataFile), m_files.place.name, this);
    menu.SetHelpPage(QStringLiteral("review_project_files.htm"));
    menu.addEntry(CLoadStr(text::NewRawFile), "file-earmark-plus", text::NewRawFile);
    menu.addEntry(CLoadStr(text::ExistingRawFile), "folder2-open", text::ExistingRawFile);
    const int choice = menu.DoModal();
    if (choice == text::NewRawFile)
        nameNewRawFile();
    else if (choice == text::ExistingRawFile)
        chooseExistingRawFile();
}

void CProjStart::nameNewRawFile()
{
    const QString proposal = m_files.place.name + QDateTime::currentDateTime().toString("_yyyy-MM-dd_HHmmss");
    CPrompt prompt(CLoadStr(text::RawDataFile));
    prompt.SetOkButton(CLoadStr(text::AnswerCreate));
    if (prompt.PromptInput(CLoadStr(text::NameNewRawFile), proposal, 120) != 1)
        return;
    QString name = prompt.input().section('.', 0, 0).trimmed();
    name.remove('/').remove('\\').remove(',');
    if (name.isEmpty())
        name = proposal;
    // If there is a file of this name, it has records of its own, so another name is taken.
    takeRawFile(freeName(m_files.place.folder, name + ending(m_files.isEnciphered)), true);
    ShowNames();
}

void CProjStart::takeRawFile(const QString &path, bool isNew)
{
    m_files.rawFile = path;
    m_files.startsNewRawFile = isNew;
    m_files.points = ReplayMode::RestoreState;
}

void CProjStart::chooseExistingRawFile()
{
    const QString path = browse(text::ChooseRawFile, '*' + ending(m_files.isEnciphered));
    if (path.isEmpty())
        return;
    takeRawFile(path, false);
    CMenuPage menu(CLoadStr(text::RawFileQuestionTitle), QFileInfo(path).fileName(), this);
    menu.SetHelpPage(QStringLiteral("review_project_files.htm"));
    menu.addEntry(CLoadStr(text::ComputeNoPoints), "slash-circle", text::ComputeNoPoints);
    menu.addEntry(CLoadStr(text::ComputeMissingPoints), "file-earmark-plus", text::ComputeMissingPoints);
    menu.addEntry(CLoadStr(text::ComputeAllPoints), "arrow-repeat", text::ComputeAllPoints);
    const int choice = menu.DoModal();
    m_files.points = choice == text::ComputeAllPoints ? ReplayMode::RecomputeAll
        : choice == text::ComputeMissingPoints        ? ReplayMode::RecomputeMissing
                                                      : ReplayMode::RestoreState;
    ShowNames();
}

void CProjStart::chooseAutomap()
{
    CMenuPage menu(CLoadStr(text::AutomapList), m_files.place.name, this);
    menu.SetHelpPage(QStringLiteral("review_project_files.htm"));
    menu.addEntry(CLoadStr(text::NoAutomap), "slash-circle", text::NoAutomap);
    menu.addEntry(CLoadStr(text::BrowseAutomap), "folder2-open", text::BrowseAutomap);
    const int choice = menu.DoModal();
    if (choice == text::NoAutomap) {
        m_files.automapSource.clear();
    } else if (choice == text::BrowseAutomap) {
        const QString path = browse(text::ChooseAutomap, "*.csv");
        if (path.isEmpty())
            return;
        m_files.automapSource = path;
        m_files.takesNewAutomap = true;
    }
    ShowNames();
}

void CProjStart::chooseFeatureLibrary()
{
    const QString path = browse(text::ChooseFeatureLibrary, "*.fea");
    if (!path.isEmpty())
        m_files.featureLibrary = path;
    ShowNames();
}

void CProjStart::OnCommand(int command) { command == jobCommand ? m_showJobPage() : CXGDialog::OnCommand(command); }

bool CProjStart::acceptFiles()
{
    const auto refuse = [this](int message, const QString &path) {
        CPrompt(title()).ShowMessage(CLoadStr(message).arg(path));
        return false;
    };
    if (!m_files.isNewProject && !m_files.startsNewRawFile && !exists(m_files.rawFile))
        return refuse(text::RawFileMissing, m_files.rawFile);
    if (m_files.isNewProject && m_files.isEnciphered
        && !CPrompt(title()).confirmAction(
            CLoadStr(text::EncipherQuestion), text::AnswerEncipher, text::AnswerCancel)) {
        encipher(false);
        return false;
    }
    if (!m_files.automapSource.isEmpty() && !exists(m_files.automapSource)) {
        if (m_files.isNewProject)
            return refuse(text::AutomapMissing, m_files.automapSource);
        if (!exists(m_files.place.file("_automap.csv")))
            return refuse(text::AutomapMissingToo, m_files.automapSource);
    }
    const bool isListNew = m_files.isNewProject || m_files.takesNewAutomap;
    if (const auto failure
        = isListNew && exists(m_files.automapSource) ? CEdFcfDoc::checkCodeList(m_files.automapSource) : std::nullopt) {
        CPrompt(title()).ShowMessage(failure->text);
        return false;
    }
    if (!m_files.featureLibrary.isEmpty() && !exists(m_files.featureLibrary)) {
        if (!CPrompt(title()).confirmAction(
                CLoadStr(text::FeatureFileMissing).arg(m_files.featureLibrary), text::AnswerGoOn, text::AnswerCancel))
            return false;
        m_files.featureLibrary.clear();
    }
    return true;
}

void CProjStart::OnOK()
{
    if (acceptFiles())
        CXGDialog::OnOK();
}
