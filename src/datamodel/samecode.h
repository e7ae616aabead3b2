#pragma once

#include <QString>

/// Letter case tells no two codes apart: "heap" is HEAP.
inline bool isSameCode(const QString &one, const QString &other)
{
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

/// Whatever is kept by code is found by this text.
inline QString codeKey(const QString &code) { return code.toCaseFolded(); }
