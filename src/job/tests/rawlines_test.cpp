#include "job/raw/rawlines.h"

#include "foundation/files/wholefile.h"
#include "job/raw/appendfile.h"
#include "job/tests/jobfixture.h"
#include "support/lostmedium.h"

namespace {

std::string readAll(const RawLines &lines, const QByteArray &bytes, int *damaged = nullptr)
{
    QStringList texts;
    qsizetype position = 0;
    QByteArrayView text;
    for (auto found = lines.next(bytes, position, text); found != RawLines::Found::End;
         found = lines.next(bytes, position, text)) {
        if (found == RawLines::Found::Record)
            texts << recordText(text);
        else if (damaged)
            ++*damaged;
    }
    return texts.join('\n').toStdString();
}

TEST(RawLines, EncipheredLinesHaveTheLayoutOfTheFormat)
{
    const RawLines lines("pZ7kR2mV");
    const struct {
        const char *text;
        int size;
    } rows[] = {{"12345678", 2 + 16}, {"1234567", 2 + 8}, {"", 2 + 8}};
    for (const auto &row : rows)
        EXPECT_EQ(lines.encode(row.text).size(), row.size) << row.text;
    // openssl enc -bf-ecb -nopad -K 705a376b52326d56705a376b52326d56 on "SP,PN1~~"
    EXPECT_EQ(lines.encode("SP,PN1").toHex(), "08009097ce95354248dd");
}

TEST(RawLines, ReadsBackWhatWasWritten)
{
    const QStringList texts{"SP,PN1", "--345678", "--34567", "--ends in ~~", "--ven~~", "--ght~~~",
        QString::fromUtf8("--Größe"), QString::fromUtf8("--Łódź 点"), QString::fromUtf8("--Ã©"), "--"};
    for (const auto &lines : {RawLines(), RawLines("pZ7kR2mV")}) {
        QByteArray bytes;
        for (const QString &text : texts)
            bytes += lines.encode(text);
        EXPECT_EQ(readAll(lines, bytes), texts.join('\n').toStdString());
    }
}

TEST(RawLines, ADamagedLengthCostsOneRecordAtMost)
{
    const RawLines lines("pZ7kR2mV");
    QByteArray bytes;
    for (int i = 0; i < 20; ++i)
        bytes += lines.encode(QStringLiteral("SP,PN%1,N 1.0000").arg(i + 10));
    for (const int at : {0, 1}) {
        QByteArray spoiled = bytes;
        const qsizetype fifth = bytes.size() / 20 * 5;
        spoiled[fifth + at] = 0x33;
        EXPECT_EQ(readAll(lines, spoiled), readAll(lines, bytes)) << "the next record tells where this one ends";
        spoiled[fifth + 3] ^= 1;
        int damaged = 0;
        EXPECT_EQ(readAll(lines, spoiled, &damaged).find("PN15"), std::string::npos);
        EXPECT_EQ(damaged, 1);
    }
}

TEST(RawFile, AnIncompleteRecordBecomesAComment)
{
    for (const bool enciphered : {false, true}) {
        Job job;
        job.raw.SetEnciphered(enciphered, "pZ7kR2mV");
        ASSERT_FALSE(job.raw.OpenFile(job.path() + "x"));
        job.raw.WriteHeights(1.5, 1.75);
        job.raw.WriteHeights(1.5, 1.85);
        const QString path = job.path() + "x";
        job.raw.Close();
        QFile::resize(path, QFileInfo(path).size() - 3);
        ASSERT_FALSE(job.raw.OpenFile(path));
        job.raw.WriteHeights(1.6, 1.7);
        QStringList records;
        int damaged = 0;
        ASSERT_FALSE(job.raw.readRecords([&](qint64, QByteArrayView record, bool isDamaged) {
            records << recordText(record);
            damaged += isDamaged;
        }));
        ASSERT_EQ(records.size(), 3);
        EXPECT_TRUE(records[1].startsWith("--")) << "half a height is another height";
        EXPECT_EQ(records[2], "LS,HI1.600,HR1.700");
        EXPECT_EQ(damaged, 0);
        EXPECT_EQ(job.replay(ReplayMode::RestoreState).memory.targetHeight, 1.7);
    }
}

TEST(RawFile, IsReadInPiecesWithoutLosingALine)
{
    Job job;
    QStringList written;
    for (int i = 0; i < 4000; ++i)
        written << "--" + QString::number(i) + QString(i * 37 % 900, u'x');
    written << "--" + QString(200'000, u'y') << "--last"; // what another program may have left
    job.raw.Close();
    QFile file(job.path());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write((written.join(u'\n') + u'\n').toUtf8()) > 0);
    file.close();
    ASSERT_FALSE(job.raw.OpenFile(job.path()));
    QStringList read;
    ASSERT_FALSE(job.raw.readRecords([&](qint64, QByteArrayView record, bool) { read << recordText(record); }));
    EXPECT_EQ(read, written);
}

TEST(AppendFile, AnotherCardIsLeftAloneAfterALongStepWasRefused)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("Site.raw"), away = folder.filePath("away");
    const auto bytesOf = [](const QString &name) {
        QFile file(name);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    AppendFile file;
    ASSERT_FALSE(file.open(path));
    ASSERT_FALSE(file.append("head\n"));
    const qint64 before = file.size();
    ASSERT_FALSE(file.append(QByteArray(10000, 'x')));
    invalidateOpenFiles(path);
    EXPECT_FALSE(file.shorten(before)) << "the table could not be written";
    ASSERT_TRUE(QFile::rename(path, away));
    EXPECT_TRUE(file.append("next\n"));

    const QByteArray others(20000, 'o');
    ASSERT_FALSE(writeWholeFile(path, others));
    EXPECT_TRUE(file.append("next\n"));
    EXPECT_EQ(bytesOf(path), others);
    // Or the same card, on which another device has gone on.
    const QByteArray goneOn = "head\nand more\n";
    ASSERT_FALSE(writeWholeFile(path, goneOn));
    EXPECT_TRUE(file.append("next\n"));
    EXPECT_EQ(bytesOf(path), goneOn);

    ASSERT_TRUE(QFile::remove(path) && QFile::rename(away, path));
    EXPECT_FALSE(file.append("next\n"));
    EXPECT_EQ(bytesOf(path), "head\nnext\n");
}

TEST(RawFile, ReplacingTheRecordsKeepsACopy)
{
    Job job;
    job.raw.WriteDeletePoint("1");
    QString backup;
    ASSERT_FALSE(job.raw.BackupFile({"DP,PN2"}, &backup));
    EXPECT_EQ(backup, job.folder.filePath("site_bak1.raw"));
    EXPECT_EQ(job.written(), "DP,PN2\n");
    job.raw.WriteDeletePoint("3");
    EXPECT_EQ(job.written(), "DP,PN2\nDP,PN3\n");
    QFile copy(backup);
    ASSERT_TRUE(copy.open(QIODevice::ReadOnly));
    EXPECT_EQ(copy.readAll(), "DP,PN1\n");
    ASSERT_FALSE(job.raw.BackupFile({}, &backup));
    EXPECT_EQ(backup, job.folder.filePath("site_bak2.raw"));
}

} // namespace
