#include "coding/attributes/attributejournal.h"

#include "foundation/files/wholefile.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QFile>

namespace {

constexpr auto streamVersion = QDataStream::Qt_6_0;
constexpr qsizetype checksumSize = 16;

QByteArray checksumOf(QByteArrayView bytes) { return QCryptographicHash::hash(bytes, QCryptographicHash::Md5); }

void writeChanges(QDataStream &out, const std::vector<AttributeChange> &changes)
{
    out << quint32(changes.size());
    for (const AttributeChange &change : changes)
        out << change.table << change.point << change.record;
}

void readChanges(QDataStream &in, std::vector<AttributeChange> &changes)
{
    quint32 count = 0;
    for (in >> count; count > 0 && in.status() == QDataStream::Ok; --count) {
        AttributeChange &change = changes.emplace_back();
        in >> change.table >> change.point >> change.record;
    }
}

} // namespace

std::optional<Failure> AttributeJournal::write(const QString &path) const
{
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setVersion(streamVersion);
    writeChanges(out, pending);
    writeChanges(out, coming);
    const Pnt before = step.before.value_or(Pnt());
    out << step.witness << step.before.has_value() << before.x << before.y << before.z << before.code;
    return writeWholeFile(path, checksumOf(bytes) + bytes);
}

std::optional<AttributeJournal> AttributeJournal::read(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    const QByteArray seal = file.read(checksumSize), bytes = file.readAll();
    if (file.error() != QFile::NoError)
        return std::nullopt;
    QDataStream in(bytes);
    in.setVersion(streamVersion);
    AttributeJournal journal;
    readChanges(in, journal.pending);
    readChanges(in, journal.coming);
    bool wasThere = false;
    Pnt before;
    in >> journal.step.witness >> wasThere >> before.x >> before.y >> before.z >> before.code;
    if (wasThere)
        journal.step.before = before;
    return seal == checksumOf(bytes) && in.status() == QDataStream::Ok ? journal : AttributeJournal();
}
