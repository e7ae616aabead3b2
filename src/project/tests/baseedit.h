#pragma once

#include "project/baserecords.h"
#include "project/projectsession.h"

#include <gtest/gtest.h>

#include <map>

/// What the surveyor means who gives the last record of that kind these numbers, in the project's unit.
inline std::optional<BaseWord> correctLast(
    CQuillmarkDoc &project, const QByteArray &kind, const std::map<QString, double> &numbers)
{
    qint64 line = 0;
    QStringList fields;
    EXPECT_FALSE(project.rawFile().readRecords([&](qint64 at, QByteArrayView text, bool) {
        if (!text.startsWith(kind))
            return;
        line = at;
        fields = QString::fromUtf8(text).split(',');
    }));
    for (QString &field : fields) {
        if (const auto number = numbers.find(field.left(2)); number != numbers.end())
            field = number->first + QString::number(number->second, 'f', 11);
    }
    std::optional<BaseWord> word;
    EXPECT_FALSE(BaseRecords(project).readCorrection(line, fields.join(','), word));
    return word;
}
