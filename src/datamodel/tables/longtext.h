#pragma once

#include "kit/table/tablerecord.h"

/// Stores as many characters of a text as fit into the field, and returns these.
QString setFittingText(TableRecord &record, int field, QString text);

// A text that is too long for its original field continues in a second one, `more`, which older programs ignore. `more`
// is -1 in a table without the second field.

/// Returns false if the text does not fit, or has characters that the table's code page lacks.
bool setLongText(TableRecord &record, int field, int more, const QString &text);
QString longText(const TableRecord &record, int field, int more);
