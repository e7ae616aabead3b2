#pragma once

#include "kit/table/tablerecord.h"

/// Stores as much of a text as the field takes, whole characters only, and returns that part.
QString setFittingText(TableRecord &record, int field, QString text);

// Texts that are longer than their old field go on in a further one, which older programs pass over.
// A place of -1 stands for a table without that field.

/// False when the text does not fit, or has letters that the table's code page lacks.
bool setLongText(TableRecord &record, int field, int more, const QString &text);
QString longText(const TableRecord &record, int field, int more);
