#include "project/projectcoding.h"

#include "datamodel/xml/fstream.h"
#include "document/landxml.h"
#include "drawing/ndcmodel.h"
#include "job/jobstate.h"
#include "project/basischange.h"
#include "project/projectdesign.h"
#include "project/tests/projectfixture.h"
#include "support/lostmedium.h"

#include <QCoreApplication>

namespace {

struct CodedProject : testing::Test, Office {
    NDCModel model;
    CQuillmarkDoc project{settings, settingsFile(), surveyor};
    ProjectCoding coding{project, model, surveyor};

    CodedProject() { project.design().setScene(&model.scene()); }
    void measure(const QString &code, int count)
    {
        if (coding.topo().GetDescription() != code)
            coding.topo().SetDescription(code);
        for (int i = 0; i < count; ++i) {
            const double at = project.points().GetCount();
            const PointOrigin measured = PointOrigin::measured(PointOrigin::OnGround);
            const auto failure = coding.store({.record = coding.topo().nextPoint({at, at * at}), .origin = measured});
            ASSERT_FALSE(failure) << qPrintable(failure->text);
        }
    }
};

TEST_F(CodedProject, KeepsItsLineWork)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject())) << qPrintable(surveyor.told.join('\n'));
    EXPECT_FALSE(coding.codes().automap().AddCode("WALL")->SetConnect(true));
    measure("WALL", 4);
    QCoreApplication::processEvents();
    EXPECT_TRUE(read("Job7.ini").contains("WALL")) << "the power may fail now";
    project.OnCloseDocument();
    EXPECT_EQ(coding.figures().GetFigureCount(), 0);

    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    ASSERT_EQ(coding.figures().GetFigureCount(), 1);
    const figure_rec &wall = *coding.figures().figures().front();
    EXPECT_EQ(coding.topo().code(), "WALL");
    EXPECT_EQ(coding.topo().selectionMode(), DrawLine);
    EXPECT_EQ(coding.figures().activeFigure(), &wall);
    EXPECT_EQ(wall.vertices.size(), 4u);
    // Points and lines of a code lie in segments that have its look, below those of points and figures.
    scene::Scene &map = model.scene();
    const scene::Key line = wall.items[0], point = project.points().FindPoint("1")->segmentKey();
    const scene::Key style = coding.codes().styleOf("WALL");
    EXPECT_EQ(map.style(map.parent(line)), style);
    EXPECT_EQ(map.style(map.parent(point)), style);
    EXPECT_EQ(map.parent(map.parent(line)), project.design().figures().segmentKey());
    // A code that is new to the list.
    coding.topo().SetSelectionMode(NoLineCommand);
    measure("POLE", 1);
    const CgPointQM &pole = *project.points().FindPoint("5");
    coding.codes().automap().AddCode("POLE");
    QCoreApplication::processEvents();
    EXPECT_EQ(map.style(map.parent(pole.segmentKey())), coding.codes().styleOf("POLE"));

    LXDocQM::Parts parts;
    parts.figures = parts.surfaces = true;
    ASSERT_FALSE(project.design().SaveAsLandXML(file("out.xml"), parts));
    const QByteArray xml = read("out.xml");
    EXPECT_TRUE(xml.contains(">1 2 3 4</Chain>")) << xml.constData();
    EXPECT_TRUE(surveyor.told.isEmpty()) << qPrintable(surveyor.told.join('\n'));
}

TEST_F(CodedProject, LeavesTheCodesOfAProjectOnAnotherCard)
{
    const QString place = folderOfProject(), other = place + "-other";
    ASSERT_TRUE(project.CreateProject(place));
    ASSERT_FALSE(coding.codes().addToList("WALL"));
    project.OnCloseDocument();
    ASSERT_TRUE(QDir().rename(place, other) && project.CreateProject(place));
    measure("POLE", 1);
    invalidateOpenFiles(place);
    ASSERT_TRUE(QDir().rename(place, place + "-out") && QDir().rename(other, place));
    EXPECT_TRUE(coding.codes().addToList("TREE"));
    EXPECT_FALSE(coding.codes().automap().find("TREE"));
    EXPECT_TRUE(read("Job7_automap.csv").contains("WALL"));
}

// The office sends a new code list, without the codes that the surveyor has added in the field.
TEST_F(CodedProject, ANewCodeListLeavesTheCodesThatAreInUse)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    for (const char *code : {"OLD", "Wall", "POLE", "TREE"})
        ASSERT_FALSE(coding.codes().automap().AddCode(code)->SetLineLayer(QString(code) + " of the field"));
    measure("WALL", 2);
    measure("TREE", 1);
    measure("POLE", 1);
    ASSERT_FALSE(project.points().AddOrReplacePoint(
        {.record = namedPoint("4", 5, 5, 5, "TREE"), .origin = PointOrigin::correction(), .replace = true}));
    const QString list = folder.filePath("office.csv");
    write("../office.csv", "KEY,DESC TEXT\nTREE,\"Oak, old\",,,,,,,,,,0,TREES OF THE OFFICE\nNEW,New");
    surveyor.review = [&list](ProjectFiles &files) {
        files.takesNewAutomap = true;
        files.automapSource = list;
    };
    for (int opening = 0; opening < 3; ++opening) {
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        QStringList codes;
        for (const auto &code : coding.codes().automap())
            codes << code->getName() + ": " + code->feature().lineLayer;
        EXPECT_EQ(codes.join(", ").toStdString(), "TREE: TREES OF THE OFFICE, NEW: 0, Wall: Wall of the field");
        EXPECT_FALSE(read("Job7_automap.csv").contains("OLD"));
        if (opening == 1)
            surveyor.review = {};
    }
    EXPECT_EQ(surveyor.told, QStringList());
}

TEST_F(CodedProject, OpensWithoutItsCodesAndFigures)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    EXPECT_FALSE(coding.codes().automap().AddCode("WALL")->SetConnect(true));
    measure("WALL", 3);
    project.OnCloseDocument();
    const QByteArray damage("\0\1\2 no list", 12);
    write("Job7_automap.csv", damage);
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_EQ(surveyor.told.size(), 1);
    EXPECT_EQ(read("Job7_automap_damaged.csv"), damage);
    EXPECT_EQ(coding.figures().GetFigureCount(), 1);
    EXPECT_EQ(coding.figures().figures().front()->code, "WALL");
    measure("NODESC", 1);
    project.OnCloseDocument();

    surveyor.told.clear();
    write("Job7_figures.dbf", "no table");
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_EQ(surveyor.asked.size(), 1);
    EXPECT_EQ(project.points().GetCount(), 4);
    measure("NODESC", 1);
    project.OnCloseDocument();
    EXPECT_EQ(read("Job7_figures_damaged.dbf"), "no table") << "somebody may still save something from it";
}

/// Writes a number into a field of one of the figure table's records.
void spoil(const QString &path, int number, const char *field, int value)
{
    Table table;
    ASSERT_EQ(table.open(path), TableError::None);
    TableRecord record = *table.read(number);
    ASSERT_TRUE(record.setInteger(table.field(field), value));
    ASSERT_EQ(table.update(number, record), TableError::None);
}

TEST_F(CodedProject, PointsOfOddFiguresCanBeDeleted)
{
    const QString table = file("Job7_figures.dbf");
    const std::function<void()> oddities[] = {
        [] {}, // closed on its first point
        [&] { spoil(table, 1, "NODE_TYPE", ArcThrough); }, [&] { spoil(table, 4, "NODE_NUM", 2147483647); },
        [&] { spoil(table, 1, "NODE_NUM", -5); },
        [&] { write("Job7_figures.dbf.undo", "FJ01\x7f\xff\xff\xff"); }, // two thousand million names
    };
    for (const auto &oddity : oddities) {
        SCOPED_TRACE(&oddity - oddities);
        ASSERT_TRUE(project.CreateProject(folderOfProject()));
        project.nextPointId().ClearNextPointId();
        EXPECT_FALSE(coding.codes().automap().AddCode("WALL")->SetConnect(true));
        coding.topo().SetDescription("WALL");
        measure("WALL", 3);
        ASSERT_TRUE(coding.figures().CloseFigure(*coding.figures().figures().front()));
        coding.topo().SetSelectionMode(NoLineCommand); // one that is being drawn may have a single point
        project.OnCloseDocument();
        oddity();
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        EXPECT_TRUE(project.points().DeletePoint(&oddity == oddities ? "3" : "1", false));
        EXPECT_TRUE(project.points().DeletePoint(&oddity == oddities ? "1" : "3", false));
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        EXPECT_EQ(coding.figures().GetFigureCount(), 0);
        project.OnCloseDocument();
        QDir(folderOfProject()).removeRecursively();
    }
    EXPECT_TRUE(surveyor.told.isEmpty()) << qPrintable(surveyor.told.join('\n'));
}

TEST_F(CodedProject, ADamagedVertexPartsItsLine)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    EXPECT_FALSE(coding.codes().automap().AddCode("WALL")->SetConnect(true));
    measure("WALL", 5);
    project.OnCloseDocument();
    QByteArray bytes = read("Job7_figures.dbf");
    write("Job7_figures.dbf", bytes.replace("  3 0", " x3 0"));

    surveyor.review = [this](ProjectFiles &) { surveyor.refuses = "line table"; };
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    surveyor.told.clear();
    coding.topo().SetSelectionMode(DrawLine);
    measure("WALL", 1);
    EXPECT_TRUE(surveyor.told.join(' ').contains("not its line"));
    EXPECT_EQ(read("Job7_figures.dbf"), bytes);

    surveyor.review = [this](ProjectFiles &) { surveyor.refuses.clear(); };
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    ASSERT_EQ(coding.figures().GetFigureCount(), 2) << "2 and 4 were never joined";
    EXPECT_EQ(coding.figures().figures()[1]->first()->point.name, "4");
    EXPECT_EQ(read("Job7_figures_damaged.dbf"), bytes);
}

TEST_F(CodedProject, ListsAPointThatIsOverwrittenToBeStakedOut)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    measure("PEG", 1);
    ASSERT_FALSE(project.points().AddOrReplacePoint({.record = namedPoint("1", 5, 5),
        .origin = PointOrigin::designed(EnumSurveyRoleType::toStakeOut),
        .replace = true}));
    EXPECT_EQ(coding.stakingList().GetStakeOrderOf("1"), 1);
}

TEST_F(CodedProject, ExportsItsPointsAndLinesInItsUnit)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    UnitChoice feet = UnitChoice::of(project.job().units, 0);
    feet.distanceUnit = unit::UsFoot;
    ASSERT_FALSE(project.changeBasis({.units = feet}));
    EXPECT_FALSE(coding.codes().automap().AddCode("WALL")->SetConnect(true));
    measure("WALL", 2);
    EXPECT_TRUE(coding.figures().MakeFigureSpline(*coding.figures().figures().front()));
    Pnt noted(5, 6, 7);
    noted.name = "G1", noted.note = "by the gate";
    ASSERT_FALSE(project.points().AddOrReplacePoint({.record = noted,
        .origin = PointOrigin::typed(),
        .chosen = PointAttributes{.surveyKind = EnumSurvPntType::control},
        .position = GnssPosition{51, -115, 1310}}));
    EXPECT_TRUE(project.ExportLandXML(file("Job7.xml")));
    EXPECT_TRUE(project.ExportLandXML(file("../Job7/job7.XML")));
    EXPECT_FALSE(QFile::exists(file("Job7.xml")));
    ASSERT_FALSE(project.ExportLandXML(file(project.proposedExportName())));
    const QByteArray xml = read(project.proposedExportName());
    EXPECT_TRUE(xml.contains("linearUnit=\"USSurveyFoot\"")) << xml.constData();
    EXPECT_EQ(xml.count("<CgPoints"), 1);
    EXPECT_EQ(xml.count("<Chain"), 1);
    EXPECT_TRUE(xml.contains("desc=\"by the gate\""));
    for (const char *mark : {"quillmark:latitude", "quillmark:note", "pntSurv"})
        EXPECT_FALSE(xml.contains(mark)) << mark;
    EXPECT_EQ(xml.count("pointGeometry=\"curve\""), 0) << "a smooth line would come back as arcs";
}

TEST_F(CodedProject, NamesWithBlanksComeBackFromAnExport)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    EXPECT_FALSE(coding.codes().automap().AddCode("WALL")->SetConnect(true));
    measure("WALL", 2);
    ASSERT_FALSE(project.points().RenamePoint("2", "TP 7"));
    ASSERT_FALSE(project.ExportLandXML(file("office.xml")));
    const QByteArray xml = read("office.xml");
    EXPECT_TRUE(xml.contains("name=\"TP_7\"") && xml.contains(">1 TP_7<")) << "blanks part the points of a line";
    EXPECT_FALSE(xml.contains(" quillmark:")) << "which the official schema does not know";

    LXDocQM back;
    ASSERT_FALSE(LandXML().Load(file("office.xml"), back));
    EXPECT_TRUE(back.FindPoint("TP 7"));
    EXPECT_FALSE(back.FindPoint("TP_7"));
    QByteArray again;
    {
        FStream out(again);
        back.toXml(out);
    }
    EXPECT_TRUE(again.contains("quillmark:points=\"1 TP%207\"")) << again.constData();
}

TEST_F(CodedProject, ANewRawFileHoldsTheWholeJob)
{
    for (const char *system : {"UTM83-11", ""}) {
        SCOPED_TRACE(system);
        ASSERT_TRUE(project.CreateProject(folderOfProject()));
        if (*system)
            project.rawFile().WriteCoordSys("UTM", system);
        project.rawFile().WriteTransform2D({.shiftEast = 7, .scale = 1.0002});
        measure("PEG", 2);
        surveyor.review = [this](ProjectFiles &files) {
            files.rawFile = file("Tuesday.raw");
            files.startsNewRawFile = true;
        };
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        surveyor.review = {};
        project.OnCloseDocument();
        QFile::remove(file("Job7.dbf"));
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        EXPECT_EQ(project.points().GetCount(), 2);
        EXPECT_EQ(project.job().coordinateSystem, system);
        EXPECT_EQ(project.job().station.localization.shiftEast, 7);
        EXPECT_EQ(project.job().station.localization.scale, 1.0002);
        project.OnCloseDocument();
        QDir(folderOfProject()).removeRecursively();
    }
}

TEST_F(CodedProject, LinesOutliveADamagedPointTable)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    EXPECT_FALSE(coding.codes().automap().AddCode("WALL")->SetConnect(true));
    measure("WALL", 5);
    project.OnCloseDocument();
    write("Job7.dbf", "no table");
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    ASSERT_EQ(project.points().GetCount(), 5);
    ASSERT_EQ(coding.figures().GetFigureCount(), 1);
    const figure_rec &wall = *coding.figures().figures().front();
    EXPECT_EQ(wall.vertices.size(), 5u);
    EXPECT_EQ(wall.last()->point.y, 16);
    EXPECT_TRUE(model.scene().exists(wall.items[0]));
}

TEST_F(CodedProject, TheMapIsBuiltAnewForEachProject)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    measure("NODESC", 3);
    for (int i = 0; i < 3; ++i) {
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        const auto below = model.scene().children(model.ModelKey());
        ASSERT_EQ(below.size(), 1u);
        EXPECT_EQ(model.scene().children(below.front()).size(), 9u) << "eight collections and the project's points";
    }
}

} // namespace
