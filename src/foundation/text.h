#pragma once

#include <QString>
#include <QStringList>

#include <optional>

struct BaseText {
    int number;
    const char *wording;
};
extern const BaseText baseTexts[]; // sorted by number
extern const int baseTextCount;
extern const char baseTextVersion[];
inline const QString baseTextLibrary = QStringLiteral("tvresources.dll");

/// Returns the text with this number in the surveyor's language, or in English if there is no translation. The numbers
/// have names, as in CLoadStr(text::PointNotFound), which text_ROOM.h declares for each table
/// resources/text/en/ROOM.tsv.
QString CLoadStr(int number);

/// Returns the paths of all language libraries (NAME.lang) in the folder and in those of the program.
QStringList languageLibraries(const QString &folder);
/// Loads the texts of another language from its library, which contains only data. Returns false and changes nothing if
/// the file is no such library. An empty path switches back to English. Call before other threads are started.
bool loadLanguage(const QString &path);
bool isLanguageLoaded();
/// Returns the program version for which a language library was made; nullopt if the file is no such library.
std::optional<QString> languageVersion(const QString &path);
