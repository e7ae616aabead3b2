#include "coding/tests/codingfixture.h"

#include <QtEndian>

namespace {

struct Element {
    int type, start, middle, end;
    bool isLongWay = false;
};
enum Format { Fig = 138, Qm2 = 204, OlderQm2 = 208 }; // the size of an element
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

TEST_F(OlderFigures, ADamagedFileLeavesNoTableUnlessTheSurveyorTakesWhatIsLeft)
{
    for (const auto &[ending, format] : {std::pair{".fig", Fig}, {".qm2", Qm2}, {".qm2", OlderQm2}}) {
        SCOPED_TRACE(format);
        answers.yes = false;
        EXPECT_TRUE(convert(ending, sample(format).chopped(30)));
        EXPECT_FALSE(QFile::exists(table()));
        answers.yes = true;
        ASSERT_FALSE(figures.Open(table(), figuresKey));
        EXPECT_EQ(drawn(), sampleFigures.first(1));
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
