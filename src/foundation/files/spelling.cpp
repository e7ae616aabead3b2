#include "foundation/files/spelling.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

QString asSpelledOnDisk(const QString &path)
{
    const auto hasOneForm = [](const QString &text) {
        return std::ranges::all_of(text, [](QChar letter) { return letter.unicode() < 0x80; });
    };
    const QFileInfo file(path);
    if (path.isEmpty() || hasOneForm(path) || file.exists())
        return path;
    const QDir folder(asSpelledOnDisk(file.path()));
    const QString name = file.fileName().normalized(QString::NormalizationForm_C);
    for (const QString &other : folder.entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
        if (other.normalized(QString::NormalizationForm_C) == name)
            return folder.filePath(other);
    return path;
}
