#include "foundation/files/filetext.h"

#include "kit/table/codepage.h"

QString textFromFile(const QByteArray &bytes)
{
    QString text = isUtf8(bytes) ? QString::fromUtf8(bytes) : fromWindows1252(bytes);
    if (text.startsWith(QChar::ByteOrderMark))
        text.remove(0, 1);
    return text.replace(QLatin1String("\r\n"), QLatin1String("\n"));
}

QByteArray textForFile(const QString &text)
{
    QString lines = text;
    lines.replace('\n', QLatin1String("\r\n"));
    const auto narrow = toWindows1252(lines);
    // Some texts, such as "Ã©", would be taken for UTF-8 when read back.
    const bool isClear = narrow && (!isUtf8(*narrow) || QString::fromUtf8(*narrow) == lines);
    return isClear ? *narrow : lines.toUtf8();
}
