#include "wholefile.h"

#include "text_foundation.h"

#include <QSaveFile>

std::optional<Failure> writeWholeFile(const QString &path, const QByteArray &bytes)
{
    QSaveFile file(path);
    // A full memory card cuts a large write short, and commit() alone would not notice.
    if (file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush() && file.commit())
        return std::nullopt;
    return Failure {CLoadStr(text::FileNotSaved).arg(path)};
}
