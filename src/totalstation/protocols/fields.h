#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

/// Reading the fields of answers and composing commands, for all families.
namespace t2 {

/// Fields count from 0. A text that is empty, or has 2000 characters or more, has none.
int CountFields(const QByteArray &text, char separator);
std::optional<QByteArray> GetField(const QByteArray &text, char separator, int index);
/// Only digits, a point and a sign make a number: no blanks, no exponent.
std::optional<double> GetFieldDouble(const QByteArray &text, char separator, int index);
/// Truncated toward zero.
std::optional<int> GetFieldInt(const QByteArray &text, char separator, int index);
/// From the first to the last position, both included.
std::optional<QByteArray> GetSubstring(const QByteArray &text, int first, int last);
std::optional<double> GetSubstringDouble(const QByteArray &text, int first, int last);

/// The text, its checksum in three digits, and ETX.
QByteArray AppendXorChecksum(const QByteArray &text);
/// The text, its checksum in two digits, and ETX.
QByteArray AppendSumChecksum(const QByteArray &text);

/// Like printf, with a point as the decimal mark in every locale.
QByteArray compose(const char *format, ...) Q_ATTRIBUTE_FORMAT_PRINTF(1, 2);
/// A name between quotation marks; nothing when it holds what could end the field or the command.
std::optional<QByteArray> quotedName(const QString &name);
/// The parts of a command, each with its separator. What follows the last separator is dropped.
QByteArrayList splitCommand(const QByteArray &text, char separator);

} // namespace t2
