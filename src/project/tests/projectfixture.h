#pragma once

#include "project/projectsession.h"

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <functional>

/// Answers the questions of a project in place of the surveyor.
struct Surveyor : ProjectQuestions {
    bool yes = true;
    QString refuses; // answers no to questions with these words
    QStringList asked, told;
    std::function<void(ProjectFiles &)> review;
    std::optional<QString> otherRawFile;

    bool confirmAction(const QString &, const QString &question, Answers) override
    {
        asked << question;
        return yes && (refuses.isEmpty() || !question.contains(refuses));
    }
    void tell(const QString &, const QString &text) override { told << text; }
    bool reviewFiles(ProjectFiles &files) override
    {
        if (review)
            review(files);
        return yes;
    }
    std::optional<QString> chooseOtherRawFile(const QString &, const Failure &reason) override
    {
        told << reason.text;
        return std::exchange(otherRawFile, std::nullopt);
    }
};

/// The program's settings and a folder for projects.
struct Office {
    Office() { settings.program.projectsFolder = folder.path() + '/'; }
    QString settingsFile() const { return folder.filePath("Tarvesta.ini"); }
    QString folderOfProject() const { return folder.filePath("Job7"); }
    QString file(const QString &name) const { return folder.filePath("Job7/" + name); }
    QByteArray read(const QString &name) const
    {
        QFile file(this->file(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    void write(const QString &name, const QByteArray &bytes) const
    {
        QFile file(this->file(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }

    QTemporaryDir folder;
    ProgramSettings settings;
    Surveyor surveyor;
};

inline Pnt namedPoint(
    const QString &name, double east, double north, double elevation = undefined, const QString &code = {})
{
    Pnt point(east, north, elevation);
    point.name = name;
    point.code = code;
    return point;
}
