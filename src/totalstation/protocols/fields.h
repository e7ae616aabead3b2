#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

/// Helpers for all families that read the fields of answers and compose commands.
namespace t2 {

/// Returns the number of fields; 0 for a text that is empty or has 2000 characters or more. Field indexes start at 0.
int CountFields(const QByteArray &text, char separator);
std::optional<QByteArray> GetField(const QByteArray &text, char separator, int index);
/// Returns the field as a number; nullopt if it is missing or has anything but digits, a point and a sign, such as
/// blanks or an exponent.
std::optional<double> GetFieldDouble(const QByteArray &text, char separator, int index);
/// Returns the field as a whole number, truncated toward zero.
std::optional<int> GetFieldInt(const QByteArray &text, char separator, int index);
/// Returns the characters from `first` to `last`, both included; nullopt if the text is too short.
std::optional<QByteArray> GetSubstring(const QByteArray &text, int first, int last);
std::optional<double> GetSubstringDouble(const QByteArray &text, int first, int last);

/// Returns `text` followed by the exclusive-or of its bytes as three digits, and by ETX.
QByteArray AppendXorChecksum(const QByteArray &text);
/// Returns `text` followed by a checksum of two digits and by ETX. The checksum is the sum of the bytes, modulo 256 and
/// then modulo 100.
QByteArray AppendSumChecksum(const QByteArray &text);

/// Formats like printf, with a point as the decimal mark in every locale.
QByteArray compose(const char *format, ...) Q_ATTRIBUTE_FORMAT_PRINTF(1, 2);
/// Returns a name in quotation marks; nullopt if it is empty or has a character that could end the field or the
/// command.
std::optional<QByteArray> quotedName(const QString &name);
/// Returns the parts of a command, each with its separator. Text after the last separator is dropped, but a text
/// without any separator is a single part.
QByteArrayList splitCommand(const QByteArray &text, char separator);

} // namespace t2
