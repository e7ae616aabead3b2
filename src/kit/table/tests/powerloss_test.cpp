// If a medium loses power, any part of what was written since the last flush may remain, sector by sector. This test
// replaces the functions with which the table writes, so that it can try many such parts.
#include "kit/table/table.h"
#include "support/lostmedium.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <cerrno>
#include <random>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

constexpr qint64 sectorSize = 512;

class Medium {
public:
    void start(const QString &path)
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        m_now = file.readAll();
        flush();
        isWatching = true;
    }
    void write(const char *bytes, qint64 size, qint64 offset)
    {
        if (m_now.size() < offset + size)
            m_now.resize(offset + size, '\0');
        m_now.replace(offset, size, QByteArray(bytes, size));
        for (qint64 sector = offset / sectorSize; sector * sectorSize < offset + size; ++sector)
            m_versions[sector].push_back(m_now.mid(sector * sectorSize, sectorSize));
        m_sizes.push_back(m_now.size());
        crash();
    }
    void resize(qint64 size)
    {
        m_now.resize(size, '\0');
        m_sizes.push_back(size);
        crash();
    }
    void flush()
    {
        crash();
        m_durable = m_now;
        m_versions.clear();
        m_sizes = {m_now.size()};
    }

    bool isWatching = false;
    std::function<void(const QByteArray &)> check;

private:
    void crash()
    {
        if (!isWatching || !check)
            return;
        isWatching = false;
        for (int i = 0; i < 6; ++i)
            check(remains());
        isWatching = true;
    }
    QByteArray remains()
    {
        QByteArray file = m_durable;
        for (const auto &[sector, versions] : m_versions) {
            const std::size_t choice = m_random() % (versions.size() + 1);
            // Sectors that were never written contain zeros or the remains of a deleted file.
            if (file.size() < (sector + 1) * sectorSize)
                file.resize((sector + 1) * sectorSize, m_random() % 2 ? '\0' : '7');
            if (choice < versions.size())
                file.replace(sector * sectorSize, versions[choice].size(), versions[choice]);
        }
        const qint64 size = m_sizes[m_random() % m_sizes.size()];
        return file.size() < size ? file + QByteArray(size - file.size(), '\0') : file.left(size);
    }

    QByteArray m_durable;
    QByteArray m_now;
    std::map<qint64, std::vector<QByteArray>> m_versions;
    std::vector<qint64> m_sizes;
    std::mt19937 m_random{7};
};

Medium medium;
int callsLeft = -1; // number of calls until the medium refuses all; never if below 0

bool isAllowed()
{
    if (callsLeft == 0) {
        errno = EIO;
        return false;
    }
    callsLeft -= callsLeft > 0;
    return true;
}

} // namespace

extern "C" {
ssize_t pwrite(int file, const void *bytes, size_t size, off_t offset)
{
    if (!isAllowed())
        return -1;
    const ssize_t written = syscall(SYS_pwrite64, file, bytes, size, offset);
    if (medium.isWatching && written > 0)
        medium.write(static_cast<const char *>(bytes), written, offset);
    return written;
}
int ftruncate(int file, off_t size) noexcept
{
    if (!isAllowed())
        return -1;
    const int result = static_cast<int>(syscall(SYS_ftruncate, file, size));
    if (medium.isWatching && result == 0)
        medium.resize(size);
    return result;
}
int fdatasync(int)
{
    if (!isAllowed())
        return -1;
    if (medium.isWatching)
        medium.flush();
    return 0;
}
}

TEST(PowerLoss, KeepsEveryAcknowledgedChangeAndNoHalfOne)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("points.dbf");
    const QString copy = folder.filePath("copy.dbf");
    const std::vector<TableOrder> byName = {{{"NAME"}, true, {}}};
    Table table;
    // Two numbers that must always be equal. They are far enough apart to be in different sectors in some records.
    ASSERT_EQ(table.create(path, {{"NAME", 'C', 8}, {"EAST", 'N', 12}, {"GAP", 'C', 200}, {"NORTH", 'N', 12}}, byName),
        TableError::None);

    using State = std::map<QString, int>;
    State acknowledged;
    State intended;
    int checks = 0;
    medium.check = [&](const QByteArray &remains) {
        QFile file(copy);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(remains) == remains.size());
        file.close();
        Table found;
        ASSERT_EQ(found.open(copy, byName), TableError::None);
        State state;
        for (int number = found.first(0); number; number = found.next(0, number)) {
            const auto record = found.read(number);
            EXPECT_EQ(record->integer(1), record->integer(3)) << "half of a change";
            state[record->text(0).trimmed()] = record->integer(1);
        }
        EXPECT_TRUE(state == acknowledged || state == intended) << "half of a batch";
        EXPECT_EQ(found.damagedCount(), 0);
        ++checks;
    };
    medium.start(path);

    std::mt19937 random(3);
    const auto record = [&](const QString &name, int value) {
        TableRecord record = table.newRecord();
        EXPECT_TRUE(record.setRightText(0, name) && record.setInteger(1, value) && record.setInteger(3, value));
        return record;
    };
    for (int step = 0; step < 150 && !testing::Test::HasFailure(); ++step) {
        const int changes = 1 + static_cast<int>(random() % 3);
        std::vector<std::function<void()>> calls;
        for (int i = 0; i < changes; ++i) {
            const int value = static_cast<int>(random() % 1000000);
            const int number = table.recordCount() ? 1 + static_cast<int>(random() % table.recordCount()) : 0;
            const QString name = number ? table.read(number)->text(0).trimmed() : QString();
            const int kind = number ? static_cast<int>(random() % 5) : 0;
            if (kind < 2) {
                const QString next = QString("%1.%2").arg(step).arg(i);
                intended[next] = value;
                calls.push_back([&, next, value] { EXPECT_EQ(table.append(record(next, value)), TableError::None); });
            } else if (kind < 4 && intended.count(name)) {
                intended[name] = value;
                calls.push_back([&, name, value, number] {
                    EXPECT_EQ(table.update(number, record(name, value)), TableError::None);
                });
            } else {
                intended.erase(name);
                calls.push_back([&, number] { EXPECT_EQ(table.setDeleted(number, true), TableError::None); });
            }
        }
        table.beginBatch();
        for (const auto &call : calls)
            call();
        EXPECT_EQ(table.commitBatch(), TableError::None);
        acknowledged = intended;
    }
    medium.isWatching = false;
    medium.check = nullptr;
    EXPECT_GT(checks, 1000);
}

TEST(PowerLoss, AMediumThatCanOnlyBeReadAnyMoreIsToldAndLeft)
{
    const QTemporaryDir folder;
    const std::vector<TableOrder> byName = {{{"NAME"}, true, {}}};
    for (int calls = 0; calls < 16; ++calls) {
        const QString path = folder.filePath(QString("points%1.dbf").arg(calls));
        Table table;
        ASSERT_EQ(table.create(path, {{"NAME", 'C', 8}, {"EAST", 'N', 12}}, byName), TableError::None);
        const auto record = [&](const QString &name, int value) {
            TableRecord record = table.newRecord();
            EXPECT_TRUE(record.setRightText(0, name) && record.setInteger(1, value));
            return record;
        };
        const auto change = [&](int value) {
            table.beginBatch();
            table.update(1, record("1", value));
            table.update(2, record("2", value));
            return table.commitBatch();
        };
        ASSERT_EQ(table.append(record("1", 5)), TableError::None);
        ASSERT_EQ(table.append(record("2", 5)), TableError::None);

        callsLeft = calls;
        const bool isStored = change(6) == TableError::None;
        const bool isNextStored = table.append(record("3", 7)) == TableError::None;
        EXPECT_TRUE(isNextStored || callsLeft == 0);
        table.close();
        callsLeft = -1;
        ASSERT_EQ(table.open(path, byName), TableError::None);
        const int east = table.read(1)->integer(1);
        EXPECT_EQ(table.read(2)->integer(1), east);
        EXPECT_TRUE(east == 6 || !isStored);
    }
}

namespace {

/// A table with a few points on a card that is removed and inserted again.
struct Card : testing::Test {
    const QTemporaryDir folder;
    const QString path = folder.filePath("points.dbf"), away = folder.filePath("away");
    const std::vector<TableOrder> byName = {{{"NAME"}, true, {}}};
    Table table;

    void SetUp() override
    {
        ASSERT_EQ(
            table.create(path, {{"NAME", 'C', 8}, {"EAST", 'N', 12}, {"GAP", 'C', 250}}, byName), TableError::None);
        for (int i = 1; i <= 3; ++i)
            ASSERT_EQ(table.append(record(QString::number(i), i)), TableError::None);
    }
    void TearDown() override { callsLeft = -1; }
    TableRecord record(const QString &name, int value) const
    {
        TableRecord record = table.newRecord();
        EXPECT_TRUE(record.setRightText(0, name) && record.setInteger(1, value));
        return record;
    }
    QString contents() const
    {
        QString all;
        for (int number = table.first(0); number; number = table.next(0, number)) {
            const auto record = table.read(number);
            all += record ? record->text(0).trimmed() + '=' + record->text(1).trimmed() + ' ' : "? ";
        }
        return all;
    }
    bool isOpenElsewhere() const { return Table().open(path) == TableError::InUse; }

    void takeOut() const
    {
        invalidateOpenFiles(path);
        ASSERT_TRUE(QFile::rename(path, away));
    }
    void putBack() const { ASSERT_TRUE(QFile::rename(away, path)); }
};

} // namespace

TEST_F(Card, WorkGoesOnAfterAnyRefusedCall)
{
    const std::pair<const char *, std::function<void()>> changes[]
        = {{"1=1 2=2 3=3 4=4 ", [&] { table.append(record("4", 4)); }},
            {"1=8 2=2 3=3 ", [&] { table.update(1, record("1", 8)); }}, {"1=8 2=8 3=3 4=4 ", [&] {
                                                                             table.update(1, record("1", 8));
                                                                             table.update(2, record("2", 8));
                                                                             table.append(record("4", 4));
                                                                         }}};
    for (const bool isTakenOut : {false, true}) {
        for (const auto &[after, change] : changes) {
            for (int calls = 0; calls < 16; ++calls) {
                SCOPED_TRACE(QString("%1, %2, out: %3").arg(after).arg(calls).arg(isTakenOut).toStdString());
                table.close();
                QFile::remove(path);
                SetUp();
                callsLeft = calls;
                table.beginBatch();
                change();
                const bool isStored = table.commitBatch() == TableError::None;
                if (isTakenOut)
                    takeOut();
                callsLeft = -1;
                if (isTakenOut) {
                    EXPECT_EQ(table.append(record("5", 5)), TableError::FileUnavailable);
                    putBack();
                }
                const QString now = isStored ? after : "1=1 2=2 3=3 ";
                EXPECT_EQ(contents(), now);
                EXPECT_EQ(table.append(record("5", 5)), TableError::None);
                EXPECT_TRUE(isOpenElsewhere());
                table.close();
                ASSERT_EQ(table.open(path, byName), TableError::None);
                EXPECT_EQ(contents(), now + "5=5 ");
                if (HasFailure())
                    return;
            }
        }
    }
}

TEST_F(Card, AnotherCardWithAsManyPointsIsLeftAlone)
{
    takeOut();
    Table other;
    ASSERT_TRUE(QFile::copy(away, path));
    ASSERT_EQ(other.open(path, byName), TableError::None);
    ASSERT_EQ(other.update(2, record("2", 7)), TableError::None);
    other.close();
    const auto bytes = [this] {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    const QByteArray before = bytes();
    EXPECT_EQ(table.append(record("4", 4)), TableError::ReplacedByOthers);
    EXPECT_EQ(table.update(1, record("1", 4)), TableError::ReplacedByOthers);
    EXPECT_EQ(bytes(), before);
    ASSERT_TRUE(QFile::remove(path));
    putBack();
    EXPECT_EQ(table.append(record("4", 4)), TableError::None);
    EXPECT_EQ(contents(), "1=1 2=2 3=3 4=4 ");
}
