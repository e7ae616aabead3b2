#include "foundation/pointnames.h"

#include "foundation/portabletext.h"

#include <algorithm>

// Adds one to a number of any length. Removes leading zeros, except from numbers with more than nine digits, in which
// they have a meaning.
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

/// Returns the index at which the number at the end begins.
static qsizetype beginningOfNumber(const QString &name)
{
    qsizetype size = name.size();
    while (size > 0 && isDigit(name.at(size - 1)))
        --size;
    return size;
}

QString withoutTrailingNumber(const QString &name) { return name.left(beginningOfNumber(name)); }

bool CPntNames::IncrementName(QString &name) const
{
    const qsizetype number = beginningOfNumber(name);
    // The fast way for most names: a search for a free name may pass a million of them.
    if (number < name.size() && name.at(number) != '0' && name.back() != '9' && name.size() <= m_maxNameLength) {
        name.back() = QChar(name.back().unicode() + 1);
        return true;
    }
    const QString following = name.left(number) + next(name.mid(number));
    if (following.size() > m_maxNameLength)
        return false;
    name = following;
    return true;
}

void CPntNames::SetMaxNameLen(int length) { m_maxNameLength = length; }

// Compares as if both names were filled with blanks in front up to the maximum length. Creates no texts, because a
// search calls this function for every point.
int CPntNames::CompareNames(const QString &a, const QString &b) const
{
    const auto blanksBefore
        = [this](const QString &name) { return std::max<qsizetype>(0, m_maxNameLength - name.size()); };
    const qsizetype more = blanksBefore(a) - blanksBefore(b);
    if (more < 0)
        return -CompareNames(b, a);
    const QStringView other(b), overBlanks = other.first(more);
    const auto letter = std::ranges::find_if(overBlanks, [](QChar c) { return c != ' '; });
    if (letter != overBlanks.end())
        return QChar(' ') < *letter ? -1 : 1;
    const int difference = QStringView(a).compare(other.sliced(more));
    return difference < 0 ? -1 : difference > 0;
}

bool CPntNames::IsNameInRange(const QString &name, const QString &first, const QString &last) const
{
    if (name == first || name == last)
        return true;
    const int fromFirst = CompareNames(name, first);
    const int fromLast = CompareNames(name, last);
    if (first == last || fromFirst * fromLast >= 0)
        return false;
    const QString beginning = withoutTrailingNumber(first);
    if (beginning != withoutTrailingNumber(last))
        return true;
    // Shorter names come before longer ones, so C1 and 10A would lie between 100 and 200.
    if (!name.startsWith(beginning))
        return false;
    const auto afterNumber = std::find_if_not(name.begin() + beginning.size(), name.end(), isDigit);
    const QString numbered = name.first(afterNumber - name.begin());
    return numbered.size() > beginning.size() && (numbered == name || IsNameInRange(numbered, first, last));
}
