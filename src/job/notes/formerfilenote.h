#pragma once

#include <QByteArrayView>
#include <QString>

#include <optional>

/// A comment record that tells the raw data file from which this one went on: "--Former,Mill.raw". What was measured
/// there can only be corrected there.
QByteArray formerFileNote(const QString &fileName);
bool isFormerFileNote(QByteArrayView record);
/// Nothing for another record.
std::optional<QString> readFormerFile(const QString &record);
