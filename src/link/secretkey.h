#pragma once

#include <QByteArray>
#include <QString>

/// Protects the passwords and PINs of settings files with an authenticated cipher. Its random key lies in a file that
/// only its owner can read, outside the data folder, so that a copy of that folder gives no secret away.
class SecretKey {
public:
    /// The file is made when the first secret is protected.
    explicit SecretKey(QString path = defaultPath()) : m_path(std::move(path)) { }
    static QString defaultPath();

    /// The text for the settings file. It is empty for an empty secret, and when no key can be kept.
    QString protect(const QString &secret) const;
    /// A plain value is returned as it is. A protected one is empty when it was changed or its key is lost.
    QString reveal(const QString &stored) const;

private:
    QByteArray readKey() const;
    QByteArray makeKey() const;

    QString m_path;
};
