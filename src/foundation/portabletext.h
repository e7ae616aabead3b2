#pragma once

#include <QString>

#include <vector>

// Functions that read numbers, paths and descriptions where files and records have fixed rules for them.

/// Returns whether this is one of the digits 0 to 9; false for digits of other scripts.
inline bool isDigit(QChar c) { return c >= '0' && c <= '9'; }
/// Returns the integer at the start of a text, after blanks and a sign; 0 if there is none.
int tatoi(QStringView text);
/// Returns the number at the start of a text, with a decimal point; 0 if there is none.
double tatof(QStringView text);
/// Returns whether the text is an integer. Blanks around it, a sign before it and a point after it are allowed.
bool str_isIntStr(const QString &text);

/// Removes blanks at both ends; str_whitespaceChop() removes tabs, too.
QString str_blankChop(const QString &text);
QString str_whitespaceChop(const QString &text);

/// The parts of a path: the folder with its last separator ('/' or '\'), the name, and the extension with its dot.
struct PathParts {
    QString folder;
    QString name;
    QString extension;
};
PathParts wce_splitPath(const QString &path);
/// Returns a path from these parts. Adds the separator and the dot if they are missing.
QString wce_makePath(const QString &folder, const QString &name, const QString &extension);

/// The parts of a point description CODE:text or CODE~N:text.
struct DescriptionParts {
    QString code;
    int number = 0;
    QString rest;
};
DescriptionParts fcode_brkDesc(const QString &description, QChar codeSeparator = ':', QChar numberSeparator = '~');

/// Inserts `count` empty items. Returns false and changes nothing if `index` is not in the range 0 to the size.
template <typename Item> bool mem_insertItems(int index, int count, std::vector<Item> &items)
{
    if (index < 0 || count < 0 || static_cast<std::size_t>(index) > items.size())
        return false;
    items.insert(items.begin() + index, static_cast<std::size_t>(count), Item{});
    return true;
}
