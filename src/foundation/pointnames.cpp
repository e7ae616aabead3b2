#include "foundation/pointnames.h"

#include <algorithm>

// Adds one to a number of any length. Leading zeros go, except from the long numbers that carry a meaning in them.
static QString next(QString digits)
{
    qsizetype i = digits.size();
    while (i > 0 && digits[i - 1] == '9')
        digits[--i] = '0';
    if (i == 0)
        digits.prepend('1');
    else
        digits[i - 1] = QChar(digits[i - 1].unicode() + 1);
    if (digits.size() > 9)
        return digits;
    const auto first = std::find_if(digits.begin(), digits.end(), [](QChar c) { return c != '0'; });
    return digits.mid(first - digits.begin());
}

static bool isDigit(QChar c) { return c >= '0' && c <= '9'; }

// All before the number at the end.
static QString beginningOf(const QString &name)
{
    qsizetype size = name.size();
    while (size > 0 && isDigit(name[size - 1]))
        --size;
    return name.left(size);
}

bool CPntNames::IncrementName(QString &name) const
{
    const QString beginning = beginningOf(name);
    const QString following = beginning + next(name.mid(beginning.size()));
    if (following.size() > m_maxNameLength)
        return false;
    name = following;
    return true;
}

void CPntNames::SetMaxNameLen(int length) { m_maxNameLength = length; }

int CPntNames::CompareNames(const QString &a, const QString &b) const
{
    const QString first = a.rightJustified(m_maxNameLength);
    const QString second = b.rightJustified(m_maxNameLength);
    return first < second ? -1 : first > second ? 1 : 0;
}

bool CPntNames::IsNameInRange(const QString &name, const QString &first, const QString &last) const
{
    if (name == first || name == last)
        return true;
    const int fromFirst = CompareNames(name, first);
    const int fromLast = CompareNames(name, last);
    if (first == last || fromFirst * fromLast >= 0)
        return false;
    // Shorter names come before longer ones: C1 lies between 1 and 100, but nobody means it.
    const QString beginning = beginningOf(first);
    return beginning != beginningOf(last) || (name.startsWith(beginning) && isDigit(name.at(beginning.size())));
}

bool CPntNames::IsRangeClear(const QString &first, const QString &last) const
{
    const QString one = beginningOf(first), other = beginningOf(last);
    return one == other || (!one.isEmpty() && !other.isEmpty() && first.size() == last.size());
}
