#include "job/points/pointfiles.h"

#include "foundation/files/spelling.h"
#include "foundation/text.h"
#include "text_job.h"

#include <QDir>
#include <QFile>

#include <algorithm>
#include <cstdio>

/// Returns whether the file is a background picture of the map: a world file beside it gives its position.
static bool isMapPicture(const QString &path)
{
    const QFileInfo picture(path);
    if (!picture.exists())
        return false;
    const QStringList worldFiles = picture.dir().entryList({QStringLiteral("*.jgw")}, QDir::Files);
    return std::ranges::any_of(worldFiles, [&](const QString &name) {
        return QFileInfo(name).completeBaseName().compare(picture.completeBaseName(), Qt::CaseInsensitive) == 0;
    });
}

bool isSafePointName(const QString &name)
{
    const auto isUnsafe = [](QChar letter) {
        switch (letter.category()) {
        case QChar::Other_Control:
        case QChar::Separator_Line:
        case QChar::Separator_Paragraph:
            return true;
        default:
            return letter == QLatin1Char('\\') || letter == QLatin1Char(',');
        }
    };
    return !name.isEmpty() && name == name.trimmed() && name.isValidUtf16()
        && std::none_of(name.begin(), name.end(), isUnsafe);
}

// In many land registers, points have numbers like 130/12. Point names have no commas, so a comma stands for the slash
// in file names. Points from earlier programs may have names that lead out of the folder, or contain a comma beside the
// slash; they never had files.
QString PointFiles::path(QString fileName) const
{
    const bool hasSlash = fileName.contains(QLatin1Char('/'));
    const bool isRefused = fileName.contains(QLatin1Char('\\')) || fileName.contains(QChar::Null)
        || (hasSlash && fileName.contains(QLatin1Char(',')));
    if (isRefused || m_folder.isEmpty())
        return {};
    return asSpelledOnDisk(m_folder + fileName.replace(QLatin1Char('/'), QLatin1Char(',')));
}

QString PointFiles::photo(const QString &pointName) const
{
    const QString file = path(pointName + QStringLiteral(".jpg"));
    return isMapPicture(file) ? QString() : file;
}

QString PointFiles::voiceNote(const QString &pointName) const
{
    return path(m_isOfNewPoint ? QStringLiteral("NewVoice.wav") : QStringLiteral("Voice_%1.wav").arg(pointName));
}

PointFiles PointFiles::ofNewPoint() const
{
    PointFiles files = *this;
    files.m_isOfNewPoint = true;
    return files;
}

std::optional<Failure> PointFiles::assignNewVoiceNote(const QString &pointName) const
{
    const QString from = ofNewPoint().voiceNote({}), to = voiceNote(pointName);
    if (!QFile::exists(from) || std::rename(QFile::encodeName(from), QFile::encodeName(to)) == 0)
        return std::nullopt;
    return Failure{CLoadStr(text::PointFileNotMoved).arg(from)};
}

void PointFiles::dropNewVoiceNote() const
{
    if (const QString file = ofNewPoint().voiceNote({}); QFile::exists(file))
        QFile::remove(file);
}

void PointFiles::remove(const QString &pointName) const
{
    for (const QString &file : {photo(pointName), voiceNote(pointName)}) {
        if (!file.isEmpty())
            QFile::remove(file);
    }
}

static const QString renamedSuffix = QStringLiteral(".deleted");

/// A file that cannot be set aside is deleted: it must not belong to the next point with this name.
void PointFiles::setAside(const QString &pointName) const
{
    for (const QString &file : {photo(pointName), voiceNote(pointName)}) {
        if (!file.isEmpty() && QFile::exists(file) && !QFile::rename(file, file + renamedSuffix))
            QFile::remove(file);
    }
}

QStringList PointFiles::aside() const
{
    if (m_folder.isEmpty())
        return {};
    QStringList files = QDir(m_folder).entryList({"*.jpg" + renamedSuffix, "Voice_*.wav" + renamedSuffix}, QDir::Files);
    for (QString &file : files)
        file.prepend(m_folder);
    return files;
}

void PointFiles::restoreFiles() const
{
    for (const QString &file : aside())
        QFile::rename(file, file.chopped(renamedSuffix.size()));
}

void PointFiles::deleteFiles() const
{
    for (const QString &file : aside())
        QFile::remove(file);
}

std::optional<Failure> PointFiles::rename(const QString &oldName, const QString &newName) const
{
    const std::pair<QString, QString> files[]
        = {{photo(oldName), photo(newName)}, {voiceNote(oldName), voiceNote(newName)}};
    std::optional<Failure> failure; // if one file fails, the other one is still renamed
    for (const auto &[from, to] : files) {
        if (from.isEmpty() || !QFile::exists(from))
            continue;
        if (to.isEmpty() || !QFile::rename(from, to))
            failure = Failure{CLoadStr(text::PointFileNotMoved).arg(from)};
    }
    return failure;
}
