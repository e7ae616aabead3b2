#pragma once

#include <QByteArrayView>
#include <QString>

#include <optional>

/// A comment record that tells the next new point's name where it does not go on from the last one:
/// "--Next,PNK7".
QByteArray nextNameNote(const QString &name);
/// Nothing for another record.
std::optional<QString> readNextName(QByteArrayView record);
