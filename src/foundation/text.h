#pragma once

#include <QString>

struct BaseText {
    int number;
    const char *wording;
};
extern const BaseText baseTexts[]; // in order of their numbers
extern const int baseTextCount;

/// The wording of a text by its number, in the surveyor's language, else in English. The numbers have names:
/// CLoadStr(text::PointNotFound), declared in text_ROOM.h for each table resources/text/en/ROOM.tsv.
QString CLoadStr(int number);
