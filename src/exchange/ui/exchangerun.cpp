#include "exchange/ui/exchangerun.h"

#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QFileInfo>

static ExchangeOutcome run(const QString &title, const QString &path, int points, const ExchangeWork &work)
{
    DelayedProgress progress(title, QFileInfo(path).fileName(), 100, nullptr, points);
    return work([&progress](int percent) {
        if (percent < 100)
            return progress(percent);
        progress.hide(); // further work on the project shows its own progress
        return true;
    });
}

void showOutcome(const QString &title, const ExchangeOutcome &outcome)
{
    if (outcome.state == ExchangeOutcome::Failed)
        CPrompt(title).ShowMessage(outcome.text());
    else if (outcome.isDone() && outcome.remarks.size() == 1)
        PassingNotice::showText(outcome.text());
    else if (!outcome.remarks.isEmpty())
        CPrompt(title).ShowNotice(outcome.text());
}

ExchangeOutcome runExchange(const QString &title, const QString &path, int points, const ExchangeWork &work)
{
    ExchangeOutcome outcome = run(title, path, points, work);
    showOutcome(title, outcome);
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
