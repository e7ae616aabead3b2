#include "text_foundation.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

static QString libraryOf(const QTemporaryDir &folder, const char *name, const QByteArray &content)
{
    QFile file(folder.filePath(name));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    return file.fileName();
}

TEST(Text, IsFoundByItsNumber)
{
    EXPECT_EQ(CLoadStr(text::ProgramName), "Quillmark");
    EXPECT_EQ(CLoadStr(7), "Resource string id : 7 unknown.");
}

TEST(Text, OfAnotherLanguageFallsBackToEnglish)
{
    const QTemporaryDir folder;
    const QString half = libraryOf(folder, "xx.lang",
        "Quillmark texts 9.1\n" + QByteArray::number(text::FileNotSaved) + "\t%1 wurde nicht\\ngespeichert. Ä\n"
            + QByteArray::number(text::ProgramName) + "\t\n");
    const QString other = libraryOf(folder, "yy.lang", "#!/bin/sh\nrm -rf\n");

    EXPECT_EQ(languageLibraries(folder.path()), QStringList{half});
    EXPECT_EQ(languageVersion(half), "9.1");
    EXPECT_FALSE(loadLanguage(other));
    ASSERT_TRUE(loadLanguage(half));
    EXPECT_TRUE(isLanguageLoaded());
    EXPECT_EQ(CLoadStr(text::FileNotSaved), "%1 wurde nicht\ngespeichert. Ä");
    EXPECT_EQ(CLoadStr(text::ProgramName), "Quillmark") << "a line without wording is not translated yet";

    ASSERT_TRUE(loadLanguage({}));
    EXPECT_FALSE(isLanguageLoaded());
    EXPECT_TRUE(CLoadStr(text::FileNotSaved).startsWith("%1 was not saved"));
}
