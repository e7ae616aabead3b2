#pragma once

class QLineEdit;

/// A field that takes no more letters says so from now on: half a note, or half a number, would look like the whole.
void notifyWhenFull(QLineEdit &field);
/// Says that only so many letters were taken.
void showFieldFullNotice(int longest);
/// What is typed must fit into so many bytes of UTF-8, in which most letters of the world take two or three. A text
/// that the program puts there may be longer.
void setMaxBytes(QLineEdit &field, int bytes);
