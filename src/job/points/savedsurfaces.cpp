#include "job/points/savedsurfaces.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/orientate.h"
#include "job/raw/rawfile.h"
#include "surface/records/nvbfile.h"
#include "text_job.h"

#include <QDir>

static QFileInfoList savedSurfaces(const CTDSRaw &raw)
{
    return raw.fileName().isEmpty()
        ? QFileInfoList()
        : QFileInfo(raw.fileName()).dir().entryInfoList({QStringLiteral("*.nvb")}, QDir::Files, QDir::Name);
}

bool hasSavedSurfaces(const CTDSRaw &raw) { return !savedSurfaces(raw).isEmpty(); }

QStringList savedSurfacesWith(const CTDSRaw &raw, const QStringList &points)
{
    QStringList files;
    if (points.isEmpty())
        return files;
    for (const QFileInfo &file : savedSurfaces(raw)) {
        const auto names = pointNamesInNvb(file.filePath());
        if (!names || std::ranges::any_of(points, [&](const QString &point) { return names->contains(point); }))
            files << file.fileName();
    }
    return files;
}

QSet<QString> pointsInSavedSurfaces(const CTDSRaw &raw)
{
    QSet<QString> points;
    for (const QFileInfo &file : savedSurfaces(raw))
        points.unite(pointNamesInNvb(file.filePath()).value_or(QSet<QString>()));
    return points;
}

QString remarkOnSavedSurfaces(const QStringList &files, bool areMeasuredAgain)
{
    const int wording = areMeasuredAgain ? text::ConsequenceSurfacesBefore : text::ConsequenceSurfaces;
    return files.isEmpty() ? QString() : CLoadStr(wording).arg(shortList(files));
}
