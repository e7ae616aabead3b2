#pragma once

#include <QByteArrayView>

/// The result of reading a number from XML. Numbers have a decimal point whatever the locale; white space around them
/// is ignored.
enum class NumberCheck { number, none, tooLarge, notANumber };

inline bool isBlank(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }
bool isBlank(QByteArrayView text);

/// Reads the next number and removes it from the front of `text`. Returns `none` if only white space is left. After
/// notANumber, `text` starts at the faulty word.
NumberCheck takeNumber(QByteArrayView &text, double &value);

/// Reads a text that must be a single number. INF and -INF count as numbers only if `infinite` is set, NaN never does.
NumberCheck readNumber(QByteArrayView text, double &value, bool infinite = false);
NumberCheck readInteger(QByteArrayView text, qint64 &value);

/// Writes the shortest decimal text that reads back as exactly `value`, and returns its length. `buffer` must have room
/// for 32 characters.
int formatNumber(char *buffer, double value);
