#include "datamodel/tables/longtext.h"

QString setFittingText(TableRecord &record, int field, QString text)
{
    while (!record.setText(field, text) && !text.isEmpty())
        text.chop(text.back().isLowSurrogate() ? 2 : 1);
    return text;
}

bool setLongText(TableRecord &record, int field, int more, const QString &text)
{
    if (record.setText(field, text))
        return true;
    if (more < 0)
        return false;
    QString first = setFittingText(record, field, text);
    // Blanks at the end of a field are lost, so they are stored at the start of the second field.
    while (first.endsWith(' '))
        first.chop(1);
    return !first.isEmpty() && record.setText(field, first) && record.setText(more, text.mid(first.size()));
}

QString longText(const TableRecord &record, int field, int more)
{
    const QString text = record.text(field);
    return more < 0 || record.isBlank(more) ? text : text + record.text(more);
}
