#include "uikit/filechoice.h"
#include "uikit/rowmodel.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

static void touch(const QString &path)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly)) << path.toStdString();
}

TEST(FileChoice, SizesAreReadable)
{
    const struct {
        qint64 bytes;
        const char *text;
    } rows[] = {{0, "0 bytes"}, {1023, "1023 bytes"}, {1536, "2 KB"}, {3145728, "3 MB"}, {5'000'000'000, "4768 MB"}};
    for (const auto &row : rows)
        EXPECT_EQ(filechoice::sizeText(row.bytes).toStdString(), row.text);
}

TEST(FileChoice, AddsTheExtensionOfTheFirstPattern)
{
    const struct {
        const char *name, *patterns, *result;
    } rows[] = {{"report", "*.csv", "report.csv"}, {"report.txt", "*.csv", "report.txt"}, {"report", "*.*", "report"},
        {"report", "*", "report"}, {"report", "*.csv,*.txt", "report.csv"}, {"report", "", "report"},
        {"report.asc", "*.csv,*.txt", "report.asc"}, {"GROUND.NVB", "*.nvb", "GROUND.NVB"},
        {"Ground.xml", "*.nvb", "Ground.xml.nvb"}, {"plan.dwg", "*.dxf", "plan.dwg.dxf"},
        {"map.svg", "*.pdf,*.svg", "map.svg"}, {"Heap 28.12.2026", "*.csv", "Heap 28.12.2026.csv"},
        {"photo.jpg", "*.*", "photo.jpg"}, {"Lot 4 St. Mary", "*.csv", "Lot 4 St. Mary.csv"},
        {"Block 3.Lot 4", "*.txt", "Block 3.Lot 4.txt"}, {"Block 3.Lot", "*.dxf", "Block 3.Lot.dxf"},
        {"Kerb 1.5m", "*.tpl", "Kerb 1.5m.tpl"}, {"Heap 1.5m", "*.csv", "Heap 1.5m.csv"}};
    for (const auto &row : rows)
        EXPECT_EQ(filechoice::withExtension(row.name, row.patterns).toStdString(), row.result)
            << row.name << row.patterns;
}

TEST(FileChoice, RefusesNamesThatLeadElsewhere)
{
    for (const char *name : {"a:b", "a/b", "a\\b", "what?", "..", ".", " ", "a\nb", "it's"})
        EXPECT_TRUE(filechoice::refusal(name)) << name;
    EXPECT_TRUE(filechoice::refusal(QString(256, 'a')));
    EXPECT_TRUE(filechoice::refusal(QString(130, QChar(0xE4)))); // two bytes each in UTF-8
    for (const char *name : {"report.csv", "Mill Lane 14", ".hidden"})
        EXPECT_FALSE(filechoice::refusal(name)) << name;
}

TEST(FileChoice, MakesFoldersOnlyWithinTheOneThatIsOpen)
{
    QTemporaryDir stick;
    touch(stick.filePath("taken"));
    EXPECT_FALSE(filechoice::makeFolder("Back", stick.path()));
    EXPECT_FALSE(filechoice::makeFolder("Back", stick.path() + '/')) << "it is there already";
    for (const char *name : {"", "..", "../Back", "Back/Mill", "taken"})
        EXPECT_TRUE(filechoice::makeFolder(name, stick.path())) << name;
    EXPECT_TRUE(filechoice::makeFolder("Back", stick.filePath("gone")));
    EXPECT_EQ(QDir(stick.path()).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList("Back"));
}

TEST(FileChoice, ListsMatchingFilesByName)
{
    QTemporaryDir folder;
    for (const char *name : {"b.csv", "A.csv", "c.TXT", "d.xml"})
        touch(folder.filePath(name));
    QDir(folder.path()).mkdir("e.csv");
    const auto names = [&](const QString &patterns) {
        QStringList list;
        for (const QFileInfo &file : filechoice::filesIn(folder.path(), patterns))
            list << file.fileName();
        return list.join(' ').toStdString();
    };
    EXPECT_EQ(names("*.csv"), "A.csv b.csv");
    EXPECT_EQ(names("*.csv,*.txt"), "A.csv b.csv c.TXT");
    EXPECT_EQ(names("*.*"), "A.csv b.csv c.TXT d.xml");
    EXPECT_EQ(names("*.*,!*.txt,!*.xml"), "A.csv b.csv");
    EXPECT_TRUE(filechoice::filesIn("/no/such/folder", "*").isEmpty());
}

TEST(PathTests, TellFilesFromFolders)
{
    QTemporaryDir folder;
    touch(folder.filePath("a.txt"));
    PathTests tests;
    EXPECT_TRUE(tests.FolderExists(folder.path()));
    EXPECT_TRUE(tests.FolderExists(folder.path() + '/'));
    EXPECT_EQ(tests.foundFolder(), folder.path() + '/');
    EXPECT_TRUE(tests.FileExists(folder.filePath("a.txt")));
    EXPECT_EQ(tests.foundFile(), folder.filePath("a.txt"));
    EXPECT_FALSE(tests.FileExists(folder.path()));
    EXPECT_EQ(tests.foundFile(), "");
    EXPECT_FALSE(tests.FolderExists(folder.filePath("a.txt")));
    EXPECT_FALSE(tests.FolderExists(""));
    EXPECT_EQ(tests.foundFolder(), "");
}

TEST(RowModel, FindsRowsByTheirValueAndSignalsOnlyChanges)
{
    RowModel model({"Name", "Use"});
    model.addRow({"1042"}, 7);
    model.addRow({"1043"}, 9);
    model.setChecked(1, 1, true);
    int changes = 0;
    QObject::connect(&model, &QAbstractItemModel::dataChanged, [&] { ++changes; });
    model.setText(1, 0, "1043");
    EXPECT_EQ(changes, 0);
    EXPECT_TRUE(model.setData(model.index(1, 1), Qt::Unchecked, Qt::CheckStateRole));
    EXPECT_FALSE(model.isChecked(1, 1));
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(model.rowOf(9), 1);
}
