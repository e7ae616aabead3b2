#include "exchange/rawfilecopy.h"

#include "exchange/exportfile.h"
#include "foundation/text.h"
#include "job/raw/rawfile.h"
#include "text_exchange.h"
#include "text_job.h"

#include <QFileInfo>

ExchangeOutcome copyRawFile(const CTDSRaw &raw, const QString &path, const ExchangeProgress &progress)
{
    constexpr qint64 pieceSize = 1 << 20;
    if (QFileInfo(path) == QFileInfo(raw.fileName()))
        return ExchangeOutcome::failed(CLoadStr(text::RawCopyIsOriginal).arg(path));
    if (const auto failure = raw.findAgain()) // another card may hold a project of that name
        return ExchangeOutcome::failed(*failure);
    QFile original(raw.fileName());
    const auto notRead = [&] {
        return ExchangeOutcome::failed(CLoadStr(text::RawFileNotRead).arg(original.fileName(), original.errorString()));
    };
    if (!original.open(QIODevice::ReadOnly))
        return notRead();
    ExportFile file(path, original.size() / pieceSize + 1, progress);
    while (!original.atEnd() && file.step()) {
        const QByteArray piece = original.read(pieceSize);
        if (piece.isEmpty())
            return notRead();
        file << piece;
    }
    ExchangeOutcome outcome = file.finish();
    if (outcome.isDone())
        outcome.remark(CLoadStr(text::RawCopyHolds));
    if (outcome.isDone() && raw.isEnciphered())
        outcome.remark(CLoadStr(text::RawCopyEncrypted));
    return outcome;
}
