#include "finger.h"
#include "instrument/measuremode.h"
#include "job/jobstate.h"
#include "mapview/ndcview.h"
#include "program.h"
#include "shell/settings/adminmode.h"
#include "shell/ui/subjects/admindlg.h"
#include "shell/ui/subjects/settingsdlg.h"
#include "shell/ui/subjects/settingstools.h"
#include "text_settings.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/lists/optiontree.h"
#include "uikit/ui/theme/theme.h"

namespace {

struct Settings : testing::Test {
    Settings() { program.newProject("Site", ProjectKind::Awkward); }
    ~Settings() override { Theme::current().setDark(false); }

    COptionTree &tree() const { return *bench.frame.findChild<CSettingsDlg *>()->tree(); }
    COptionTreeItem *item(const QString &label) const
    {
        COptionTreeModel &rows = tree().model();
        for (int branch = 0; branch < rows.rowCount(); ++branch)
            for (const auto &row : rows.item(rows.index(branch, 0))->children())
                if (row->GetLabelText() == label)
                    return row.get();
        return nullptr;
    }
    void open()
    {
        hand.menu("Settings", "Program settings").at("Program settings").until("the tree", [this] {
            return bench.frame.findChild<CSettingsDlg *>();
        });
    }
    void save() { hand.tap("Save").at("Menu").tap("Map").at({}); }

    void touchValue(const QString &label)
    {
        hand.then([=, this] {
            OptionTreeList *list = tree().list();
            tree().EnsureVisible(item(label));
            const QRect row = list->visualRect(tree().model().indexOf(item(label)));
            finger.touchNow(list->viewport(), OptionTreeList::valuePlace(row).center());
        });
    }
    void type(const QString &label, const QString &text)
    {
        touchValue(label);
        finger.keys(text).touch("Done");
    }
    void choose(const QString &label, const QString &entry)
    {
        hand.then([=, this] {
            auto *row = static_cast<COptionTreeItemComboBox *>(item(label));
            ASSERT_TRUE(row->entries().contains(entry)) << qPrintable(entry);
            tree().model().enter(row, row->entries().indexOf(entry));
        });
    }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    Finger finger{program};
};

QVariant anotherValue(const SettingRow &row)
{
    if (row.kind == SettingRow::Switch)
        return !row.value().toBool();
    if (row.kind == SettingRow::Choice)
        return (row.entries().first().value == row.value() ? row.entries().last() : row.entries().first()).value;
    return row.kind == SettingRow::Number ? "1.5" : row.label == text::SettingHighestNumber ? "700" : "12";
}

} // namespace

// Finds rows that show one value and save another one, or none.
TEST_F(Settings, EachRowIsFoundAgainAfterARestart)
{
    const QList<int> notKept{
        text::SettingScaleBar, text::SettingPicksPoints, text::SettingPicksLines, text::SettingStakeSurface};
    const QStringList languages{"/data/de.lang"};
    ProgramSettings start;
    start.defaults.lengthUnit = unit::UsFoot; // only in this unit can feet and inches be chosen
    const SettingsSheet all(start, {}, bench.units, languages);
    QTemporaryDir folder;
    for (const SettingBranch &branch : all.branches()) {
        for (const SettingRow &each : branch.rows) {
            SCOPED_TRACE(qPrintable(CLoadStr(each.label)));
            SettingsSheet sheet(start, {}, bench.units, languages);
            SettingRow &row = sheet.row(each.label);
            ASSERT_FALSE(row.take(anotherValue(row)));
            ASSERT_FALSE(sheet.finish());
            ASSERT_FALSE(saveProgramSettings(folder.filePath("settings.ini"), sheet.settings));
            ProgramSettings again;
            ASSERT_FALSE(loadProgramSettings(folder.filePath("settings.ini"), again));
            const QVariant found = SettingsSheet(again, {}, bench.units, languages).row(each.label).value();
            EXPECT_EQ(found, notKept.contains(each.label) ? each.value() : row.value());
            EXPECT_EQ(found == each.value(), notKept.contains(each.label));
        }
    }
}

TEST_F(Settings, GiveACheckToWhoAsksForIt)
{
    open();
    choose("After a shot", "Store at once");
    choose("After a shot", "Check, then store");
    save();
    ASSERT_TRUE(program.run());
    EXPECT_EQ(MeasureMode(bench.settings->program.defaultMeasureMode), MeasureMode::StorePoint);
}

TEST_F(Settings, ActAtOnce)
{
    open();
    hand.picture("settings");
    choose("Colours", "Dark");
    choose("Top of the map", "South");
    choose("Coordinate order", "Easting, northing");
    choose("Station format", "12+34.5");
    type("Steps in a smooth line", "24");
    type("Tolerance", "0.1");
    for (const char *label : {"Scale bar", "Lines can be tapped", "Time stamps", "Letters in names"})
        touchValue(label);
    type("Lowest number", "500");
    hand.picture("settings-points");
    save();
    ASSERT_TRUE(program.run());

    EXPECT_TRUE(Theme::current().isDark());
    EXPECT_NEAR(bench.map.GetCamera().up.y, -1, 1e-9);
    EXPECT_EQ(bench.units.GetCoordinateLabel(0), "Easting");
    EXPECT_TRUE(bench.units.FormatDistance(1234.5, true).startsWith("12+34.5"));
    EXPECT_EQ(bench.model.ViewResolution(), 24);
    EXPECT_NEAR(bench.settings->staking.tolerance, 0.1 * 1200 / 3937, 1e-12);
    EXPECT_FALSE(bench.map.IsScaleBarShown() || bench.map.AreLinesSelectable());
    EXPECT_TRUE(bench.job.timeStamp);
    program.newProject("Next");
    EXPECT_EQ(bench.coding.topo().pointId(), "500");
}

TEST_F(Settings, AnotherOrderOfCoordinatesReachesWindowsThatWereOpenBefore)
{
    program.addPoint("1", {100, 200, 5});
    const auto find = [this](const char *first) {
        hand.menu("Data", "Points").at("Points").tap("Find").at("Find points").tap("Position").see(first);
    };
    find("Northing from");
    hand.tap("Cancel").at("Points").tap("Done").at("Menu").tap("Map").at({}).then([this] {
        bench.settings->program.coordinateOrder = 2;
        bench.settings.save();
    });
    find("Easting from");
    hand.enter("Easting from", "90").enter("Easting to", "110").tap("Find");
    hand.at("Points").then([this] {
        const auto *list = bench.frame.pages().top()->findChild<GridView *>();
        EXPECT_TRUE(list->model()->headerData(1, Qt::Horizontal).toString().startsWith("East"));
    });
    hand.tap("Done").at("Menu").tap("Map").menu("Import and export", "Export points").at("Export points");
    hand.see("Columns: Name, Easting, Northing, Elevation, Code").select("Fields", "GNSS quality");
    hand.see("Description, Northing Coordinates, RMS Northing, Easting Coordinates").tap("Cancel");
    hand.at("Import and export").backToMap();
    ASSERT_TRUE(program.run());
}

TEST_F(Settings, ARefusedOrCancelledPageChangesNothing)
{
    open();
    choose("Colours", "Dark");
    touchValue("Letters in names");
    type("Lowest number", "500");
    type("Highest number", "500");
    hand.tap("Save").see("must be less than the highest").tap("Continue");
    hand.then([&] { EXPECT_EQ(tree().GetSelectedItem(), item("Lowest number")); }).type("1");
    type("Cut slope, run to rise", ".");
    hand.tap("Save").see("rise: type it as 1.5").tap("Continue");
    hand.tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(Theme::current().isDark());
    EXPECT_TRUE(bench.settings->program.alphaNumericIds);
    EXPECT_EQ(bench.settings->program.pointIdRangeMax, 999999);
}

TEST_F(Settings, WhereNamesMayHaveLettersNoRangeOfNumbersIsAskedFor)
{
    open();
    touchValue("Letters in names");
    type("Lowest number", "500");
    type("Highest number", "500");
    touchValue("Letters in names");
    hand.tap("Save").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
}

TEST_F(Settings, LettersAreAllowedWhereANameHasThem)
{
    bench.settings->program.alphaNumericIds = false;
    bench.settings.save();
    hand.at({}).press(Qt::Key_W).at("Key in points").enter("Name", "BM1").enter("Northing", "1").enter("Easting", "2");
    hand.tap("Store").see("names are numbers").tap("Correct it").at("Key in points").then([this] {
        EXPECT_FALSE(bench.points.PointExists("BM1"));
    });
    hand.tap("Store").see("names are numbers").tap("Allow letters").at("Key in points").tap("Done").at({});
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(bench.points.PointExists("BM1"));
    EXPECT_TRUE(bench.settings->program.alphaNumericIds);
}

TEST_F(Settings, SaveTellsThatNothingWasSavedEachTime)
{
    const QString file = bench.settings.file();
    ASSERT_TRUE(QFile::remove(file) && QDir().mkdir(file)); // makes it impossible to write the file
    const auto readAndClose = [this] { hand.at("Quillmark").see("was not saved").tap("Continue"); };
    hand.then([this] { bench.settings.save(); });
    readAndClose();
    hand.at({}).then([this] { EXPECT_FALSE(bench.settings.save()) << "by itself it tells once"; });
    for (int i = 0; i < 2; ++i) {
        open();
        hand.tap("Save");
        readAndClose();
        hand.at("Menu").tap("Map").at({});
    }
    ASSERT_TRUE(program.run());
}

TEST_F(Settings, RowsFollowEachOther)
{
    const auto expect = [&](const QString &label, const QString &value) {
        hand.then([=, this] {
            EXPECT_EQ(item(label)->IsHidden() ? "hidden" : item(label)->valueText(), value) << qPrintable(label);
        });
    };
    open();
    hand.then([&] { EXPECT_TRUE(item("Lowest number")->IsReadOnly()); });
    expect("Angle format", "hidden");
    choose("Angles", "Degrees");
    expect("Angle format", "DDD°MM'SS.s\"");
    choose("Lengths", "Metres");
    expect("Length format", "hidden");
    choose("Lengths", "International feet");
    choose("Length format", "Feet and inches");
    expect("Length decimals", "1/16");
    expect("Reference point", "hidden");
    choose("Facing, GNSS", "A point");
    expect("Reference point", "");
    save();
    ASSERT_TRUE(program.run());
    EXPECT_EQ(bench.settings->defaults.lengthUnit, 3);
    EXPECT_EQ(bench.settings->defaults.lengthDecimals, 16);
    EXPECT_EQ(bench.units.GetDistanceUnits(), unit::UsFoot) << "the open project keeps its own";
    EXPECT_EQ(bench.settings->staking.tolerance, 0.03) << "it was only shown in feet";
}

TEST_F(Settings, ASubjectBindsItsRowOnItsPage)
{
    int surface = 0;
    bindSettings(bench, [&](SettingsSheet &sheet) {
        const auto chosen = std::make_shared<int>(surface);
        SettingRow &row = sheet.row(text::SettingStakeSurface);
        row.entries = [] { return QList<SettingRow::Entry>{{"None", 0}, {"Ground", 1}}; };
        row.value = [chosen] { return *chosen; };
        row.take = [chosen](const QVariant &entered) { return *chosen = entered.toInt(), std::optional<Failure>(); };
        sheet.whenAccepted.push_back([&surface, chosen] { surface = *chosen; });
    });
    for (const bool accepts : {false, true}) {
        hand.at({}).then([&, accepts] {
            EXPECT_EQ(ShowSettingsDlg(bench, SettingsPage::Staking), accepts);
            EXPECT_EQ(surface, int(accepts));
        });
        hand.at("Settings").then([&] { EXPECT_FALSE(item("Colours")); });
        choose("Stake to surface", "Ground");
        hand.tap(accepts ? "Save" : "Cancel");
    }
    ASSERT_TRUE(program.run());
}

TEST_F(Settings, TheAdministratorsPasswordCountsAtItsLastCharacter)
{
    AdminMode mode(bench.settings->program.adminPassword, false);
    bool wasOpened = false;
    hand.then([&] { CAdminDlg(mode, [&] { wasOpened = true; }).DoModal(); });
    hand.at("Administrator").enter("Password", "tQ4Wx").see("is off");
    hand.then([&] { EXPECT_FALSE(mode.IsAdminMode() || finger.find("Settings")); });
    hand.press(Qt::Key_E).see("is on").tap("Settings").tap("Cancel");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(mode.IsAdminMode() && wasOpened);
}
