#include "plainfront.h"

#include <QRegularExpression>
#include <cmath>
#include <cstdarg>

std::optional<double> PlainFront::metres(const StationWorld &world) const
{
    if (isReflectorless)
        return world.distanceToWall();
    const auto path = world.pathToPrism();
    return path ? std::optional(*path + constantOriginMm() / 1000 + ownConstant) : std::nullopt;
}

QByteArray PlainFront::print(const char *format, ...)
{
    va_list values;
    va_start(values, format);
    const QString text = QString::vasprintf(format, values);
    va_end(values);
    return text.toLatin1();
}

QByteArray PlainFront::dms(double degrees, int decimals)
{
    const long perSecond = std::lround(std::pow(10, decimals));
    const long parts = std::lround(std::abs(degrees) * 3600 * double(perSecond)) % (1296000 * perSecond);
    const long minutes = parts / (60 * perSecond);
    return print("%03ld%02ld", minutes / 60, minutes % 60)
        + QByteArray::number(qint64(parts % (60 * perSecond))).rightJustified(2 + decimals, '0');
}

QByteArray PlainFront::packed(double degrees)
{
    return (degrees < 0 ? "-" : "") + QByteArray::number(dms(degrees).left(3).toInt()) + '.' + dms(degrees).mid(3);
}

double PlainFront::fromDms(const QByteArray &digits)
{
    return digits.chopped(4).toInt() + digits.right(4).left(2).toInt() / 60.0 + digits.right(2).toInt() / 3600.0;
}

double PlainFront::fromPacked(const QByteArray &text) { return fromDms(QByteArray(text).replace('.', "")); }

QByteArray PlainFront::withXor(const QByteArray &text)
{
    int check = 0;
    for (const char byte : text)
        check ^= byte;
    return text + print("%03d\x03", check);
}

QByteArrayList PlainFront::match(const QByteArray &text, const char *pattern)
{
    const QRegularExpression whole(QRegularExpression::anchoredPattern(QLatin1String(pattern)));
    QByteArrayList groups;
    for (const QString &group : whole.match(QString::fromLatin1(text)).capturedTexts())
        groups += group.toLatin1();
    return groups;
}

std::unique_ptr<PlainFront> makeFront(const QByteArray &model)
{
    for (const auto make : {makeWordFront, makeListFront, makeCodeFront, makeLabelFront, makeLineFront})
        if (auto front = make(model))
            return front;
    return nullptr;
}
