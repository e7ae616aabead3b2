#include "app/startlanguage.h"

#include "app/version.h"
#include "foundation/baseapp.h"
#include "foundation/text.h"

std::optional<Failure> startLanguage(const QString &folder, ProgramSettings::Program &settings)
{
    if (settings.language == plainEnglish)
        return std::nullopt;
    if (settings.language.isEmpty()) {
        const QStringList found = languageLibraries(folder);
        if (found.isEmpty())
            return std::nullopt;
        settings.language = found.first();
    }
    const auto version = languageVersion(settings.language);
    if (settings.checkLanguageVersion && version && !CQMBaseApp::CompareFileVersions(*version, programVersion()))
        return Failure{QStringLiteral(
            "The language resource file \"%1\" version number \"%2\" does not match the application version "
            "number \"%3\".\n\nThe language will default to English.")
                           .arg(settings.language, *version, programVersion())};
    if (!loadLanguage(settings.language))
        return Failure{QStringLiteral("Failed to load the language resource. The language will default to English.")};
    return std::nullopt;
}
