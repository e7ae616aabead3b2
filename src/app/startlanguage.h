#pragma once

#include "project/settings/programsettings.h"

/// What the setting says when the surveyor wants English although there are other languages in the program's folder.
inline const QString plainEnglish = QStringLiteral("English");

/// Puts the surveyor's language in force: the library that the settings name, else the first one in the folder. When it
/// cannot be used the texts stay English, and the answer says why.
[[nodiscard]] std::optional<Failure> startLanguage(const QString &folder, ProgramSettings::Program &settings);
