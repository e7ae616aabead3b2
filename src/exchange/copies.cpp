#include "exchange/copies.h"

#include "exchange/exportfile.h"
#include "foundation/text.h"
#include "job/raw/rawfile.h"
#include "project/cogohistory.h"
#include "project/projectsession.h"
#include "text_exchange.h"

#include <QFileInfo>

static ExchangeOutcome copyWholeFile(const QString &from, const QString &to, const PercentCallback &progress)
{
    constexpr qint64 pieceSize = 1 << 20;
    QFile original(from);
    const auto notRead
        = [&] { return ExchangeOutcome::failed(CLoadStr(text::CopyNotRead).arg(from, original.errorString())); };
    if (!original.open(QIODevice::ReadOnly))
        return notRead();
    ExportFile file(to, original.size() / pieceSize + 1, progress);
    while (!original.atEnd() && file.step()) {
        const QByteArray piece = original.read(pieceSize);
        if (piece.isEmpty())
            return notRead();
        file << piece;
    }
    return file.finish();
}

ExchangeOutcome copyRawFile(CQuillmarkDoc &project, const QString &path, const PercentCallback &progress)
{
    const CTDSRaw &raw = project.rawFile();
    if (QFileInfo(path) == QFileInfo(raw.fileName()))
        return ExchangeOutcome::failed(CLoadStr(text::RawCopyIsOriginal).arg(path));
    // The memory card may be another one, with a project of the same name.
    if (const auto failure = raw.reopenIfReplaced())
        return ExchangeOutcome::failed(*failure);
    ExchangeOutcome outcome = copyWholeFile(raw.fileName(), path, progress);
    if (outcome.isDone() && raw.isEnciphered())
        outcome.remark(CLoadStr(text::RawCopyEncrypted));
    return outcome;
}

ExchangeOutcome copyHistory(CQuillmarkDoc &project, const QString &path, const PercentCallback &progress)
{
    const QString original = cogoHistoryFile(project.place());
    if (QFileInfo(path) == QFileInfo(original))
        return ExchangeOutcome::failed(CLoadStr(text::HistoryCopyIsOriginal).arg(path));
    if (const auto failure = project.rawFile().reopenIfReplaced())
        return ExchangeOutcome::failed(*failure);
    return copyWholeFile(original, path, progress);
}
