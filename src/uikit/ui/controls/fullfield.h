#pragma once

class QLineEdit;

/// Shows a notice from now on whenever `field` rejects typed text because it is full. Otherwise half a note, or half a
/// number, could be taken for the whole.
void notifyWhenFull(QLineEdit &field);
/// Shows the notice that a field takes only `longest` characters.
void showFieldFullNotice(int longest);
/// Limits typed text to `bytes` bytes of UTF-8, in which accented and non-Latin letters take two or more. A text that
/// the program sets may be longer.
void setMaxBytes(QLineEdit &field, int bytes);
