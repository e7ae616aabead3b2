#pragma once

#include "project/settings/programsettings.h"

/// Puts the surveyor's language in force: the library that the settings name, else the first one in the folder. When it
/// cannot be used the texts stay English, and the answer says why.
[[nodiscard]] std::optional<Failure> startLanguage(const QString &folder, ProgramSettings::Program &settings);
