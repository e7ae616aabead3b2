#include "foundation/files/inistore.h"
#include "foundation/undefined.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <csignal>
#include <sys/resource.h>

class IniStoreTest : public testing::Test {
protected:
    void write(const QByteArray &bytes)
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    }
    QByteArray bytes() const
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("missing");
    }
    void load(IniStore &store) const
    {
        store.config_setIniFileName(path);
        ASSERT_TRUE(store.config_openIniFile());
        ASSERT_TRUE(store.config_loadAllGroups());
    }
    QString save(IniStore &store) const
    {
        store.config_setIniFileName(path);
        if (!store.config_openIniFileForWrite() || !store.config_wrtAllGroupsToIniFile())
            return "not written";
        const auto failure = store.config_closeFile();
        return failure ? failure->text : QString();
    }

    QTemporaryDir folder;
    QString path = folder.filePath("Job.ini");
};

TEST_F(IniStoreTest, ReadsGroupsKeysAndRemarks)
{
    write("lost=1\r\n[A]\r\nx=1 ; note\r\ny=\"two words\"\r\nz\r\n\r\n; remark\r\n[Settings]\r\nunit=7\r\nx=old\r\n"
          "[GNSS10]\r\nhost=ten\r\n[SETTINGS]\r\nx=new\r\nname=caf\xe9\r\n[GNSS1]\r\nhost=one\r\nlabel=\"a\" ; b\r\n");
    IniStore store;
    load(store);
    EXPECT_EQ(store.config_getItemIntValue("A", "x"), 1);
    EXPECT_EQ(store.config_getItemValue("a", "y"), "two words");
    EXPECT_EQ(store.config_getItemValue("A", "Y"), "") << "keys match exactly";
    EXPECT_EQ(store.config_getItemValue("settings", "x"), "new") << "a section that occurs twice is one group";
    EXPECT_EQ(store.config_getItemIntValue("Settings", "unit"), 7);
    EXPECT_EQ(store.config_getItemValue("Settings", "name"), "café");
    EXPECT_EQ(store.config_getItemValue("GNSS1", "host"), "one");
    EXPECT_EQ(store.config_getItemValue("GNSS1", "label"), "a");

    IniStore one;
    one.config_setIniFileName(path);
    ASSERT_TRUE(one.config_openIniFile());
    EXPECT_TRUE(one.config_loadGroup("GNSS1"));
    EXPECT_EQ(one.config_getItemValue("GNSS1", "host"), "one") << "not the lines of GNSS10";
    EXPECT_FALSE(one.config_loadGroupTest("A"));
}

TEST_F(IniStoreTest, MissingValuesAnswerAsMissing)
{
    write("[A]\nempty=\nword=abc\nyes=On\nokay=it is OKAY\nno=okay\nmark=-99999999.0000000000\nhertz=440000000.5\n");
    IniStore store;
    load(store);
    EXPECT_EQ(store.config_getItemIntValue("A", "none"), 0);
    EXPECT_FALSE(isDefined(store.config_getItemDblValue("A", "none")));
    EXPECT_FALSE(isDefined(store.config_getItemDblValue("A", "empty")));
    EXPECT_FALSE(isDefined(store.config_getItemDblValue("A", "mark")));
    EXPECT_EQ(store.config_getItemDblValue("A", "word"), 0);
    EXPECT_EQ(store.config_getItemDblValue("A", "hertz"), 440000000.5);
    EXPECT_EQ(store.config_getItemBoolValue("A", "none"), -1);
    EXPECT_EQ(store.config_getItemBoolValue("A", "yes"), 1);
    EXPECT_EQ(store.config_getItemBoolValue("A", "okay"), 1);
    EXPECT_EQ(store.config_getItemBoolValue("A", "no"), 0);
}

TEST_F(IniStoreTest, ValuesComeBackAsTheyWentIn)
{
    const QStringList values = {"plain", "a;b", "\"quoted\"", "say \"hi\"; then go", "\"; x", "  blanks  ", "Straße",
        "Ł1 測量", "Ã©", "=", "[x]", "pass\"word;", ""};
    IniStore store;
    for (qsizetype i = 0; i < values.size(); ++i)
        EXPECT_TRUE(store.config_setItemValue("Values", QString("v%1").arg(i), values[i]));
    EXPECT_TRUE(store.config_setItemDblValue("Numbers", "half", 0.5));
    EXPECT_TRUE(store.config_setItemDblValue("Numbers", "none", undefined));
    EXPECT_EQ(save(store), "");
    EXPECT_TRUE(bytes().contains("half=0.5000000000\r\n"));

    IniStore again;
    load(again);
    for (qsizetype i = 0; i < values.size(); ++i)
        EXPECT_EQ(again.config_getItemValue("Values", QString("v%1").arg(i)), values[i]);
    EXPECT_FALSE(isDefined(again.config_getItemDblValue("Numbers", "none")));
}

TEST_F(IniStoreTest, RefusesWhatCouldChangeOtherSettings)
{
    IniStore store;
    EXPECT_FALSE(store.config_setItemValue("NTRIP", "mount", "RTCM3\r\n[Admin]\r\nopen=YES"));
    EXPECT_FALSE(store.config_setItemValue("NTRIP", "a=b", "c"));
    EXPECT_FALSE(store.config_setItemValue("A]\n[B", "a", "c"));
    EXPECT_EQ(store.config_getItemValue("NTRIP", "mount"), "");
}

TEST_F(IniStoreTest, KeepsUnknownLinesAndTheOldFile)
{
    write("[A]\nknown=1\nfuture=7\nbare line\n[B]\nx=2\n");
    IniStore store;
    load(store);
    store.config_setItemIntValue("a", "known", 5);
    ASSERT_TRUE(store.config_openIniFileForWrite());
    ASSERT_TRUE(store.config_wrtAllGroupsToIniFile());
    EXPECT_TRUE(bytes().contains("known=1")) << "nothing is replaced before the file is closed";
    EXPECT_FALSE(store.config_closeFile());
    EXPECT_EQ(bytes(), "[A]\r\nknown=5\r\nfuture=7\r\nbare line\r\n\r\n[B]\r\nx=2\r\n\r\n");

    store.config_setIniFileName(folder.filePath("no such folder/x.ini"));
    EXPECT_FALSE(store.config_openIniFile());
    ASSERT_TRUE(store.config_openIniFileForWrite());
    ASSERT_TRUE(store.config_wrtAllGroupsToIniFile());
    EXPECT_TRUE(store.config_closeFile()) << "a file that cannot be written is a failure";
}

TEST_F(IniStoreTest, AFullCardKeepsTheOldFile)
{
    std::signal(SIGXFSZ, SIG_IGN);
    write("[A]\nx=1\n");
    IniStore store;
    load(store);
    store.config_setItemValue("A", "long", QString(50000, 'x'));
    rlimit old = {};
    getrlimit(RLIMIT_FSIZE, &old);
    // The first write stores only a part of the data, without reporting an error.
    const rlimit full = {30000, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    const QString answer = save(store);
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_TRUE(answer.contains("was not saved"));
    EXPECT_EQ(bytes(), "[A]\nx=1\n");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("Job.ini")) << "and leaves nothing beside it";
}
