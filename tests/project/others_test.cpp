// Project folders are copied, restored from backups and carried on sticks, also while the project is open. What others
// have written into them must stay, and every stored point must be found again.
#include "coding/automap.h"
#include "drawing/ndcmodel.h"
#include "foundation/files/wholefile.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "silentsurveyor.h"

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <thread>

namespace {

struct Others : testing::Test {
    QTemporaryDir folder;
    QString place = folder.filePath("Site");
    ProgramSettings settings;
    SilentSurveyor surveyor;
    NDCModel model;
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};
    ProjectCoding coding{project, model, surveyor};

    Others() { project.design().setScene(&model.scene()); }
    QByteArray read(const QString &name) const
    {
        QFile file(place + '/' + name);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("none");
    }
    /// Writes a file of the project: into the existing file, as cp and rsync --inplace do, or as a new one.
    void write(const QString &name, const QByteArray &bytes, bool isInPlace) const
    {
        const QString path = place + '/' + name;
        std::this_thread::sleep_for(std::chrono::milliseconds(10)); // older systems stamp files in steps of 4 ms
        if (!isInPlace)
            QFile::rename(path, folder.filePath("away"));
        QFile file(path);
        ASSERT_TRUE(file.open(isInPlace ? QIODevice::ReadWrite : QIODevice::WriteOnly));
        ASSERT_TRUE(file.write(bytes) == bytes.size() && file.resize(bytes.size()));
        QFile::remove(folder.filePath("away"));
    }
    std::optional<Failure> store(int number)
    {
        PointToStore point{.record = {}, .origin = PointOrigin::measured(PointOrigin::OnGround)};
        point.record = Pnt(number, 2 * number, 3);
        point.record.name = QString::number(number);
        point.record.code = QStringLiteral("TREE");
        coding.attributes().SetSelectedFeature({0, {QString::number(number)}});
        coding.attributes().PrepareAttributes(point.record.name);
        std::vector<std::unique_ptr<figure_rec>> lines;
        lines.push_back(CFigures::AllocFigure());
        for (const int end : {1, number}) {
            Pnt vertex;
            vertex.name = QString::number(end);
            CFigures::NewVertex(*lines.back(), vertex, Straight);
        }
        return coding.figures().StoreWithPoints({point}, std::move(lines));
    }
    /// Changes something in each file that the program always rewrites as a whole.
    bool changeFilesBeside(const QString &name)
    {
        bool isWritten = coding.codes().automap().AddCode(name) != nullptr;
        isWritten &= !coding.codes().automap().SaveCodeList();
        project.design().project().first()->setName(name);
        isWritten &= !project.design().SaveDesign();
        project.settings().surfaces.gridSize += 1;
        isWritten &= project.SaveProjectIni();
        return isWritten;
    }
    void begin()
    {
        project.OnCloseDocument();
        QDir(place).removeRecursively();
        ASSERT_TRUE(project.CreateProject(place)) << qPrintable(surveyor.messages.join('\n'));
        const QString library = project.settings().featureLibrary = folder.filePath("features.fea");
        ASSERT_FALSE(writeWholeFile(library, "$F1\nTREE,\n1,Kind,8,\n"));
        project.OnCloseDocument();
        ASSERT_TRUE(project.OnOpenDocument(place));
        ASSERT_TRUE(coding.attributes().isLoaded());
        for (int i = 1; i <= 2; ++i)
            ASSERT_FALSE(store(i));
        ASSERT_TRUE(changeFilesBeside("NOON"));
    }
};

TEST_F(Others, WhatTheyWriteIntoAnOpenProjectStays)
{
    const struct {
        const char *what;
        std::function<QByteArray(const QByteArray &now, const QByteArray &noon)> bytes;
    } ways[] = {
        {"cut", [](const QByteArray &now, const QByteArray &) { return now.chopped(now.size() / 3 + 1); }},
        {"appended to", [](const QByteArray &now, const QByteArray &) { return now + "office\n"; }},
        {"put back from a backup", [](const QByteArray &, const QByteArray &noon) { return noon; }},
        {"changed in its middle",
            [](QByteArray now, const QByteArray &) {
                now[now.size() / 2] = now[now.size() / 2] == '7' ? '8' : '7';
                return now;
            }},
    };
    begin();
    const QStringList names = QDir(place).entryList({"*.raw", "*.dbf", "*.ini", "*.csv", "*.xml"}, QDir::Files);
    ASSERT_EQ(names.size(), 7) << qPrintable(names.join(' '));
    for (const QString &name : names) {
        for (const auto &way : ways) {
            for (const bool isInPlace : {true, false}) {
                SCOPED_TRACE(qPrintable(name + ' ' + way.what + (isInPlace ? " in place" : " as a new file")));
                begin();
                const QByteArray noon = read(name);
                ASSERT_FALSE(store(5));
                ASSERT_TRUE(changeFilesBeside("EVENING"));
                const QByteArray theirs = way.bytes(read(name), noon);
                write(name, theirs, isInPlace);
                if (HasFatalFailure())
                    return;

                surveyor.messages.clear();
                const bool isStored = !store(6);
                EXPECT_EQ(project.points().PointExists("6"), isStored);
                const bool isWritten = changeFilesBeside("NIGHT");
                project.OnCloseDocument();
                // The program may append records to what others have written into the raw data file.
                EXPECT_TRUE(name.endsWith(".raw") ? read(name).startsWith(theirs) : read(name) == theirs);
                const bool isTold = !isWritten || !isStored || !surveyor.messages.isEmpty();
                EXPECT_TRUE(isTold || name.endsWith(".raw"));
                surveyor.messages.clear();
                if (isStored) {
                    ASSERT_TRUE(project.OnOpenDocument(place)) << qPrintable(surveyor.messages.join('\n'));
                    EXPECT_TRUE(project.points().PointExists("6"));
                    const bool isDamaged = name == "TREE.dbf" && theirs.size() < noon.size();
                    EXPECT_EQ(!coding.attributes().FindRecord("6"), isDamaged);
                }
            }
        }
    }
}

TEST_F(Others, WhatHoldsTheSameIsStillOurs)
{
    begin();
    for (const QString &name : QDir(place).entryList(QDir::Files)) {
        for (const bool isInPlace : {true, false})
            write(name, read(name), isInPlace);
    }
    EXPECT_FALSE(store(5));
    EXPECT_TRUE(changeFilesBeside("EVENING"));
    // Nothing has changed in the program, so closing the project writes nothing.
    write("Site.ini", "[OFFICE]\n", true);
    surveyor.messages.clear();
    project.OnCloseDocument();
    EXPECT_EQ(read("Site.ini"), "[OFFICE]\n");
    EXPECT_TRUE(surveyor.messages.isEmpty()) << qPrintable(surveyor.messages.join('\n'));
}

} // namespace
