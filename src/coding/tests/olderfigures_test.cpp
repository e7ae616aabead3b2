#include "coding/older/olderfigurefile.h"

#include "coding/tests/codingfixture.h"

#include <QDir>
#include <QtEndian>

namespace {

struct Element {
    int type, start, middle, end;
    bool isLongWay = false;
};
enum Format { Fig = 138, Qm2 = 204, OlderQm2 = 208 }; // size of an element in bytes
constexpr quint32 deleted = 1, smooth = 5 << 1, noLineWork = 2 << 1, closed = 1 << 9;

QByteArray packed(Format format, qint16 id, const QByteArray &code, quint32 flags, const std::vector<Element> &elements)
{
    QByteArray bytes(format == Fig ? 61 : 85, 0);
    qToLittleEndian(id, bytes.data());
    qToLittleEndian(id, bytes.data() + 2);
    bytes.replace(48, code.size(), code);
    qToLittleEndian(flags | quint32(elements.size()) << 16, bytes.data() + bytes.size() - 4);
    for (const Element &element : elements) {
        QByteArray record(format, 0);
        record[0] = char(element.type);
        record[format == Fig ? 1 : 2] = char(!element.isLongWay ? 0 : format == Fig ? 0x80 : 2);
        int slot = 0;
        for (const int point : {element.start, element.middle, element.end}) {
            const QByteArray name = point ? QByteArray::number(point) : "";
            if (format == Fig)
                qToLittleEndian(point * 1024, record.data() + 10 + 8 * slot++);
            else
                record.replace(16 + 66 * slot++, name.size(), name);
        }
        bytes += record;
    }
    return bytes;
}

QByteArray sample(Format format)
{
    return packed(format, 1, "KERB", closed, {{0, 1, 0, 2}, {0, 2, 0, 2}, {1, 2, 3, 4, true}, {2, 4, 5, 1}})
        + packed(format, 2, "GONE", deleted, {{0, 1, 0, 3}})
        + packed(format, 3, "NINE_LONG", smooth, {{0, 1, 0, 3}, {0, 3, 0, 5}});
}
const QStringList sampleFigures{"KERB:1 1-2->3-4-(5-1", "NINE_LONG:3 1~3~5"};

struct OlderFigures : testing::Test, Coding {
    OlderFigures()
    {
        for (int i = 1; i <= 5; ++i)
            put(QString::number(i), i, i * i);
    }
    std::optional<Failure> convert(const QString &ending, const QByteArray &bytes)
    {
        figures.close();
        for (const char *file : {"p_figures.dbf", "p_figures.cpg", "p.fig", "p.qm2"})
            QFile::remove(folder.filePath(file));
        QFile file(folder.filePath("p" + ending));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        file.close();
        const auto failure = figures.Open(table(), figuresKey);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly) && file.readAll() == bytes);
        return failure;
    }
};

} // namespace

TEST_F(OlderFigures, EveryFormatBecomesTheSameTable)
{
    for (const auto &[ending, format] : {std::pair{".fig", Fig}, {".qm2", Qm2}, {".qm2", OlderQm2}, {".fig", Qm2}}) {
        SCOPED_TRACE(format);
        ASSERT_FALSE(convert(ending, sample(format)));
        EXPECT_EQ(drawn(), sampleFigures);
        EXPECT_EQ(figures.FindFigureById(1)->status, 1);
        EXPECT_EQ(answers.asked + answers.told, QStringList());
    }
}

TEST(OlderElementSize, IsRepairedWithoutLosingAField)
{
    const auto kept = [](Format format, char firstFlags, char secondFlags) {
        QByteArray bytes = packed(format, 3, "KERB", closed | smooth, {{1, 1, 2, 3}, {5, 3, 0, 4}});
        bytes.replace(4, 4, "Z\xe4un");
        qToLittleEndian(12.5, bytes.data() + 40);
        bytes[85 + 2] = firstFlags;
        qToLittleEndian(100.25, bytes.data() + 85 + 8);
        bytes[85 + 16 + 33] = 'b';
        qToLittleEndian(-7, bytes.data() + 85 + 200);
        bytes[85 + format + 2] = secondFlags;
        return bytes;
    };
    const QByteArray older = packed(OlderQm2, 2, "GONE", deleted, {{0, 1, 0, 3}}) + kept(OlderQm2, 2, 0)
        + packed(OlderQm2, 0, "NO_ID", 0, {{0, 1, 0, 3}});
    EXPECT_EQ(binfig_setFile(older).toHex(), kept(Qm2, 1 << 2 | 2, 2 << 2).toHex());
    for (const QByteArray &untouched : {sample(Qm2), older.chopped(1)})
        EXPECT_EQ(binfig_setFile(untouched), untouched);
}

TEST_F(OlderFigures, ACancelledConversionLeavesNothingAndIsDoneNextTime)
{
    for (const char *stage : {"Older lines", "Saving the lines"}) {
        int last = 0;
        figures.showProgress = [&](const QString &title, int percent) {
            last = percent;
            return title != stage;
        };
        EXPECT_TRUE(convert(".qm2", sample(Qm2))) << stage;
        EXPECT_EQ(last, 100);
        EXPECT_EQ(QDir(folder.path()).entryList({"p_fig*"}), QStringList());
        figures.showProgress = {};
        ASSERT_FALSE(figures.Open(table(), figuresKey));
        EXPECT_EQ(drawn(), sampleFigures);
    }
}

TEST_F(OlderFigures, AStoredNameIsFoundAndOneThatCannotBeStoredIsExplained)
{
    points.setAlphaNumericIds(true);
    put("A", 0, 0);
    points.setAlphaNumericIds(false);
    QByteArray bytes = packed(Qm2, 1, "KERB", 0, {{0, 1, 0, 2}, {0, 2, 0, 3}});
    bytes[85 + 16] = 'A';
    bytes[85 + Qm2 + 16 + 4 * 33] = 'B';
    ASSERT_FALSE(convert(".qm2", bytes));
    EXPECT_EQ(drawn(), QStringList{"KERB:1 A-2"});
    ASSERT_EQ(answers.told.size(), 2);
    EXPECT_TRUE(answers.told.back().endsWith(points.CheckPointName("B")->text + "\n\"B\""));
}

TEST_F(OlderFigures, OfADamagedFileWhatIsLeftIsTakenAndTold)
{
    for (const auto &[ending, format] : {std::pair{".fig", Fig}, {".qm2", Qm2}, {".qm2", OlderQm2}}) {
        SCOPED_TRACE(format);
        answers.told.clear();
        ASSERT_FALSE(convert(ending, sample(format).chopped(30)));
        EXPECT_EQ(drawn(), sampleFigures.first(1));
        EXPECT_TRUE(answers.told.value(0).contains("damaged. 1 lines")) << answers.told.value(0).toStdString();
    }
}

TEST_F(OlderFigures, AMissingPointEndsAFigureAndEqualIdsStayApart)
{
    ASSERT_FALSE(convert(".qm2",
        packed(Qm2, 1, "A", 0, {{0, 1, 0, 2}, {0, 2, 0, 77}, {0, 77, 0, 3}}) + packed(Qm2, 1, "B", 0, {{0, 4, 0, 5}})
            + packed(Qm2, 7, "C", noLineWork, {{0, 4, 0, 5}})));
    EXPECT_EQ(drawn(), QStringList({"A:1 1-2", "B:1 4-5"}));
    ASSERT_EQ(answers.told.size(), 1);
    EXPECT_TRUE(answers.told.front().endsWith("77"));
}
