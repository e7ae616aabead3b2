#include "coding/attributes/featuredb.h"
#include "job/points/pointstore.h"

#include "coding/tests/codingfixture.h"
#include "job/points/codechange.h"

#include <QDir>

namespace {

const char library[] = "$F1\nTREE,,1,,,,,\n2,Depth,2,10,0,1.5,\n1,Species,8,\n500,Lit,LIT,0,True,\n"
                       "$F2\nPOLE,,1,,,,POLES,\n3,Kind,2,2,Wood,0,,Steel,0,,\n";
constexpr int tree = 0, pole = 1;

struct Attributes : testing::Test, Coding {
    Attributes()
    {
        load(library);
        points.setListener(&db);
    }
    void load(const QByteArray &text)
    {
        QFile file(folder.filePath("library.txt"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        file.close();
        ASSERT_TRUE(db.Load(file.fileName(), folder.path() + '/', "p"));
    }
    std::optional<Failure> store(const QString &name, const FeatureValues &values)
    {
        Pnt point(1, 2);
        point.name = name;
        db.SetSelectedFeature(values);
        db.PrepareAttributes(name);
        return points.AddOrReplacePoint({.record = point, .origin = PointOrigin::correction(), .replace = true});
    }
    /// Returns the values of a point in the form "TREE:1.50|Oak|T", after checking that a second reader of the files
    /// finds the same.
    std::string held(const QString &name)
    {
        const auto text = [&](const CFeatureDB &from) {
            const auto found = from.FindRecord(name);
            return found ? (from.GetFeature(found->feature).code + ':' + found->values.join('|')).toStdString() : "";
        };
        QTemporaryDir copy;
        for (const QString &file : QDir(folder.path()).entryList({"TREE*", "POLES*"}))
            QFile::copy(folder.filePath(file), copy.filePath(file));
        CFeatureDB other(points, answers);
        other.Load(folder.filePath("library.txt"), copy.path() + '/', "p");
        EXPECT_EQ(text(other), text(db));
        return text(db);
    }

    CFeatureDB db{points, answers};
};

} // namespace

TEST(FeatureLibraryFile, GivesFeaturesAndTheirFields)
{
    const auto features = readFeatures("$F1\nA,,2,,,,,\n2,Depth,2,10,0,1.5,\n200,D,1,\n"
                                       "3,Tree,2,1,Oak,2,,Pine,1,,young,old,\n100,WRONG,2,x,\n"
                                       "1,Tree (species) 1,5,\n1,Tree (species) 2,5,\n1,Name,5,\n1,1st Height,5,\n"
                                       "500,Lit,LIT,2,TRUE,\n$F3\nB,,1,\n1,Lost,5,\n");
    ASSERT_EQ(features.size(), 1u);
    EXPECT_EQ(features[0].shapeType, structFEAT::Line);
    QStringList fields;
    for (const structATTR &attribute : features[0].attributes) {
        const TableField field = attribute.field();
        fields << QString("%1 %2%3.%4 %5")
                      .arg(field.name)
                      .arg(field.type)
                      .arg(field.width)
                      .arg(field.decimals)
                      .arg(attribute.proposedValue());
    }
    EXPECT_EQ(fields.join('|').toStdString(),
        "D N6.2 |TREE C12.0 Oak - young|TREE_SPECI C5.0 |TREE_SPE_2 C5.0 |NAME_3 C5.0 |ST_HEIGHT C5.0 |LIT L1.0 T");
    EXPECT_EQ(features[0].attributes[1].entries, QStringList({"Oak - young", "Oak - old", "Pine - young"}));
}

TEST(FeatureLibraryFile, ShortLinesCannotMeanMillionsOfEntries)
{
    QString library = "$F1\nTREE,,1,,,,,\n3,Kind,2,1,Oak,0,,Pine,0,,\n";
    for (int line = 0; line < 300; ++line)
        library += "3,M,83,1," + QString(",999,").repeated(83) + '\n';
    QStringList remarks;
    const auto features = readFeatures(library, &remarks);
    ASSERT_EQ(features.size(), 1u);
    EXPECT_EQ(features[0].attributes.size(), 301u);
    EXPECT_EQ(features[0].attributes[0].entries, QStringList({"Oak", "Pine"}));
    qsizetype entries = 0;
    for (const structATTR &attribute : features[0].attributes)
        entries += attribute.entries.size();
    EXPECT_LE(entries, 100000);
    EXPECT_EQ(remarks.size(), 1);
}

TEST(FeatureLibraryFile, ValuesAreChecked)
{
    auto attributes = readFeatures(library)[tree].attributes;
    for (const char *good : {"0", "10", "", "9.999"})
        EXPECT_FALSE(attributes[0].check(good)) << good;
    for (const char *bad : {"10.5", "-0.01", "deep", "1,5", "2m", "nan"})
        EXPECT_TRUE(attributes[0].check(bad)) << bad;
    attributes[0].decimals = 0;
    for (const char *whole : {"8", "8.0", "1e1", ""})
        EXPECT_FALSE(attributes[0].check(whole)) << whole;
    for (const char *lost : {"0.45", "8.5"})
        EXPECT_TRUE(attributes[0].check(lost)) << lost;
    EXPECT_FALSE(attributes[1].check("12345678"));
    EXPECT_TRUE(attributes[1].check("123456789"));
    attributes[0].entryMode = structATTR::Required;
    EXPECT_TRUE(attributes[0].check(""));
}

TEST_F(Attributes, FollowTheirPoint)
{
    ASSERT_FALSE(store("1", {tree, {"2.5", "Ольх", "T"}}));
    ASSERT_FALSE(store("a", {tree, {"", "", "F"}}));
    put("A", 0, 0);
    EXPECT_EQ(held("1"), "TREE:2.50|Ольх|T");
    EXPECT_EQ(held("a"), "TREE:||F");
    EXPECT_EQ(held("A"), "");

    ASSERT_FALSE(store("1", {pole, {"Wood"}}));
    put("1", 5, 5); // measured again, without entering attributes
    ASSERT_FALSE(points.RenamePoint("1", "9"));
    EXPECT_EQ(held("1"), "");
    ASSERT_FALSE(store("9", {}));
    EXPECT_EQ(held("9"), "");
    for (int i = 0; i < 3; ++i) {
        points.UndoLastPoint();
        EXPECT_EQ(held("9"), "POLE:Wood") << "the last step is taken back whole, and what was entered earlier stays";
    }
    EXPECT_TRUE(points.DeletePoint("9", false));
    EXPECT_EQ(held("9"), "");
    points.UndoLastPoint();
    EXPECT_EQ(held("9"), "POLE:Wood");
    EXPECT_EQ(answers.told.size(), 1) << "it was measured again before it was renamed";
}

TEST_F(Attributes, ComeBackWithEachStepThatIsUndone)
{
    const FeatureValues entered[] = {{tree, {"1", "Oak", "T"}}, {tree, {"2", "Ash", "F"}}, {pole, {"Wood"}}};
    for (const FeatureValues &values : entered)
        ASSERT_FALSE(store("1", values));
    for (const char *before : {"TREE:2.00|Ash|F", "TREE:1.00|Oak|T", ""}) {
        points.UndoLastPoint();
        EXPECT_EQ(held("1"), before);
    }
}

TEST_F(Attributes, StayAsTheyWereWhenTheStepFails)
{
    struct Refusal : PointListener {
        CFeatureDB *db;
        std::optional<Failure> follow(const std::vector<PointEvent> &events) override
        {
            EXPECT_FALSE(db->follow(events));
            db->undo();
            return Failure{"full"};
        }
        void undo() override { }
    } refusal;
    refusal.db = &db;
    ASSERT_FALSE(store("1", {tree, {"1", "Oak", "T"}}));
    points.setListener(&refusal);
    EXPECT_TRUE(store("1", {tree, {"2", "Ash", "F"}}));
    EXPECT_TRUE(store("1", {pole, {"Wood"}}));
    EXPECT_TRUE(store("2", {pole, {"Wood"}}));
    EXPECT_TRUE(points.RenamePoint("1", "2"));
    EXPECT_FALSE(points.DeletePoint("1", false));
    EXPECT_EQ(held("1"), "TREE:1.00|Oak|T");
    EXPECT_EQ(held("2"), "");
}

TEST_F(Attributes, AreNotInheritedFromAPointThatIsGone)
{
    ASSERT_FALSE(store("1", {pole, {"Wood"}}));
    db.close();
    EXPECT_TRUE(points.DeletePoint("1", false));
    load(library);
    put("1", 0, 0);
    EXPECT_EQ(held("1"), "");
}

TEST_F(Attributes, FollowTheirPointWithoutTheirLibrary)
{
    int round = 0;
    for (const char *instead : {"", "missing.txt", "library.txt"}) {
        SCOPED_TRACE(instead);
        const QString stem = QString::number(++round);
        for (const char *name : {"remade", "deleted", "renamed", "moved"})
            ASSERT_FALSE(store(stem + name, {tree, {"1", name, "T"}}));
        load("$F1\nPIPE,\n1,Owner,8,\n");
        db.Load(*instead ? folder.filePath(instead) : QString(), folder.path() + '/', "p");

        EXPECT_TRUE(points.DeletePoint(stem + "remade", false));
        put(stem + "remade", 7, 7);
        EXPECT_TRUE(points.DeletePoint(stem + "deleted", false));
        ASSERT_FALSE(points.RenamePoint(stem + "renamed", stem + "new"));
        ASSERT_FALSE(store(stem + "moved", {})); // choosing no feature does not delete values that are not shown

        load(library);
        for (const char *name : {"remade", "deleted", "renamed"})
            EXPECT_EQ(held(stem + name), "") << name;
        EXPECT_EQ(held(stem + "new"), "TREE:1.00|renamed|T");
        EXPECT_EQ(held(stem + "moved"), "TREE:1.00|moved|T");
    }
    EXPECT_EQ(answers.told, QStringList());
}

TEST_F(Attributes, AStepThatWasCutOffIsFinishedWithoutTheLibrary)
{
    ASSERT_FALSE(store("1", {pole, {"Wood"}}));
    db.close();
    const QString journal = folder.filePath("p_attributes.redo");
    const AttributeJournal left{.pending = {{"POLES", "1"}}};
    ASSERT_FALSE(left.write(journal));
    db.Load({}, folder.path() + '/', "p");
    db.finishOpening();
    EXPECT_FALSE(QFile::exists(journal));
    load(library);
    EXPECT_EQ(held("1"), "");
}

TEST_F(Attributes, OtherTablesInTheFolderAreLeftAlone)
{
    ASSERT_FALSE(store("1", {pole, {"Wood"}}));
    db.close();
    ASSERT_TRUE(QFile::copy(folder.filePath("p.dbf"), folder.filePath("backup.dbf")));
    ASSERT_TRUE(QFile::copy(folder.filePath("POLES.dbf"), folder.filePath("shapes.dbf")));
    ASSERT_TRUE(QFile(folder.filePath("shapes.shp")).open(QIODevice::WriteOnly));
    Table owners;
    ASSERT_EQ(owners.create(folder.filePath("owners.dbf"), {{"NAME", 'C', 20}}), TableError::None);
    TableRecord owner = owners.newRecord();
    ASSERT_TRUE(owner.setText(0, "1"));
    ASSERT_EQ(owners.append(owner), TableError::None);
    owners.close();

    db.Load({}, folder.path() + '/', "p");
    EXPECT_TRUE(points.DeletePoint("1", false));
    for (const char *name : {"backup.dbf", "shapes.dbf", "owners.dbf"}) {
        Table table;
        ASSERT_EQ(table.open(folder.filePath(name)), TableError::None) << name;
        EXPECT_FALSE(table.read(1).value().isDeleted()) << name;
    }
}

TEST_F(Attributes, AFeatureWhoseFileNameIsTakenGetsAnother)
{
    Table owners;
    ASSERT_EQ(owners.create(folder.filePath("POLES.dbf"), {{"ID", 'N', 6}, {"NAME", 'C', 20}}), TableError::None);
    ASSERT_EQ(owners.append(owners.newRecord()), TableError::None);
    owners.close();
    for (const char *name : {"1", "2"}) {
        load(library);
        EXPECT_EQ(answers.told, QStringList());
        ASSERT_FALSE(store(name, {pole, {"Steel"}}));
        EXPECT_EQ(held("1"), "POLE:Steel");
        EXPECT_EQ(db.tables().size(), 2u);
    }
    ASSERT_EQ(owners.open(folder.filePath("POLES.dbf")), TableError::None);
    EXPECT_EQ(owners.recordCount(), 1);
    EXPECT_EQ(owners.fields().size(), 2u);
}

// A Mac writes ä as two characters, the a and its dots.
TEST_F(Attributes, AreFoundAgainAfterAVisitToAMac)
{
    const QByteArray accented = "$F1\nTREE,,1,,,,B\xC3\xA4ume,\n1,Species,8,\n";
    load(accented);
    ASSERT_FALSE(store("7", {tree, {"Oak"}}));
    db.close();
    QDir files(folder.path());
    for (const QString &file : files.entryList({"B*"}, QDir::Files))
        ASSERT_TRUE(files.rename(file, file.normalized(QString::NormalizationForm_D)));
    load(accented);
    ASSERT_TRUE(db.FindRecord("7"));
    EXPECT_EQ(db.FindRecord("7")->values, QStringList{"Oak"});
    ASSERT_FALSE(store("8", {tree, {"Elm"}}));
    EXPECT_EQ(files.entryList({"*ume.dbf"}).size(), 1);
    EXPECT_TRUE(answers.told.isEmpty());
}

// The office sends a new version of the library while the work goes on.
TEST_F(Attributes, ATableGrowsWithItsLibrary)
{
    ASSERT_FALSE(store("1", {pole, {"Wood"}}));
    ASSERT_FALSE(store("2", {pole, {"Steel"}}));
    ASSERT_TRUE(points.DeletePoint("2", false));
    load("$F1\nPOLE,,1,,,,POLES,\n3,Kind,2,2,Wood,0,,Aluminium,0,,\n2,Height,1,9,0,0,\n");
    EXPECT_EQ(held("1"), "POLE:Wood|");
    ASSERT_FALSE(store("3", {0, {"Aluminium", "8.5"}}));
    EXPECT_EQ(held("2"), "");

    load("$F1\nPOLE,,1,,,,POLES,\n2,Kind,0,9,0,0,\n2,Height,3,99,0,0,\n"
         "$F2\nMAST,,1,,,,POLES,\n1,Height,5,\n1,Kind 2,3,\n");
    EXPECT_EQ(held("3"), "POLE:|8.5") << "Aluminium is no number";
    EXPECT_TRUE(db.warningOfDeletion({"3"}).contains("KIND Aluminium")) << db.warningOfDeletion({"3"}).toStdString();
    ASSERT_FALSE(store("4", {0, {"7", "12.125"}}));
    ASSERT_FALSE(store("5", {1, {"tall", "abc"}}));
    EXPECT_EQ(held("4"), "POLE:7|12.125");
    QStringList rows;
    Table table;
    ASSERT_EQ(table.open(folder.filePath("POLES.dbf"), {}, Table::Access::ReadOnly), TableError::None);
    for (const TableField &field : table.fields())
        rows << QString("%1 %2%3.%4").arg(field.name).arg(field.type).arg(field.width).arg(field.decimals);
    EXPECT_EQ(rows.join('|').toStdString(), "NAME C32.0|KIND_3 C9.0|HEIGHT N7.3|KIND N2.0|HEIGHT_2 C5.0|KIND_2 C3.0");
    EXPECT_EQ(table.read(table.recordCount() - 2)->text(1), "Aluminium");
    EXPECT_EQ(answers.told, QStringList());
}

TEST_F(Attributes, TablesStayInTheFolderAndOffTheProjectsOwn)
{
    for (const char *name : {"..\\x", "../x", "/x", "c:x", "..", "P", "p.dbf", "p_figures", "p_PolyLine"}) {
        answers.told.clear();
        load(QByteArray("$F1\nTREE,,1,,,,") + name + ",\n$F2\npipe,\n");
        ASSERT_EQ(db.features().size(), 1u) << name;
        EXPECT_EQ(answers.told.size(), 1) << name;
    }
}
