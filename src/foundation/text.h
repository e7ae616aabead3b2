#pragma once

#include <QString>
#include <QStringList>

#include <optional>

struct BaseText {
    int number;
    const char *wording;
};
extern const BaseText baseTexts[]; // in order of their numbers
extern const int baseTextCount;
extern const char baseTextVersion[];
inline const QString baseTextLibrary = QStringLiteral("tvresources.dll");

/// The wording of a text by its number, in the surveyor's language, else in English. The numbers have names:
/// CLoadStr(text::PointNotFound), declared in text_ROOM.h for each table resources/text/en/ROOM.tsv.
QString CLoadStr(int number);

/// The language libraries in a folder (NAME.lang).
QStringList languageLibraries(const QString &folder);
/// Takes the texts of another language from its library, a file of plain data; false, and nothing changes, when the
/// file is none. An empty path goes back to English. To be called before other threads run.
bool loadLanguage(const QString &path);
bool isLanguageLoaded();
/// The version a language library was made for; nullopt when the file is none.
std::optional<QString> languageVersion(const QString &path);
