#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

/// Converts text from Windows-1252, the code page of older tables and settings files.
QString fromWindows1252(QByteArrayView bytes);
/// Returns nullopt if Windows-1252 lacks one of the characters.
std::optional<QByteArray> toWindows1252(QStringView text);

bool isUtf8(QByteArrayView bytes);
/// Returns the text in UTF-8. If it has more than `length` bytes, it is cut between two letters.
QByteArray cutToWholeLetters(QByteArray utf8, qsizetype length);
