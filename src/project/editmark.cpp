#include "project/editmark.h"

#include "foundation/files/wholefile.h"
#include "job/raw/rawfile.h"
#include "project/projectsession.h"

#include <QFileInfo>

namespace {

QString pathOf(const ProjectPlace &place) { return place.file(QStringLiteral("_edited.mark")); }

} // namespace

std::optional<Failure> editMarked(CQuillmarkDoc &project, const std::function<std::optional<Failure>(CTDSRaw &)> &edit)
{
    CTDSRaw &raw = project.rawFile();
    const auto size = [&raw] { return QFileInfo(raw.fileName()).size(); };
    const bool wasMarked = hasEditMark(project.place());
    const qint64 before = size();
    auto failure = writeWholeFile(pathOf(project.place()), {});
    if (!failure)
        failure = edit(raw);
    if (failure && !wasMarked && size() == before) // an edit adds a comment, so the size tells of it
        clearEditMark(project.place());
    return failure;
}

bool hasEditMark(const ProjectPlace &place) { return QFile::exists(pathOf(place)); }

void clearEditMark(const ProjectPlace &place) { QFile::remove(pathOf(place)); }
