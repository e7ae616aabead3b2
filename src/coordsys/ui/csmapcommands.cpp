#include "coordsys/ui/csmapcommands.h"

#include "coordsys/geocscollection.h"
#include "foundation/text.h"
#include "text_answers.h"
#include "text_coordsys.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"

#include <optional>

namespace {

const QString pattern = QStringLiteral("*.csmap");

} // namespace

void ImportUserCoordSys(geodesy::Dictionary &dictionary, CoordSysHost &host)
{
    const QString title = CLoadStr(text::ImportSystemsTitle);
    CFileBrowse browser;
    browser.SetTitle(title);
    browser.SetOptions(CFileBrowse::Open);
    browser.SetPattern(pattern);
    browser.SetExchangeFolder({});
    if (browser.DoModal() != CXGDialog::Ok)
        return;

    std::optional<bool> answerForAll;
    const auto mayTake = [&answerForAll](const QString &key, bool exists) {
        if (!exists)
            return true;
        if (answerForAll)
            return *answerForAll;
        CPrompt question(CLoadStr(text::ReplaceSystemTitle));
        const bool answer = question.AskYesNo(CLoadStr(text::ReplaceSystemQuestion).arg(key), 0,
                                CLoadStr(text::SameForAll), CLoadStr(text::AnswerReplace), CLoadStr(text::AnswerKeep))
            == 1;
        if (question.isChecked())
            answerForAll = answer;
        return answer;
    };
    CGeocsCollection list(dictionary);
    list.AddByNames(host.GetCoordSysList());
    CGeocsCollection::Import import;
    auto failure = list.ReadCsmapFile(browser.GetPathName(), mayTake, import);
    host.SetCoordSysList(list.keys());
    host.SaveSettings();
    if (!failure && import.stored > 0)
        failure = BackupUserCoordSys(dictionary, host);
    if (failure)
        return CPrompt(title).ShowMessage(failure->text);
    QString message = CLoadStr(text::SystemsImported).arg(import.stored);
    if (import.refused.isEmpty())
        return PassingNotice::showText(message);
    message += CLoadStr(text::SystemsRefused).arg(import.refused.join(QStringLiteral(", ")));
    CPrompt(title).ShowMessage(message);
}

void ExportUserCoordSys(geodesy::Dictionary &dictionary, const QString &folder)
{
    const QString title = CLoadStr(text::ExportSystemsTitle);
    CGeocsCollection list(dictionary);
    list.AddByNames(list.ListGroupSystems());
    if (list.GetCount() == 0)
        return CPrompt(title).ShowMessage(CLoadStr(text::SystemsNoneOwn));
    CFileBrowse browser;
    browser.SetTitle(title);
    browser.SetOptions(CFileBrowse::Save | CFileBrowse::MayReplace);
    browser.SetPattern(pattern);
    browser.SetExchangeFolder(folder);
    if (browser.DoModal() != CXGDialog::Ok)
        return;
    int written = 0;
    if (const auto failure = list.WriteCsmapFile(browser.GetPathName(), written))
        return CPrompt(title).ShowMessage(failure->text);
    PassingNotice::showText(CLoadStr(text::SystemsExported).arg(written));
}
