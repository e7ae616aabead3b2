#include "exchange/ui/exchangerun.h"

#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/patientprogress.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QFileInfo>

ExchangeOutcome runExchangeSilently(const QString &title, const QString &path, int points,
    const std::function<ExchangeOutcome(const ExchangeProgress &)> &work)
{
    PatientProgress progress(title, QFileInfo(path).fileName(), 100, nullptr, points);
    return work([&progress](int percent) {
        if (percent < 100)
            return progress(percent);
        progress.hide(); // what is still asked of the project has its own sign
        return true;
    });
}

void tellOutcome(const QString &title, const ExchangeOutcome &outcome, const QString &helpPage)
{
    CPrompt prompt(title);
    prompt.SetHelpPage(helpPage);
    if (outcome.state == ExchangeOutcome::Failed)
        prompt.ShowMessage(outcome.text());
    else if (!outcome.remarks.isEmpty())
        prompt.ShowNotice(outcome.text());
}

ExchangeOutcome runExchange(const QString &title, const QString &path, int points,
    const std::function<ExchangeOutcome(const ExchangeProgress &)> &work, const QString &helpPage)
{
    ExchangeOutcome outcome = runExchangeSilently(title, path, points, work);
    tellOutcome(title, outcome, helpPage);
    return outcome;
}

QString askForFile(const FileQuestion &question)
{
    CFileBrowse browser;
    browser.SetTitle(question.title);
    if (!question.helpPage.isEmpty())
        browser.SetHelpPage(question.helpPage);
    browser.SetOptions(question.name.isEmpty() ? CFileBrowse::Open : CFileBrowse::Save | CFileBrowse::MayReplace);
    browser.SetPattern(question.patterns);
    browser.SetExchangeFolder(question.folder);
    browser.SetFileName(question.name);
    return browser.DoModal() == CXGDialog::Ok ? browser.GetPathName() : QString();
}
