#include "foundation/writtennumbers.h"

#include <QLocale>
#include <QRegularExpression>

QString withThousands(qint64 number)
{
    constexpr QChar thinSpace(0x202f); // does not allow a line break
    QString text = QString::number(number);
    for (qsizetype at = text.size() - 3; at > (number < 0 ? 1 : 0); at -= 3)
        text.insert(at, thinSpace);
    return text;
}

QString withDecimalPoints(QString typed)
{
    if (!typed.contains(u','))
        return typed;
    // Each number is checked separately: 1,5+2,5 has two. In 1,234.5 and 6,638,020 no comma is a decimal sign.
    static const QRegularExpression decimal(QStringLiteral(R"((?<![\d.,])\d*,\d+(?![\d.,]))"));
    static const QRegularExpression thousands(QStringLiteral(R"(^[1-9]\d{0,2},\d{3}$)"));
    const bool isCustom = QLocale().decimalPoint() == u",";
    const QString original = typed;
    for (const auto &number : decimal.globalMatch(original)) {
        if (isCustom || !thousands.match(number.capturedView()).hasMatch())
            typed[original.indexOf(u',', number.capturedStart())] = u'.';
    }
    return typed;
}
