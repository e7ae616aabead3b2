#pragma once

#include <QByteArray>
#include <QString>

/// Encrypts the passwords and PINs of settings files with an authenticated cipher. The random key is in a file that
/// only its owner can read. This file is outside the data folder, so that a copy of that folder reveals no secret.
class SecretKey {
public:
    /// The key file is created when the first secret is encrypted.
    explicit SecretKey(QString path = defaultPath()) : m_path(std::move(path)) { }
    static QString defaultPath();

    /// Returns the encrypted text for the settings file. It is empty if `secret` is empty or if no key can be stored.
    QString protect(const QString &secret) const;
    /// Decrypts a text from protect(). Returns an empty text if it was changed or its key is lost. A value that is not
    /// encrypted is returned as it is.
    QString reveal(const QString &stored) const;

private:
    QByteArray readKey() const;
    QByteArray makeKey() const;

    QString m_path;
};
