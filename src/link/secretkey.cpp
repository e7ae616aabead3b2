#include "link/secretkey.h"

#include "foundation/files/wholefile.h"
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QStandardPaths>
#include <sodium.h>

namespace {

const QString mark = QStringLiteral("protected1:");
constexpr qsizetype keyBytes = crypto_secretbox_KEYBYTES;
constexpr qsizetype nonceBytes = crypto_secretbox_NONCEBYTES;
constexpr qsizetype overhead = nonceBytes + crypto_secretbox_MACBYTES;
constexpr auto encoding = QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals;

uchar *raw(QByteArray &bytes) { return reinterpret_cast<uchar *>(bytes.data()); }

} // namespace

QString SecretKey::defaultPath()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation)
        + QStringLiteral("/quillmark/secret.key");
}

QByteArray SecretKey::readKey() const
{
    QFile file(m_path);
    return file.open(QIODevice::ReadOnly) && file.size() == keyBytes ? file.readAll() : QByteArray();
}

QByteArray SecretKey::makeKey() const
{
    if (QFileInfo(m_path).size() == keyBytes)
        return {}; // a key that cannot be read at the moment must not be replaced
    QByteArray key(keyBytes, 0);
    crypto_secretbox_keygen(raw(key));
    QDir().mkpath(QFileInfo(m_path).path());
    makePrivate(m_path);
    return writeWholeFile(m_path, key) ? QByteArray() : key;
}

QString SecretKey::protect(const QString &secret) const
{
    if (secret.isEmpty() || sodium_init() < 0)
        return {};
    QByteArray key = readKey();
    if (key.isEmpty())
        key = makeKey();
    if (key.size() != keyBytes)
        return {};
    QByteArray plain = secret.toUtf8();
    QByteArray box(overhead + plain.size(), 0);
    randombytes_buf(raw(box), nonceBytes);
    crypto_secretbox_easy(raw(box) + nonceBytes, raw(plain), size_t(plain.size()), raw(box), raw(key));
    return mark + QString::fromLatin1(box.toBase64(encoding));
}

QString SecretKey::reveal(const QString &stored) const
{
    if (!stored.startsWith(mark))
        return stored;
    QByteArray key = readKey();
    QByteArray box = QByteArray::fromBase64(stored.mid(mark.size()).toLatin1(), encoding);
    if (key.size() != keyBytes || box.size() < overhead || sodium_init() < 0)
        return {};
    QByteArray plain(box.size() - overhead, 0);
    const size_t sealedBytes = size_t(box.size() - nonceBytes);
    if (crypto_secretbox_open_easy(raw(plain), raw(box) + nonceBytes, sealedBytes, raw(box), raw(key)) != 0)
        return {};
    return QString::fromUtf8(plain);
}
