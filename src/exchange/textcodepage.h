#pragma once

#include <QByteArray>
#include <QStringList>

#include <optional>

/// Decodes text from another program's file. `codePage` is what the file states: "UTF-8", "1250", "ANSI_1251", "88591".
/// If that is empty or does not fit, the text is read as UTF-8 if it is valid UTF-8, else as Windows-1252.
QString textInCodePage(QByteArrayView bytes, const QByteArray &codePage);

/// Encodes text in a code page such as "1250". Returns nullopt if the code page lacks one of the letters.
std::optional<QByteArray> inCodePage(QStringView text, const QByteArray &codePage);

/// Returns whether Windows-1252 has this letter; false for control characters.
bool fitsWindows1252(QChar letter);
/// Encodes one line of a text file as Windows-1252. Control characters become blanks, and letters that Windows-1252
/// lacks become "?".
QByteArray windows1252Line(const QString &text);

/// Encodes codes and notes as Windows-1252 and remembers which of them have lost letters. Names of points need
/// DistinctNames instead.
class Windows1252Texts {
public:
    QByteArray written(const QString &text);
    /// Returns a remark that lists the texts which have lost letters; empty if there are none.
    QString remark() const;

private:
    QStringList m_changed;
};
