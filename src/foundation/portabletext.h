#pragma once

#include <QString>

#include <vector>

// How numbers, paths and descriptions are read wherever files and records have fixed rules for them.

/// 0 to 9, and no digit of another script.
inline bool isDigit(QChar c) { return c >= '0' && c <= '9'; }
/// The integer at the start of a text (leading blanks and a sign allowed); 0 when there is none.
int tatoi(QStringView text);
/// The number at the start of a text, with a decimal point; 0 when there is none.
double tatof(QStringView text);
/// Digits with blanks around them, one sign before and one point after them.
bool str_isIntStr(const QString &text);

/// Without leading and trailing blanks; str_whitespaceChop takes tabs away as well.
QString str_blankChop(const QString &text);
QString str_whitespaceChop(const QString &text);

/// Folder with its closing separator ('/' or '\'), name, and extension with its dot.
struct PathParts {
    QString folder;
    QString name;
    QString extension;
};
PathParts wce_splitPath(const QString &path);
/// Adds the separator and the dot where they are missing.
QString wce_makePath(const QString &folder, const QString &name, const QString &extension);

/// A point description CODE:text or CODE~N:text.
struct DescriptionParts {
    QString code;
    int number = 0;
    QString rest;
};
DescriptionParts fcode_brkDesc(const QString &description, QChar codeSeparator = ':', QChar numberSeparator = '~');

/// Inserts count empty items; false, and nothing changes, when the place lies outside the array.
template <typename Item> bool mem_insertItems(int index, int count, std::vector<Item> &items)
{
    if (index < 0 || count < 0 || static_cast<std::size_t>(index) > items.size())
        return false;
    items.insert(items.begin() + index, static_cast<std::size_t>(count), Item{});
    return true;
}
