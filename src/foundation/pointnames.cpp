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

bool CPntNames::IncrementName(QString &name) const
{
    qsizetype prefix = name.size();
    while (prefix > 0 && name[prefix - 1] >= '0' && name[prefix - 1] <= '9')
        --prefix;
    const QString following = name.left(prefix) + next(name.mid(prefix));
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
    return first != last && fromFirst * fromLast < 0;
}
