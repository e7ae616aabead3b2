#include "exchange/copies.h"

#include "exchange/exportfile.h"
#include "exchange/formatroom.h"
#include "exchange/shapefile/shapeexport.h"
#include "foundation/text.h"
#include "job/raw/rawfile.h"
#include "project/cogohistory.h"
#include "project/projectsession.h"
#include "text_exchange.h"

#include <QDir>

namespace {

ExchangeOutcome copyWholeFile(const QString &from, const QString &to, const ExchangeProgress &progress)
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

} // namespace

ExchangeOutcome copyRawFile(
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &path, const ExchangeProgress &progress)
{
    const CTDSRaw &raw = project.rawFile();
    if (QFileInfo(path) == QFileInfo(raw.fileName()))
        return ExchangeOutcome::failed(CLoadStr(text::RawCopyIsOriginal).arg(path));
    if (const auto failure = raw.findAgain()) // another card may hold a project of that name
        return ExchangeOutcome::failed(*failure);
    ExchangeOutcome outcome = copyWholeFile(raw.fileName(), path, progress);
    if (!outcome.isDone())
        return outcome;
    outcome.remark(CLoadStr(text::RawCopyHolds).arg(QFileInfo(raw.fileName()).fileName()));
    const std::vector<const CgPointQM *> noList; // each point has its own kind of height there
    outcome.remark(remarkOnRoom(project, coding, {.lines = false}, &noList));
    if (raw.isEnciphered())
        outcome.remark(CLoadStr(text::RawCopyEncrypted));
    return outcome;
}

ExchangeOutcome copyHistory(CQuillmarkDoc &project, const QString &path, const ExchangeProgress &progress)
{
    const QString original = cogoHistoryFile(project.place());
    if (QFileInfo(path) == QFileInfo(original))
        return ExchangeOutcome::failed(CLoadStr(text::HistoryCopyIsOriginal).arg(path));
    if (const auto failure = project.rawFile().findAgain())
        return ExchangeOutcome::failed(*failure);
    return copyWholeFile(original, path, progress);
}

ExchangeOutcome copyShapefiles(const CQuillmarkDoc &project, const QString &into, const ExchangeProgress &progress)
{
    const QDir from(shapefileFolder(project));
    const QStringList names = from.entryList(QDir::Files);
    // What lies there from another day would pass for today's work.
    const QString wish = QDir(into).filePath(CLoadStr(text::ShapeCopyFolder).arg(project.place().name));
    QDir to(wish);
    for (int number = 2; to.exists(); ++number)
        to.setPath(wish + QStringLiteral("_%1").arg(number));
    if (!to.mkpath(QStringLiteral(".")))
        return ExchangeOutcome::failed(CLoadStr(text::ExchangeNotWritten).arg(to.path()));
    for (qsizetype i = 0; i < names.size(); ++i) {
        const ExchangeOutcome outcome = copyWholeFile(from.filePath(names[i]), to.filePath(names[i]),
            [&](int percent) { return !progress || progress(int((i * 100 + percent) / names.size())); });
        if (!outcome.isDone()) {
            to.removeRecursively();
            return outcome;
        }
    }
    return {.remarks = {CLoadStr(text::ExchangeWritten).arg(to.path())}};
}
