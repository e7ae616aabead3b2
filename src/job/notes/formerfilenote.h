#pragma once

#include <QByteArrayView>
#include <QString>

#include <optional>

/// A comment record that tells the raw data file from which this one went on: "--Former,Mill.raw". What was measured
/// there can only be corrected there.
QByteArray formerFileNote(const QString &fileName);
/// One of another crew that was taken into the project: "--Joined,Mill.raw". It goes on from that one, too, but tells
/// nothing again that it knew.
QByteArray joinedFileNote(const QString &fileName);
/// Either of them.
bool isFormerFileNote(QByteArrayView record);
bool isJoinedFileNote(QByteArrayView record);
/// Nothing for another record.
std::optional<QString> readFormerFile(const QString &record);

/// The comment record in a joined file that told nothing of satellites, above what the project knew of them: its bases
/// are those of the files before.
constexpr QByteArrayView siteOfProjectNote = "--SiteOfProject";
