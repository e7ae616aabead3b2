#pragma once

#include "project/settings/programsettings.h"

/// Loads the surveyor's language: the language file that the settings name or, if they name none, the first one in the
/// folder. If that fails, texts stay English, and the failure says why.
[[nodiscard]] std::optional<Failure> startLanguage(const QString &folder, ProgramSettings::Program &settings);
