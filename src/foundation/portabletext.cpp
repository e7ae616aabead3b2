#include "foundation/portabletext.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

QStringView withoutLeadingSpace(QStringView text)
{
    while (!text.isEmpty() && text.front().isSpace())
        text = text.mid(1);
    return text;
}

QString chopped(const QString &text, bool (*isBlank)(QChar))
{
    const auto first = std::find_if_not(text.begin(), text.end(), isBlank);
    const auto last = std::find_if_not(text.rbegin(), std::make_reverse_iterator(first), isBlank).base();
    return QString(first, last - first);
}

} // namespace

int tatoi(QStringView text)
{
    text = withoutLeadingSpace(text);
    const bool isNegative = text.startsWith('-');
    if (isNegative || text.startsWith('+'))
        text = text.mid(1);
    qint64 value = 0;
    for (const QChar c : text) {
        if (!isDigit(c))
            break;
        value = std::min<qint64>(value * 10 + (c.unicode() - '0'), std::numeric_limits<int>::max());
    }
    return static_cast<int>(isNegative ? -value : value);
}

double tatof(QStringView text)
{
    QByteArray digits = withoutLeadingSpace(text).toLatin1();
    if (digits.startsWith('+'))
        digits.remove(0, 1);
    double value = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), value);
    return std::isfinite(value) ? value : 0;
}

bool str_isIntStr(const QString &text)
{
    QString digits = str_blankChop(text);
    if (digits.isEmpty())
        return false;
    if (digits.endsWith('.'))
        digits.chop(1);
    if (digits.startsWith('-') || digits.startsWith('+'))
        digits.remove(0, 1);
    else if (digits.isEmpty())
        return false;
    return std::all_of(digits.begin(), digits.end(), isDigit);
}

QString str_blankChop(const QString &text)
{
    return chopped(text, [](QChar c) { return c == ' '; });
}

QString str_whitespaceChop(const QString &text)
{
    return chopped(text, [](QChar c) { return c == ' ' || c == '\t'; });
}

PathParts wce_splitPath(const QString &path)
{
    const qsizetype separator = std::max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
    const qsizetype dot = path.lastIndexOf('.');
    const qsizetype end = dot > separator ? dot : path.size();
    return {path.left(separator + 1), path.mid(separator + 1, end - separator - 1), path.mid(end)};
}

QString wce_makePath(const QString &folder, const QString &name, const QString &extension)
{
    QString path = folder;
    if (!path.isEmpty() && !path.endsWith('/') && !path.endsWith('\\'))
        path += '/';
    path += name;
    if (!extension.isEmpty() && !extension.startsWith('.'))
        path += '.';
    return path + extension;
}

DescriptionParts fcode_brkDesc(const QString &description, QChar codeSeparator, QChar numberSeparator)
{
    const qsizetype end = description.indexOf(codeSeparator);
    if (end <= 0)
        return {{}, 0, description};
    const QString token = description.left(end);
    const QString rest = description.mid(end + 1);
    const qsizetype number = token.indexOf(numberSeparator);
    if (number < 0)
        return {token, 0, rest};
    return {token.left(number), tatoi(QStringView(token).mid(number + 1)), rest};
}
