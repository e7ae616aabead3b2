#pragma once

#include <QByteArrayView>

/// Numbers as XML files write them: a point for the decimals whatever the locale, blanks, tabs and line ends around.
enum class NumberCheck { number, none, tooLarge, notANumber };

inline bool isBlank(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }
bool isBlank(QByteArrayView text);

/// Takes the next number from the text; none when only white space is left. After notANumber the text stands at the
/// culprit.
NumberCheck takeNumber(QByteArrayView &text, double &value);

/// The text must hold this one number and nothing else. INF, -INF and NaN are numbers only where `infinite` allows
/// them.
NumberCheck readNumber(QByteArrayView text, double &value, bool infinite = false);
NumberCheck readInteger(QByteArrayView text, qint64 &value);

/// The shortest decimals that read back as exactly this number. `buffer` holds 32 characters; returns how many are
/// used.
int formatNumber(char *buffer, double value);
