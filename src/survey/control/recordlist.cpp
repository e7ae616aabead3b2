#include "survey/control/recordlist.h"

#include "job/raw/rawfile.h"

#include <algorithm>

std::optional<Failure> RecordList::read(const CTDSRaw &raw)
{
    beginResetModel();
    m_bytes.clear();
    m_ends.clear();
    m_bytes.reserve(raw.size());
    auto failure = raw.readRecords([this](qint64, QByteArrayView record, bool) {
        m_bytes.append(record);
        m_ends.push_back(m_bytes.size());
    });
    endResetModel();
    return failure;
}

QByteArrayView RecordList::bytes(qsizetype line) const
{
    const qsizetype begin = line > 0 ? m_ends[line - 1] : 0;
    return QByteArrayView(m_bytes).sliced(begin, m_ends[line] - begin);
}

QString RecordList::record(qsizetype line) const
{
    return line >= 0 && line < size() ? recordText(bytes(line)) : QString();
}

QString RecordList::recordAbove(qsizetype line, QLatin1String kind) const
{
    for (line = std::min(line, size() - 1); line >= 0; --line) {
        if (bytes(line).startsWith(QByteArrayView(kind.data(), kind.size())))
            return record(line);
    }
    return {};
}

QStringList RecordList::texts() const
{
    QStringList texts;
    texts.reserve(size());
    for (qsizetype line = 0; line < size(); ++line)
        texts << record(line);
    return texts;
}

QVariant RecordList::data(const QModelIndex &index, int role) const
{
    return role == Qt::DisplayRole ? record(index.row()) : QVariant();
}
