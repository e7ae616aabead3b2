#pragma once

class QLineEdit;

/// A field that takes no more letters says so from now on: half a note, or half a number, would look like the whole.
void tellWhenFull(QLineEdit &field);
/// Says that only so many letters were taken.
void tellFull(int longest);
