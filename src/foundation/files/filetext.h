#pragma once

#include <QByteArray>
#include <QString>

/// Decodes a text file written by this program, another program or an older device: as UTF-8 if it is valid UTF-8, else
/// as Windows-1252. Line ends become \n.
QString textFromFile(const QByteArray &bytes);

/// Encodes text for a file that older devices can read: as Windows-1252 if it has all characters, else as UTF-8, with
/// lines that end in \r\n. textFromFile() returns the same text again.
QByteArray textForFile(const QString &text);
