#include "project/editmark.h"

#include "foundation/files/wholefile.h"
#include "project/settings/projectsettings.h"

#include <QFile>

namespace {

QString pathOf(const ProjectPlace &place) { return place.file(QStringLiteral("_edited.mark")); }

} // namespace

std::optional<Failure> setEditMark(const ProjectPlace &place) { return writeWholeFile(pathOf(place), {}); }

bool hasEditMark(const ProjectPlace &place) { return QFile::exists(pathOf(place)); }

void clearEditMark(const ProjectPlace &place) { QFile::remove(pathOf(place)); }
