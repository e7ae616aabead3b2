#include "project/cogohistory.h"

#include "datamodel/lxdoc.h"
#include "foundation/files/overwriteguard.h"
#include "job/raw/appendfile.h"

#include <QBuffer>
#include <QFile>

QString cogoHistoryFile(const ProjectPlace &project) { return project.folder + QStringLiteral("CogoCalcs.txt"); }

std::optional<Failure> AppendCogoHistory(const ProjectPlace &project, const QString &report)
{
    QBuffer block;
    block.open(QIODevice::WriteOnly);
    fldrpt_cogoResults(report, block);
    if (OverwriteGuard *folder = OverwriteGuard::of(cogoHistoryFile(project))) {
        if (auto lost = folder->find())
            return lost;
    }
    AppendFile file;
    if (const auto failure = file.open(cogoHistoryFile(project)))
        return failure;
    return file.append(block.data());
}

QString readCogoHistory(const ProjectPlace &project)
{
    QFile file(cogoHistoryFile(project));
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}
