#pragma once

/// Protects what has just appeared from taps and keys that were meant for what was there before. For a moment it
/// ignores both, except for typing into a field. A key that is held down acts only once, unless it deletes or moves the
/// cursor. The program switches the guard on when it starts.
namespace tapguard {

constexpr int defaultDelayMs = 300;

/// Sets for how many milliseconds taps and keys are ignored after start(); 0 switches the guard off.
void setDelay(int milliseconds);
/// Ignores taps and keys for a moment, because something new has appeared. Dialogs, tools and menus call it themselves.
void start();
/// Ignores only taps for a moment. For changes that put something else under the finger, but leave the focus where it
/// was.
void startForTaps();
/// Returns whether taps are being ignored.
bool isGuarding();
/// Returns whether every key would act now, also the one that was pressed last.
bool isReadyForKeys();

} // namespace tapguard
