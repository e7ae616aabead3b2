#include "project/settings/programsettings.h"

#include "foundation/files/inistore.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

struct SettingsFile : testing::Test {
    QTemporaryDir folder;
    QString path = folder.filePath("Tarvesta.ini");

    QByteArray read() const
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    ProgramSettings from(const QByteArray &text)
    {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        file.close();
        ProgramSettings settings;
        EXPECT_FALSE(loadProgramSettings(path, settings));
        return settings;
    }
};

TEST_F(SettingsFile, IsCreatedAndComesBackTheSame)
{
    ProgramSettings settings;
    settings.program.recentProject = "Job; with \"signs\"";
    settings.defaults.foresightIndex = 3;
    settings.staking.cutSlope = 1.5;
    settings.shortcuts.keys[0].keyCode = 0x41;
    settings.coordinateSystems = {"UTM84-32N", "UTM83-11"};
    ASSERT_FALSE(loadProgramSettings(path, settings));
    const QByteArray first = read();
    for (const char *line : {"[SETTINGS]", "MeasPnt=0x41", "CSListCount=2", "CSList00=UTM84-32N",
             "StationInterval=10.0000000000", "AlphaNumericIds=YES"})
        EXPECT_TRUE(first.contains(line)) << line;
    ProgramSettings loaded;
    ASSERT_FALSE(loadProgramSettings(path, loaded));
    EXPECT_EQ(loaded.program.recentProject, settings.program.recentProject);
    EXPECT_EQ(loaded.defaults.foresightIndex, 3);
    ASSERT_FALSE(saveProgramSettings(path, loaded));
    EXPECT_EQ(read(), first);
}

TEST_F(SettingsFile, CorrectsWhatIsOutOfRange)
{
    const ProgramSettings settings
        = from("[SETTINGS]\nPointIDRangeMin=-5\nPointIDRangeMax=1\nDefaultMeasureMode=3\nDataDir=/data/projects\n"
               "[DISPLAY]\nViewRes=200\nWhiteBackground=YES\nMapColour=1\nHUDFontSize=0\n"
               "[DEFAULTS]\nDefaultAutomap=\\some\\where\\codes.csv\nOcDesc=alone\n"
               "[STAKING]\nCutSlope=0\n[COORDSYSLIST]\nCSListCount=0\n[GNSS01]\nName=Rover\n");
    EXPECT_EQ(settings.program.pointIdRangeMin, 1);
    EXPECT_EQ(settings.program.pointIdRangeMax, 2);
    EXPECT_EQ(settings.program.defaultMeasureMode, 2);
    EXPECT_EQ(settings.program.projectsFolder, "/data/projects/");
    EXPECT_EQ(settings.display.viewResolution, 96);
    EXPECT_EQ(settings.display.backgroundLevel(), 0) << "the newer key counts";
    EXPECT_EQ(settings.display.hudFontSize, 7);
    EXPECT_EQ(settings.defaults.automap, "codes.csv");
    EXPECT_EQ(settings.defaults.occupiedDescription, "") << "a description without a name";
    EXPECT_DOUBLE_EQ(settings.staking.cutSlope, 1);
    EXPECT_TRUE(settings.staking.turn3D);
    EXPECT_EQ(settings.coordinateSystems, QStringList("UTM83-11"));
    ASSERT_FALSE(saveProgramSettings(path, settings));
    EXPECT_TRUE(read().contains("Name=Rover")) << "groups of instruments stay";
}

TEST_F(SettingsFile, TextsStayReadable)
{
    const struct {
        const char *sizes;
        int hud, observation;
    } rows[] = {{"HUDFontSize=25\nObservationFontSize=18", 25, 18}, {"HUDFontSize=26", 10, 11},
        {"HUDFontSize=8\nObservationFontSize=19", 10, 11}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.sizes);
        const ProgramSettings settings = from(QByteArray("[DISPLAY]\n") + row.sizes + '\n');
        EXPECT_EQ(settings.display.hudFontSize, row.hud);
        EXPECT_EQ(settings.display.observationFontSize, row.observation);
    }
}

TEST_F(SettingsFile, InstrumentsAddTheirGroups)
{
    ProgramSettings settings;
    ASSERT_FALSE(saveProgramSettings(
        path, settings, [](IniStore &store) { store.config_setItemIntValue("TOTALSTATION01", "Model", 7); }));
    int model = 0;
    ASSERT_FALSE(loadProgramSettings(path, settings,
        [&](const IniStore &store) { model = store.config_getItemIntValue("TOTALSTATION01", "Model"); }));
    EXPECT_EQ(model, 7);
}

TEST_F(SettingsFile, IsReadableByItsOwnerAlone)
{
    constexpr auto others = QFile::ReadGroup | QFile::WriteGroup | QFile::ReadOther | QFile::WriteOther;
    ProgramSettings settings;
    ASSERT_FALSE(loadProgramSettings(path, settings));
    EXPECT_FALSE(QFile::permissions(path) & others);
    ASSERT_FALSE(saveProgramSettings(path, settings));
    EXPECT_FALSE(QFile::permissions(path) & others) << "also the file that replaced it";
    // A file that others could read until now.
    ASSERT_TRUE(
        QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::ReadOther));
    ASSERT_FALSE(loadProgramSettings(path, settings));
    EXPECT_FALSE(QFile::permissions(path) & others);
}

TEST_F(SettingsFile, ThatWasCutShortIsReadAsFarAsItGoesAndKept)
{
    ProgramSettings settings;
    settings.program.recentProject = "Quay";
    const WriteGroups profile = [](IniStore &store) { store.config_setItemValue("GNSS01", "Name", "Rover"); };
    ASSERT_FALSE(saveProgramSettings(path, settings, profile));
    const QByteArray whole = read();
    ASSERT_FALSE(loadProgramSettings(path, settings)) << "it is whole";

    const QByteArray withoutProfile = whole.first(whole.indexOf("[GNSS01]"));
    const QByteArray inTheName = whole.first(whole.indexOf("Quay") + 2);
    for (const QByteArray &left : {withoutProfile, whole.first(whole.size() / 2), whole.first(5), QByteArray(),
             whole.first(whole.size() / 2) + QByteArray(300, '\0'), inTheName, inTheName + QByteArray(300, '\0')}) {
        SCOPED_TRACE(left.size());
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(left) == left.size());
        file.close();
        ProgramSettings read;
        const auto damage = loadProgramSettings(path, read);
        ASSERT_TRUE(damage);
        EXPECT_EQ(read.program.recentProject, left.contains("Quay") ? "Quay" : "");
        QFile kept(folder.filePath("Tarvesta_damaged.ini"));
        EXPECT_EQ(damage->text.contains(kept.fileName()), !left.isEmpty());
        EXPECT_TRUE(left.isEmpty() || (kept.open(QIODevice::ReadOnly) && kept.readAll() == left));
        kept.remove();
        ASSERT_FALSE(saveProgramSettings(path, read));
        EXPECT_FALSE(loadProgramSettings(path, read)) << "told once";
    }
}

TEST_F(SettingsFile, SaysWhenItCannotBeWritten)
{
    EXPECT_TRUE(saveProgramSettings(folder.filePath("missing/Tarvesta.ini"), {}));
}

} // namespace
