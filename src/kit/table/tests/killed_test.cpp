// Kills the program again and again while it stores records.
#include "kit/table/table.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <csignal>
#include <random>
#include <sys/wait.h>
#include <unistd.h>

static const std::vector<TableOrder> byName = {{{"NAME"}, true, {}}};

// Stores one record after the other, changes some again, uses some batches, and reports each number as soon as it is
// safe.
[[noreturn]] static void storeUntilKilled(const QString &path, int acknowledgements)
{
    Table table;
    if (table.open(path, byName) != TableError::None)
        _exit(1);
    TableRecord record = table.newRecord();
    const auto append = [&](int value) {
        record.setInteger(0, value);
        record.setInteger(1, value);
        record.setInteger(3, value);
        if (table.append(record) != TableError::None)
            _exit(2);
    };
    for (int value = table.recordCount() + 1;; ++value) {
        if (value % 7 == 0) {
            table.beginBatch();
            for (int i = 0; i < 50; ++i)
                append(value++);
            if (table.commitBatch() != TableError::None)
                _exit(3);
            --value;
        } else {
            append(value);
        }
        auto older = table.read(value / 2 + 1);
        older->setInteger(1, -value);
        older->setInteger(3, -value);
        if (table.update(value / 2 + 1, *older) != TableError::None)
            _exit(4);
        if (write(acknowledgements, &value, sizeof value) != sizeof value)
            _exit(5);
    }
}

TEST(Killed, EveryAcknowledgedRecordIsThere)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("points.dbf");
    {
        Table table;
        ASSERT_EQ(
            table.create(path, {{"NAME", 'C', 10}, {"EAST", 'N', 10}, {"GAP", 'C', 250}, {"NORTH", 'N', 10}}, byName),
            TableError::None);
    }
    std::mt19937 random(11);
    int acknowledged = 0;
    for (int round = 0; round < 100 || acknowledged < 1000; ++round) {
        int ends[2] = {};
        ASSERT_EQ(pipe(ends), 0);
        const pid_t child = fork();
        if (child == 0)
            storeUntilKilled(path, ends[1]);
        close(ends[1]);
        usleep(static_cast<useconds_t>(1000 + random() % 20000));
        kill(child, SIGKILL);
        int status = 0;
        waitpid(child, &status, 0);
        ASSERT_TRUE(WIFSIGNALED(status)) << "ended by itself: " << WEXITSTATUS(status);
        for (int value = 0; read(ends[0], &value, sizeof value) == sizeof value;)
            acknowledged = value;
        close(ends[0]);

        Table table;
        ASSERT_EQ(table.open(path, byName), TableError::None);
        ASSERT_GE(table.recordCount(), acknowledged);
        ASSERT_EQ(table.orderCount(0), table.recordCount());
        ASSERT_EQ(table.damagedCount() + table.missingCount(), 0);
        for (int number = 1; number <= table.recordCount(); ++number) {
            const auto record = table.read(number);
            ASSERT_EQ(record->integer(0), number);
            ASSERT_EQ(record->integer(1), record->integer(3)) << "half of a change in " << number;
        }
    }
}
