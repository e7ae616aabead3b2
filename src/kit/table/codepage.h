#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

/// Windows-1252, the code page of older tables and settings files.
QString fromWindows1252(QByteArrayView bytes);
/// nullopt when a character does not exist there.
std::optional<QByteArray> toWindows1252(QStringView text);

bool isUtf8(QByteArrayView bytes);
