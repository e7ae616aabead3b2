#pragma once

#include <QByteArray>
#include <QString>

/// The text of a file written by this program, another one or an older device: UTF-8 where that is what it holds,
/// else Windows-1252. Line ends become \n.
QString textFromFile(const QByteArray &bytes);

/// Text as older devices read it: Windows-1252 while every character fits, else UTF-8; lines end in \r\n.
/// textFromFile gives the same text back.
QByteArray textForFile(const QString &text);
