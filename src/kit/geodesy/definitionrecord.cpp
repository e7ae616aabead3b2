#include "kit/geodesy/definitionrecord.h"

#include <QtEndian>

#include <bit>
#include <cstring>

namespace geodesy {

double DefinitionRecord::get(NumberField field) const
{
    return std::bit_cast<double>(qFromLittleEndian<quint64>(m_bytes.constData() + field.offset));
}

int DefinitionRecord::get(ShortField field) const
{
    return qFromLittleEndian<qint16>(m_bytes.constData() + field.offset);
}

QString DefinitionRecord::get(TextField field) const
{
    const char *start = m_bytes.constData() + field.offset;
    const QByteArray text(start, qsizetype(strnlen(start, std::size_t(field.size))));
    const QString read = QString::fromUtf8(text);
    // Other devices write 8-bit characters, which are no valid UTF-8.
    return read.contains(QChar::ReplacementCharacter) ? QString::fromLatin1(text) : read;
}

void DefinitionRecord::set(NumberField field, double value)
{
    qToLittleEndian(std::bit_cast<quint64>(value), m_bytes.data() + field.offset);
}

void DefinitionRecord::set(ShortField field, int value)
{
    qToLittleEndian(qint16(value), m_bytes.data() + field.offset);
}

void DefinitionRecord::set(TextField field, const QString &value)
{
    QString fitting = value;
    while (fitting.toUtf8().size() >= field.size)
        fitting.chop(1);
    const QByteArray text = fitting.toUtf8();
    std::memset(m_bytes.data() + field.offset, 0, std::size_t(field.size));
    std::memcpy(m_bytes.data() + field.offset, text.constData(), std::size_t(text.size()));
}

} // namespace geodesy
