#include "kit/table/readdecimal.h"
#include "kit/table/table.h"

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <csignal>
#include <fcntl.h>
#include <random>
#include <sys/resource.h>
#include <unistd.h>

namespace {

enum { Name, Height, Visible, Day };

const std::vector<TableField> fields = {{"NAME", 'C', 8}, {"HEIGHT", 'N', 10, 3}, {"VISIBLE", 'L', 1}, {"DAY", 'D', 8}};
const std::vector<TableOrder> byName = {{{"NAME"}, true, {}}};

class TableTest : public testing::Test {
protected:
    TableRecord record(const QString &name, double height = 0)
    {
        TableRecord record = table.newRecord();
        EXPECT_TRUE(record.setRightText(Name, name) && record.setNumber(Height, height));
        return record;
    }
    int find(const QString &name) { return table.find(0, table.key(0, record(name))); }
    QStringList names() const
    {
        QStringList names;
        for (int number = table.first(0); number; number = table.next(0, number))
            names << table.read(number)->text(Name).trimmed();
        return names;
    }
    QByteArray bytes() const
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    void write(const QByteArray &bytes) const
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    }

    QTemporaryDir folder;
    QString path = folder.filePath("points.dbf");
    Table table;
};

} // namespace

TEST_F(TableTest, KeepsValuesAndTellsBlankFromZero)
{
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    TableRecord full = record("Tür", -12.3456);
    EXPECT_TRUE(full.setFlag(Visible, false) && full.setDate(Day, QDate(2024, 2, 29)));
    EXPECT_FALSE(full.setText(Name, "ÄÄÄÄÄ")) << "ten bytes do not fit into eight";
    EXPECT_FALSE(full.setNumber(Height, 1e9));
    EXPECT_EQ(table.append(full), TableError::None);
    EXPECT_EQ(table.append(record("2", 0)), TableError::None);
    EXPECT_EQ(table.append(record("1", NAN)), TableError::None);

    ASSERT_EQ(table.open(path, byName), TableError::None);
    const auto read = table.read(1);
    EXPECT_EQ(read->text(Name).trimmed(), "Tür");
    EXPECT_DOUBLE_EQ(*read->number(Height), -12.346);
    EXPECT_EQ(read->flag(Visible), false);
    EXPECT_EQ(read->date(Day), QDate(2024, 2, 29));
    EXPECT_EQ(table.read(2)->number(Height), 0);
    EXPECT_FALSE(table.read(2)->flag(Visible));
    EXPECT_FALSE(table.read(3)->number(Height));
    EXPECT_TRUE(table.read(3)->isBlank(Height));
    EXPECT_FALSE(table.read(4));
    EXPECT_FALSE(table.read(0));
}

TEST_F(TableTest, WalksInOrderAndSkipsDeletedRecords)
{
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    for (const char *name : {"10", "9", "A1", "100", "2"})
        ASSERT_EQ(table.append(record(name, 5)), TableError::None);
    EXPECT_EQ(names(), QStringList({"2", "9", "10", "A1", "100"}));
    EXPECT_EQ(table.append(record("9")), TableError::DuplicateKey);
    EXPECT_EQ(find("10"), 1);
    EXPECT_EQ(find("11"), 0);

    EXPECT_EQ(table.setDeleted(2, true), TableError::None);
    EXPECT_EQ(table.next(0, 2), 1) << "walking goes on from where a deleted record stood";
    EXPECT_EQ(table.previous(0, 1), 5);
    EXPECT_EQ(find("9"), 0);
    EXPECT_TRUE(table.read(2)->isDeleted()) << "but its number still reaches it";
    EXPECT_EQ(table.append(record("9")), TableError::None);
    EXPECT_EQ(table.setDeleted(2, false), TableError::DuplicateKey);
    EXPECT_EQ(table.update(1, record("9")), TableError::DuplicateKey);
    EXPECT_EQ(table.update(1, record("11")), TableError::None);
    EXPECT_EQ(names(), QStringList({"2", "9", "11", "A1", "100"}));

    EXPECT_EQ(table.pack(), TableError::None);
    EXPECT_EQ(table.recordCount(), 5);
    EXPECT_EQ(names(), QStringList({"2", "9", "11", "A1", "100"}));
}

TEST_F(TableTest, GetsMoreFields)
{
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    ASSERT_EQ(table.append(record("1", 5)), TableError::None);
    ASSERT_EQ(table.append(record("2", 6)), TableError::None);
    ASSERT_EQ(table.setDeleted(1, true), TableError::None);
    ASSERT_EQ(table.addFields({{"NOTE", 'C', 20}}), TableError::None);
    EXPECT_TRUE(table.read(1)->isDeleted());
    EXPECT_EQ(table.read(2)->number(Height), 6);
    EXPECT_TRUE(table.read(2)->isBlank(table.field("NOTE")));
    EXPECT_EQ(names(), QStringList("2"));
}

TEST_F(TableTest, SortsByAnyFieldAndFindsByTheBeginningOfAKey)
{
    const std::vector<TableOrder> orders = {byName[0],
        {{"HEIGHT", "NAME"}, false, [](const TableRecord &record) { return record.number(Height).value_or(0) < 50; }}};
    ASSERT_EQ(table.create(path, fields, orders), TableError::None);
    const double heights[] = {10, -20, NAN, 9, -3, 0, 99, 9};
    for (const double height : heights)
        ASSERT_EQ(table.append(record(QString::number(8 - table.recordCount()), height)), TableError::None);
    EXPECT_EQ(table.sorted(Height), std::vector<int>({3, 2, 5, 6, 4, 8, 1, 7}));
    EXPECT_EQ(table.sorted(Height, true), std::vector<int>({7, 1, 8, 4, 6, 5, 2, 3}));
    EXPECT_EQ(table.orderCount(1), 7) << "99 is filtered out";
    EXPECT_EQ(table.find(1, table.key(1, record("", 9), 1)), 8) << "of two with this height the one named 1";
    EXPECT_EQ(table.find(1, table.key(1, record("", 8), 1)), 0);
}

TEST_F(TableTest, ManyRecordsInAnyOrder)
{
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    std::vector<int> numbers(20000);
    table.beginBatch();
    for (int i = 0; i < 20000; ++i)
        ASSERT_EQ(table.append(record(QString::number(i * 7919 % 20000))), TableError::None);
    ASSERT_EQ(table.commitBatch(), TableError::None);
    for (int i = 0; i < 20000; i += 3)
        ASSERT_EQ(table.setDeleted(find(QString::number(i)), true), TableError::None);
    const auto check = [&] {
        int expected = 1;
        for (int number = table.first(0); number; number = table.next(0, number)) {
            ASSERT_EQ(table.read(number)->text(Name).trimmed(), QString::number(expected));
            expected += expected % 3 == 2 ? 2 : 1;
        }
        EXPECT_GE(expected, 20000);
    };
    check();
    ASSERT_EQ(table.open(path, byName), TableError::None);
    check();
}

TEST_F(TableTest, ABatchIsAllOrNothing)
{
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    ASSERT_EQ(table.append(record("1", 1)), TableError::None);
    const QByteArray before = bytes();
    table.beginBatch();
    for (int i = 2; i < 60000; ++i)
        ASSERT_EQ(table.append(record(QString::number(i))), TableError::None);
    EXPECT_EQ(table.update(1, record("0", 7)), TableError::None);
    EXPECT_EQ(table.update(5, record("x", 7)), TableError::None);
    EXPECT_EQ(table.read(5)->number(Height), 7);
    table.dropBatch();
    EXPECT_EQ(names(), QStringList("1"));
    EXPECT_EQ(table.read(1)->number(Height), 1);
    EXPECT_EQ(bytes(), before);
}

TEST_F(TableTest, ChangesOfManyNeighboursReachEachItsRecord)
{
    constexpr int count = 6000;
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    table.beginBatch();
    for (int i = 1; i <= count; ++i)
        ASSERT_EQ(table.append(record(QString::number(i), i)), TableError::None);
    ASSERT_EQ(table.commitBatch(), TableError::None);
    // A whole range of records, some with gaps of different width, and the last record.
    const auto isChanged
        = [](int i) { return (i > 1000 && i < 4000) || (i > 4500 && i % (i / 500) == 0) || i == count; };
    const auto isGone = [](int i) { return i % 700 == 0; };
    table.beginBatch();
    for (int i = 1; i <= count; ++i) {
        if (isChanged(i))
            ASSERT_EQ(
                table.update(i, record(i % 5 ? QString::number(i) : QString("N%1").arg(i), -i)), TableError::None);
        if (isGone(i))
            ASSERT_EQ(table.setDeleted(i, true), TableError::None);
    }
    ASSERT_EQ(table.append(record("new", 1)), TableError::None);
    ASSERT_EQ(table.commitBatch(), TableError::None);
    ASSERT_EQ(table.open(path, byName), TableError::None);
    std::vector<std::pair<QString, double>> found(count + 2);
    ASSERT_TRUE(table.readInParallel(1, table.recordCount(), [&](int number, const TableRecord &read) {
        found[std::size_t(number)] = {read.text(Name).trimmed(), read.number(Height).value_or(0)};
    }));
    for (int i = 1; i <= count; ++i) {
        const QString name = isChanged(i) && i % 5 == 0 ? QString("N%1").arg(i) : QString::number(i);
        const auto expected = isGone(i) ? std::pair(QString(), 0.0) : std::pair(name, isChanged(i) ? -i : double(i));
        ASSERT_EQ(found[std::size_t(i)], expected) << i;
    }
    EXPECT_EQ(found.back().first, "new");
}

TEST_F(TableTest, AnImportFollowsACorrectionOfManyRecords)
{
    constexpr int few = 100, many = 60'000; // `many` is enough to write records before their batch is committed
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    const auto addAll = [this](int first, int last) {
        table.beginBatch();
        for (int i = first; i <= last; ++i)
            ASSERT_EQ(table.append(record(QString::number(i), i)), TableError::None);
    };
    addAll(1, few);
    ASSERT_EQ(table.commitBatch(), TableError::None);
    table.beginBatch();
    for (int i = 1; i <= few; ++i)
        ASSERT_EQ(table.update(i, record(QString::number(i), -i)), TableError::None);
    ASSERT_EQ(table.commitBatch(), TableError::None);
    addAll(few + 1, many);
    ASSERT_EQ(table.update(1, record("1", 7)), TableError::None);
    ASSERT_EQ(table.commitBatch(), TableError::None);

    ASSERT_EQ(table.open(path, byName), TableError::None);
    ASSERT_EQ(table.recordCount(), many);
    for (int i = 1; i <= many; ++i)
        ASSERT_EQ(table.read(i)->number(Height), i == 1 ? 7 : i <= few ? -i : i);
}

// readDecimal() reads all numbers of tables and raw data files.
TEST(ReadDecimal, SaysWhatTheStandardLibrarySays)
{
    std::mt19937 random(3);
    const auto check = [](const std::string &text) {
        double expected = 0.5, read = 0.5;
        const char *begin = text.data(), *end = begin + text.size();
        const auto wanted = std::from_chars(begin, end, expected), got = readDecimal(begin, end, read);
        ASSERT_EQ(got.ptr - begin, wanted.ptr - begin) << text;
        ASSERT_EQ(got.ec, wanted.ec) << text;
        ASSERT_EQ(std::memcmp(&read, &expected, sizeof read), 0) << text << ": " << read;
    };
    for (const char *text : {"", "-", ".", "-.", "5.", ".5", "-0.000", "inf", "-nan", "1e5", "1.5e", "1e400", "+1",
             "1,5", "999999999999999", "9999999999999999", "0.1234567890123456", "000000000000000001"})
        check(text);
    for (int i = 0; i < 200'000; ++i) {
        std::string text;
        for (unsigned length = random() % 18; length > 0; --length)
            text += "0123456789012345678901234567890123456789-.e "[random() % 44];
        check(text);
        const std::string digits = std::to_string(random() * std::uint64_t(random()));
        check(digits.substr(0, digits.size() / 2) + '.' + digits.substr(digits.size() / 2));
    }
}

TEST_F(TableTest, AFullMediumKeepsTheOldState)
{
    std::signal(SIGXFSZ, SIG_IGN);
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    for (int i = 0; i < 10; ++i)
        ASSERT_EQ(table.append(record(QString::number(i))), TableError::None);
    const QByteArray before = bytes();

    rlimit old = {};
    getrlimit(RLIMIT_FSIZE, &old);
    // There is room for only a part of a record: the first write stores this part, and the next one fails.
    const rlimit full = {static_cast<rlim_t>(before.size() + 10), old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_EQ(table.append(record("new")), TableError::WriteFailed);
    table.beginBatch();
    EXPECT_EQ(table.update(1, record("other")), TableError::None);
    EXPECT_EQ(table.append(record("new")), TableError::None);
    EXPECT_EQ(table.commitBatch(), TableError::WriteFailed);
    EXPECT_EQ(find("new"), 0);
    EXPECT_EQ(find("other"), 0);
    EXPECT_EQ(find("0"), 1);
    EXPECT_EQ(table.pack(), TableError::None) << "the packed file is no longer than this one";
    EXPECT_EQ(
        table.create(folder.filePath("long.dbf"), std::vector<TableField>(40, fields[0])), TableError::WriteFailed);
    EXPECT_FALSE(QFile::exists(folder.filePath("long.dbf")));
    setrlimit(RLIMIT_FSIZE, &old);

    ASSERT_EQ(table.open(path, byName), TableError::None);
    EXPECT_EQ(bytes(), before);
    EXPECT_EQ(table.append(record("new")), TableError::None) << "with room again, work goes on";
}

TEST_F(TableTest, WorkGoesOnWhenAMediumThatRefusedTheUndoingWritesAgain)
{
    std::signal(SIGXFSZ, SIG_IGN);
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    for (int i = 0; i < 10; ++i)
        ASSERT_EQ(table.append(record(QString::number(i))), TableError::None);

    rlimit old = {};
    getrlimit(RLIMIT_FSIZE, &old);
    const rlimit refusing = {static_cast<rlim_t>(bytes().size() / 2), old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &refusing);
    table.beginBatch();
    EXPECT_EQ(table.update(10, record("other")), TableError::None);
    EXPECT_EQ(table.append(record("lost")), TableError::None);
    EXPECT_EQ(table.commitBatch(), TableError::WriteFailed);
    EXPECT_EQ(table.append(record("lost")), TableError::WriteFailed);
    setrlimit(RLIMIT_FSIZE, &old);

    EXPECT_EQ(table.append(record("new")), TableError::None);
    ASSERT_EQ(table.open(path, byName), TableError::None);
    EXPECT_EQ(table.recordCount(), 11);
    EXPECT_EQ(find("9"), 10);
    EXPECT_EQ(find("new"), 11);
}

TEST_F(TableTest, NeverReplacesWhatItCannotOpen)
{
    EXPECT_EQ(table.open(path), TableError::Missing);
    write("no table at all, but somebody's file");
    EXPECT_EQ(table.open(path), TableError::NotATable);
    EXPECT_EQ(table.create(path, fields), TableError::Exists);
    EXPECT_EQ(bytes(), "no table at all, but somebody's file");

    const QString other = folder.filePath("other.dbf");
    ASSERT_EQ(table.create(other, fields, byName), TableError::None);
    Table second;
    EXPECT_EQ(second.open(other), TableError::InUse);
    EXPECT_EQ(second.open(other, byName, Table::Access::ReadOnly), TableError::None);
    EXPECT_EQ(second.append(second.newRecord()), TableError::NoAccess);
}

TEST_F(TableTest, ReadsTablesThatWereDamagedOrLeftHalfWritten)
{
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    for (int i = 1; i <= 9; ++i)
        ASSERT_EQ(table.append(record(QString::number(i))), TableError::None);
    table.close();
    const QByteArray good = bytes();
    const int length = 28;
    const int start = good.size() - 1 - 9 * length;

    QByteArray uncounted = good;
    uncounted[4] = 7;
    uncounted.replace(24, 4, QByteArray(4, '\0'));
    write(uncounted);
    ASSERT_EQ(table.open(path, byName), TableError::None);
    EXPECT_EQ(names().size(), 9) << "another program ended before it had counted its last records";
    table.close();
    EXPECT_EQ(bytes(), good);

    write(good.left(start + 7 * length + 5));
    ASSERT_EQ(table.open(path, byName), TableError::None);
    EXPECT_EQ(table.missingCount(), 2);
    EXPECT_EQ(names().size(), 7);
    EXPECT_EQ(table.append(record("8")), TableError::None);
    ASSERT_EQ(table.open(path, byName), TableError::None);
    EXPECT_EQ(table.missingCount(), 0);
    EXPECT_EQ(names().size(), 8);

    QByteArray zeros = good;
    zeros.replace(start + 2 * length, length, QByteArray(length, '\0'));
    write(zeros);
    ASSERT_EQ(table.open(path, byName), TableError::None);
    EXPECT_EQ(table.damagedCount(), 1);
    EXPECT_EQ(names(), QStringList({"1", "2", "4", "5", "6", "7", "8", "9"}));
}

TEST_F(TableTest, AnyDamagedFileIsReadOrRefused)
{
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    for (int i = 1; i <= 20; ++i)
        ASSERT_EQ(table.append(record(QString::number(i), i)), TableError::None);
    table.close();
    const QByteArray good = bytes();
    std::mt19937 random(5);
    int opened = 0;
    for (int i = 0; i < 1000; ++i) {
        QByteArray damaged = good.left(random() % 4 ? good.size() : random() % good.size());
        for (std::size_t flips = 1 + random() % 6; flips > 0 && !damaged.isEmpty(); --flips)
            damaged[random() % 3 ? random() % std::min<qsizetype>(damaged.size(), 64) : random() % damaged.size()]
                = static_cast<char>(random() % 4 ? random() : 0);
        write(damaged);
        if (table.open(path, byName) != TableError::None)
            continue;
        ++opened;
        for (int number = 1; number <= table.recordCount(); ++number)
            if (const auto read = table.read(number))
                for (int field = 0; field < static_cast<int>(table.fields().size()); ++field)
                    (read->text(field), read->number(field), read->date(field), read->flag(field));
        names();
        table.append(table.newRecord());
    }
    EXPECT_GT(opened, 100);
}

TEST_F(TableTest, OlderTablesHoldWindows1252)
{
    ASSERT_EQ(table.create(path, fields, byName), TableError::None);
    table.close();
    QFile::remove(folder.filePath("points.cpg"));
    QFile file(path); // other programs leave these bytes of the header empty
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(16) && file.write(QByteArray(12, '\0')) == 12);
    file.close();
    ASSERT_EQ(table.open(path, byName), TableError::None);
    EXPECT_EQ(table.append(record("Tür€")), TableError::None);
    EXPECT_TRUE(bytes().contains("    T\xfcr\x80"));
    TableRecord polish = table.newRecord();
    EXPECT_FALSE(polish.setRightText(Name, "Ł1")) << "this letter has no place there, and A1 is another name";
    EXPECT_EQ(names(), QStringList("Tür€"));
}
