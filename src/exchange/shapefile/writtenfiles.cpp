#include "exchange/shapefile/writtenfiles.h"

#include "foundation/files/smallfile.h"
#include "foundation/files/wholefile.h"

#include <QCryptographicHash>
#include <QFile>

namespace {

constexpr auto sumKind = QCryptographicHash::Md5;

QByteArray sumOf(const QString &path)
{
    QFile file(path);
    QCryptographicHash sum(sumKind);
    return file.open(QIODevice::ReadOnly) && sum.addData(&file) ? sum.result().toHex() : QByteArray();
}

} // namespace

WrittenFiles::WrittenFiles(const QString &list, const QDir &folder)
    : m_list(list),
      m_hasList(QFile::exists(list)),
      m_folder(folder)
{
    for (const QByteArray &line : readSmallFile(list).value_or(QByteArray()).split('\n')) {
        const qsizetype end = line.indexOf("  ");
        const QString name = QString::fromUtf8(line.mid(end + 2));
        if (end > 0 && !name.contains(u'/') && !name.contains(u'\\'))
            m_earlier.insert(name, line.left(end));
    }
}

void WrittenFiles::takeForOurs(const QString &name)
{
    if (!m_hasList && m_folder.exists(name))
        m_earlier.insert(name, sumOf(m_folder.filePath(name)));
}

void WrittenFiles::add(const QString &name, const QByteArray &bytes)
{
    m_added.insert(name, QCryptographicHash::hash(bytes, sumKind).toHex());
}

std::optional<Failure> WrittenFiles::save() const
{
    QMap<QString, QByteArray> all = m_earlier;
    for (const auto &[name, sum] : m_added.asKeyValueRange())
        all.insert(name, sum);
    QByteArray lines;
    for (const auto &[name, sum] : all.asKeyValueRange()) {
        if (m_added.contains(name) || m_folder.exists(name))
            lines += sum + "  " + name.toUtf8() + '\n';
    }
    return writeWholeFile(m_list, lines);
}

void WrittenFiles::removeOthers() const
{
    for (const auto &[name, sum] : m_earlier.asKeyValueRange()) {
        if (!m_added.contains(name) && sumOf(m_folder.filePath(name)) == sum)
            QFile::remove(m_folder.filePath(name));
    }
}
