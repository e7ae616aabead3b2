#pragma once

#include <QString>

/// Returns whether two feature codes are the same, ignoring letter case.
inline bool isSameCode(const QString &one, const QString &other)
{
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

/// Returns the key under which the data of a feature code are stored, whatever the letter case of the code.
inline QString codeKey(const QString &code) { return code.toCaseFolded(); }

/// Returns the code in capitals. QString::toUpper() would make another code of it where a letter becomes two, as ß
/// does.
inline QString inCapitals(QString code)
{
    for (QChar &letter : code)
        letter = letter.toUpper();
    return code;
}
