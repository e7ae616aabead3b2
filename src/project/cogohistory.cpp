#include "project/cogohistory.h"

#include "job/raw/appendfile.h"

#include <QFile>

namespace {

QString fileOf(const ProjectPlace &project) { return project.folder + QStringLiteral("CogoCalcs.txt"); }

} // namespace

std::optional<Failure> AppendCogoHistory(const ProjectPlace &project, const QString &report)
{
    const QString line(31, '-');
    QString block = '\n' + line + "\n " + report.section('\n', 0, 0).remove('\r') + '\n' + line + '\n';
    if (report.contains('\n'))
        block += report.section('\n', 1) + '\n';
    AppendFile file;
    if (const auto failure = file.open(fileOf(project)))
        return failure;
    return file.append(block.toUtf8());
}

QString readCogoHistory(const ProjectPlace &project)
{
    QFile file(fileOf(project));
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}
