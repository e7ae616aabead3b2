#include "job/footing/savedsurfaces.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/raw/rawfile.h"
#include "surface/records/nvbfile.h"
#include "text_job.h"

#include <QDir>

QStringList savedSurfacesWith(const CTDSRaw &raw, const QStringList &points)
{
    const QFileInfo rawFile(raw.fileName());
    QStringList files;
    if (raw.fileName().isEmpty() || points.isEmpty())
        return files;
    for (const QFileInfo &file : rawFile.dir().entryInfoList({QStringLiteral("*.nvb")}, QDir::Files, QDir::Name)) {
        const auto names = pointNamesInNvb(file.filePath());
        if (!names || std::ranges::any_of(points, [&](const QString &point) { return names->contains(point); }))
            files << file.fileName();
    }
    return files;
}

QString remarkOnSavedSurfaces(const QStringList &files)
{
    return files.isEmpty() ? QString() : CLoadStr(text::ConsequenceSurfaces).arg(shortList(files));
}
