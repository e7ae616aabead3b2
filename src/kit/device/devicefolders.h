#pragma once

#include <QString>
#include <QStringList>

/// The folders in which the program keeps its files.
struct DeviceFolders {
    QString data; // settings, GNSS and instrument profiles, languages
    QString projects; // with one folder for each project
};

/// Returns the folders and creates them if they are missing. The data folder is the first command-line argument or,
/// without one, a folder of the user. Both paths are empty if the folders could not be created.
DeviceFolders deviceFolders(const QStringList &arguments);
