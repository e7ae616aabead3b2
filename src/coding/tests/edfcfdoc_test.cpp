#include "coding/tests/codingfixture.h"

#include "foundation/text.h"
#include "text_datamodel.h"

namespace {

struct Codes : testing::Test, Coding {
    QString path() const { return folder.filePath("list.csv"); }
    void write(const QByteArray &bytes)
    {
        QFile file(path());
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    QByteArray written() const
    {
        QFile file(path());
        return file.open(QIODevice::ReadOnly) ? file.readAll().replace("\r\n", "\n") : QByteArray();
    }
};

TEST_F(Codes, AreReadFromTheList)
{
    write("MY HEADER\n"
          "TREE,Oak\n"
          "kerb,\"Stone, grey \"\"A\"\"\",x,,,,,,,,, 1 ,(null),,5,,0,,,,13,1.25,7,1,,,,,,,,9\n"
          "WALL,,,,,,,,,,,1,W,,,,1\n"
          "\n"
          "\"10\"\" PIPE\"\n"
          "NEW,,,,,,,,,,,1\n");
    ASSERT_FALSE(codes.OnOpenDocument(path()));
    const FEATURE_CONTROL tree = codes.featureOf("tree"), kerb = codes.featureOf("KERB"),
                          wall = codes.featureOf("WALL");
    EXPECT_EQ(tree.description, "Oak");
    EXPECT_FALSE(tree.isConnected());
    EXPECT_EQ(tree.lineLayer, "0");
    EXPECT_EQ(tree.symbolNumber, 2);
    EXPECT_EQ(kerb.description, "Stone, grey \"A\"");
    EXPECT_TRUE(kerb.isConnected());
    EXPECT_EQ(kerb.lineFlag, 1);
    EXPECT_EQ(kerb.lineLayer, "0");
    EXPECT_EQ(kerb.lineColour, 5);
    EXPECT_EQ(kerb.symbolNumber, 13);
    EXPECT_EQ(kerb.symbolSize, 1.25F);
    EXPECT_EQ(kerb.symbolColour, 7);
    EXPECT_TRUE(kerb.staysOutOfSurfaces);
    EXPECT_EQ(kerb.zoneNumber, 9);
    EXPECT_EQ(wall.lineFlag, 0);
    EXPECT_EQ(codes.featureOf("NEW").lineFlag, 0) << "a list made here says nothing of curves";
    EXPECT_TRUE(codes.hasFeature("10\" PIPE"));
    EXPECT_FALSE(codes.hasFeature("XYZ"));
    EXPECT_EQ(codes.styleOf("XYZ"), codes.styleOf(""));
    EXPECT_EQ(codes.codes(),
        QStringList(
            {CLoadStr(text::NoDescriptionCode), "10\" PIPE", "kerb,Stone, grey \"A\"", "NEW", "TREE,Oak", "WALL"}));
    const scene::Attributes &look = model.scene().attributes(codes.styleOf("KERB"));
    EXPECT_EQ(look.markerSymbol, scene::markerSymbol(u"[x]"));
    EXPECT_EQ(look.markerColour, scene::Colour(scene::Colour::Foreground)) << "white on a white map";
}

TEST_F(Codes, ChangesAreInTheFileAtOnceAndKeepForeignFields)
{
    const std::string rest = ",a,b,c,,,,,,,0,ROAD,x,3,y,1,z,legal";
    write(QByteArray::fromStdString("HEADER\r\nKERB,Kerb" + rest + "\r\nTREE,Oak\r\n"));
    ASSERT_FALSE(codes.OnOpenDocument(path()));
    AutomapObjectQM &kerb = *codes.automap().find("KERB");
    EXPECT_FALSE(kerb.SetDescText("Kerb, \"high\""));
    EXPECT_FALSE(kerb.SetMarkerSize(9.99));
    EXPECT_FALSE(kerb.SetMarkerSize(10));
    EXPECT_FALSE(kerb.SetMarkerSymbol(99));
    EXPECT_FALSE(kerb.SetLineColour(256));
    EXPECT_EQ(written().toStdString(),
        "HEADER\nKERB,\"Kerb, \"\"high\"\"\"" + rest + ",,99,9.990000,,,,,,,,,,\nTREE,Oak"
            + QByteArray(30, ',').toStdString() + "\n");
    EXPECT_EQ(kerb.feature().symbolNumber, 10);
    ASSERT_FALSE(codes.OnOpenDocument(path()));
    EXPECT_EQ(codes.featureOf("KERB").description, "Kerb, \"high\"");
    EXPECT_EQ(codes.featureOf("KERB").lineColour, 3);
}

TEST_F(Codes, AreTheSameAfterReopening)
{
    write("HEADER\nKERB,,,,,,,,,,,0,,,,,0\nWALL,,,,,,,,,,,0,,,,,1\nTREE,Oak\ntree,Elm\n");
    ASSERT_FALSE(codes.OnOpenDocument(path()));
    for (const char *code : {"KERB", "WALL"})
        EXPECT_FALSE(codes.automap().find(code)->SetConnect(true));
    codes.automap().RemoveCode("TREE");
    EXPECT_FALSE(codes.hasFeature("TREE")) << "nor is it the second line";
    EXPECT_FALSE(codes.addToList("TREE"));
    EXPECT_FALSE(codes.automap().find("TREE")->SetMarkerSymbol(5));
    for (const bool isReopened : {false, true}) {
        if (isReopened)
            ASSERT_FALSE(codes.OnOpenDocument(path()));
        EXPECT_EQ(codes.featureOf("KERB").lineFlag, 1);
        EXPECT_EQ(codes.featureOf("WALL").lineFlag, 0);
        EXPECT_EQ(codes.featureOf("TREE").symbolNumber, 5);
        EXPECT_EQ(codes.automap().size(), 3);
    }
}

TEST_F(Codes, ComeAndGo)
{
    write("HEADER\nTREE/OAK\n");
    ASSERT_FALSE(codes.OnOpenDocument(path()));
    AutomapCollectionQM &list = codes.automap();
    for (const char *refused : {"", " ", "A,B", "A\"B", "tree/oak", "123456789012345678901234567890123"})
        EXPECT_EQ(list.AddCode(refused), nullptr) << refused;
    for (int attempt = 0; attempt < 2; ++attempt) {
        AutomapObjectQM *wall = list.AddCode("WALL");
        ASSERT_NE(wall, nullptr) << "a code that was taken away can come again";
        wall->LoadFromCode();
        EXPECT_FALSE(list.SaveCodeList());
        EXPECT_TRUE(codes.hasFeature("WALL"));
        EXPECT_NE(codes.styleOf("WALL"), codes.styleOf(""));
        list.RemoveCode("WALL");
        EXPECT_FALSE(codes.hasFeature("WALL"));
    }
    EXPECT_EQ(written().count('\n'), 3);
}

TEST_F(Codes, WithoutAListPointsAreStoredAllTheSame)
{
    EXPECT_TRUE(codes.OnOpenDocument(path()));
    EXPECT_EQ(codes.codes(), QStringList(CLoadStr(text::NoDescriptionCode)));
    EXPECT_FALSE(codes.addToList("WALL"));
    EXPECT_TRUE(codes.addToList("WALL"));
    EXPECT_TRUE(written().startsWith("KEY,DESC TEXT,"));

    const QByteArray damage("KEY\nTR\0EE\n", 10);
    write(damage);
    const auto failure = codes.OnOpenDocument(path());
    ASSERT_TRUE(failure);
    QFile kept(folder.filePath("list_damaged.csv"));
    ASSERT_TRUE(kept.open(QIODevice::ReadOnly)) << qPrintable(failure->text);
    EXPECT_EQ(kept.readAll(), damage);
    ASSERT_NE(codes.automap().AddCode("WALL"), nullptr);
    EXPECT_FALSE(codes.automap().SaveCodeList());
    EXPECT_TRUE(written().contains("\nWALL,"));
}

TEST_F(Codes, SayWhatCannotBeTheirList)
{
    const std::pair<QByteArray, bool> lists[] = {{"KEY,DESC TEXT\nKERB,Kerb; low\n\"1\"\" PIPE; old\",x\nTREE", true},
        // typed by a surveyor, not exported by a spreadsheet
        {"KEY,DESC TEXT\n", true}, {"KEY,DESC TEXT\nBORD;2,,,0\n", true},
        {"KEY;DESC TEXT;\nBORD;Bordstein S\xFC"
         "d;;;0,5;\n",
            false},
        {"KEY,DESC TEXT\nBORD;Bordstein;;;;\n", false}, {"KEY\tDESC TEXT\nBORD\tBordstein\t\t\n", false},
        {"KEY,DESC TE", false}, {"", false}, {QByteArray("K\0E\0Y\0\n\0", 8), false}};
    for (const auto &[bytes, isList] : lists) {
        write(bytes);
        EXPECT_EQ(!CEdFcfDoc::checkCodeList(path()), isList) << bytes.constData();
        EXPECT_EQ(!codes.OnOpenDocument(path()), isList) << bytes.constData();
        EXPECT_EQ(QFile::exists(path()), isList) << "else the next code would replace it";
    }
}

TEST_F(Codes, FeatureFilesWorkToo)
{
    codes.AddFeatureCode("WALL")->description = "Wall";
    ASSERT_FALSE(codes.OnSaveDocument(folder.filePath("codes.FCF")));
    EXPECT_TRUE(codes.OnSaveDocument(path()));
    ASSERT_FALSE(codes.OnOpenDocument(folder.filePath("codes.FCF")));
    EXPECT_EQ(codes.featureOf("wall").description, "Wall");
    EXPECT_TRUE(codes.AddFeatureCode("250")->code.isEmpty());
    EXPECT_TRUE(codes.numericCodes().contains("250"));
}

} // namespace
