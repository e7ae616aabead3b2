#include "corrections/rawfiles.h"

#include "corrections/editedrecords.h"
#include "job/notes/formerfilenote.h"
#include "job/notes/replaynote.h"
#include "job/raw/rawfile.h"

#include <QDir>
#include <QHash>

#include <algorithm>

namespace {

/// From which a file has gone on; it says so among its first records.
QString formerOf(const QStringList &records)
{
    constexpr qsizetype beginning = 20;
    for (const QString &record : records.first(std::min(beginning, records.size()))) {
        if (const auto former = readFormerFile(record))
            return *former;
    }
    return {};
}

/// The part of the change that is about one file.
RecordChange partOf(const RecordChange &change, qsizetype begin, qsizetype end)
{
    RecordChange part{.before = change.before.mid(begin, end - begin), .after = change.after.mid(begin, end - begin)};
    for (const auto &[line, record] : change.inserted) {
        if (line >= begin && (line < end || (line == end && end == change.before.size())))
            part.inserted.emplace_back(line - begin, record);
    }
    return part;
}

} // namespace

std::optional<Failure> RawFiles::read(const CTDSRaw &raw)
{
    const QFileInfo inUse(raw.fileName());
    QHash<QString, QStringList> records;
    if (auto failure = readRawLines(raw, records[inUse.fileName()]))
        return failure;
    for (const QFileInfo &file : inUse.dir().entryInfoList({QStringLiteral("*.raw")}, QDir::Files)) {
        QStringList others;
        if (file.fileName() != inUse.fileName() && !file.fileName().contains(QStringLiteral("_bak"))
            && !raw.readOther(file.filePath(), others))
            records.insert(file.fileName(), others);
    }
    QStringList order{inUse.fileName()};
    for (QString former = formerOf(records[order.first()]); records.contains(former) && !order.contains(former);
         former = formerOf(records[former]))
        order.prepend(former);
    for (bool isLonger = true; isLonger;) {
        isLonger = false;
        for (const auto &[name, others] : records.asKeyValueRange()) {
            if (isLonger || order.contains(name) || formerOf(others) != order.last())
                continue;
            order << name;
            isLonger = true;
        }
    }
    files.clear();
    lines.clear();
    for (const QString &name : order) {
        if (name == inUse.fileName())
            begin = lines.size();
        files.push_back({inUse.dir().filePath(name), lines.size()});
        lines += records[name];
    }
    return std::nullopt;
}

std::optional<Failure> RawFiles::write(
    CTDSRaw &raw, const Corrected &corrected, const QString &remark, bool endsSetup, QString &backup) const
{
    QStringList inUse;
    for (std::size_t file = 0; file < files.size(); ++file) {
        const qsizetype end = file + 1 < files.size() ? files[file + 1].begin : lines.size();
        const RecordChange part = partOf(corrected.change(), files[file].begin, end);
        const QStringList records = withOldRecords(part, remark);
        if (files[file].begin == begin)
            inUse = records;
        else if (part.after != part.before || !part.inserted.empty())
            if (auto failure = raw.backupOther(files[file].path, records))
                return failure;
    }
    if (endsSetup)
        inUse << ReplayNote{ReplayNote::EndSetup}.line();
    return raw.BackupFile(inUse, &backup);
}
