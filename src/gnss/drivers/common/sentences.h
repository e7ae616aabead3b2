#pragma once

#include "gnss/drivers/messagehelpers.h"
#include <QString>

/// Returns whether the checksum of a "$" sentence is wrong or incomplete. A sentence without a checksum is not damaged.
inline bool isDamagedSentence(QByteArrayView line)
{
    if (!line.startsWith('$') || line.startsWith("$>") || !line.contains('*'))
        return false;
    return line.size() < 4 || line[line.size() - 3] != '*' || !ValidateMessageChecksum(line);
}

// An empty field leaves `target` unchanged.
inline void takeField(const MessageFields &fields, int field, QString &target)
{
    if (!fields.GetField(field).isEmpty())
        target = QString::fromLatin1(fields.GetField(field));
}

inline void takeField(const MessageFields &fields, int field, int &target)
{
    target = fields.GetFieldInt(field).value_or(target);
}

inline void takeField(const MessageFields &fields, int field, double &target, double factor = 1)
{
    if (const std::optional<double> value = fields.GetFieldDouble(field))
        target = *value * factor;
}
