#include "foundation/text.h"

#include <QDir>
#include <QFile>

#include <QCoreApplication>
#include <algorithm>
#include <unordered_map>

// A language library has one line for each text: number, tab, and the wording with \n for a line break. Its first line
// begins with:
static const QByteArray libraryMark = "Quillmark texts ";

static std::unordered_map<int, QString> &language()
{
    static std::unordered_map<int, QString> texts;
    return texts;
}

static QString unfolded(QByteArray wording) { return QString::fromUtf8(wording.replace("\\n", "\n")); }

QString CLoadStr(int number)
{
    if (const auto found = language().find(number); found != language().end())
        return found->second;
    if (baseTextCount == 0)
        return QStringLiteral("Language resource file not loaded correctly.");
    const BaseText *end = baseTexts + baseTextCount;
    const BaseText *found = std::lower_bound(
        baseTexts, end, number, [](const BaseText &text, int wanted) { return text.number < wanted; });
    return found != end && found->number == number ? QString::fromUtf8(found->wording)
                                                   : QStringLiteral("Resource string id : %1 unknown.").arg(number);
}

bool loadLanguage(const QString &path)
{
    if (path.isEmpty()) {
        language().clear();
        return true;
    }
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || !file.readLine().startsWith(libraryMark))
        return false;
    std::unordered_map<int, QString> texts;
    while (!file.atEnd()) {
        QByteArray line = file.readLine();
        while (line.endsWith('\n') || line.endsWith('\r'))
            line.chop(1);
        const qsizetype tab = line.indexOf('\t');
        // If the wording is empty, nobody has translated the text yet.
        if (const int number = line.left(std::max<qsizetype>(tab, 0)).toInt(); number > 0 && tab + 1 < line.size())
            texts[number] = unfolded(line.mid(tab + 1));
    }
    language() = std::move(texts);
    return true;
}

QStringList languageLibraries(const QString &folder)
{
    QStringList paths;
    QStringList folders{folder};
    if (QCoreApplication::instance()) { // the folders of the build and of the installed program
        const QString program = QCoreApplication::applicationDirPath();
        folders << program + "/languages" << QDir::cleanPath(program + "/../share/quillmark/languages");
    }
    QStringList names;
    for (const QString &each : std::as_const(folders)) {
        for (const QFileInfo &file : QDir(each).entryInfoList({"*.lang"}, QDir::Files, QDir::Name)) {
            if (names.contains(file.fileName()) || !languageVersion(file.filePath()))
                continue;
            names << file.fileName();
            paths << file.filePath();
        }
    }
    return paths;
}

bool isLanguageLoaded() { return !language().empty(); }

std::optional<QString> languageVersion(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    const QByteArray line = file.readLine(200).trimmed();
    return line.startsWith(libraryMark) ? std::optional(QString::fromUtf8(line.mid(libraryMark.size()))) : std::nullopt;
}
