#pragma once

#include <QString>

#include <optional>

/// The text of a comment record that tells with which prism of the surveyor's own all distances are measured from there
/// on: "Prism,Mini". Without a name it is another target, whose constant nobody types.
QString prismNote(const QString &name);
/// Nothing for another record.
std::optional<QString> readPrismNote(const QString &record);
