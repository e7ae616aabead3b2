#pragma once

#include <QByteArray>
#include <QStringList>

/// The text of another program's file. `codePage` is what the file says of itself: "UTF-8", "1250", "ANSI_1251",
/// "88591". Where it says nothing or something unknown, the text is UTF-8 if it can be, else Windows-1252.
QString textInCodePage(QByteArrayView bytes, const QByteArray &codePage);

/// Whether Windows-1252 has this letter, and it is no control character.
bool fitsWindows1252(QChar letter);
/// One byte a letter, for a line of a text file: control characters become blanks, letters that do not fit "?".
QByteArray windows1252Line(const QString &text);

/// Codes and notes on their way into such a file. The names of points have DistinctNames.
class Windows1252Texts {
public:
    QByteArray written(const QString &text);
    /// For the report of the export: those that have lost letters.
    QString remark() const;

private:
    QStringList m_changed;
};
