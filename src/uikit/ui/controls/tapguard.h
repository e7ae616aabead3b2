#pragma once

/// What has just appeared is not worked by a finger or a key that was meant for what was there before: for a moment it
/// takes neither taps nor keys, but for what is typed into a field. A key that is held makes one step, unless it
/// deletes or moves. The program switches the guard on at its start.
namespace tapguard {

constexpr int defaultDelayMs = 300;

/// For how long taps and keys are ignored after start(); 0 switches the guard off.
void setDelay(int milliseconds);
/// Something else is there now. Dialogs, tools and menus call this by themselves.
void start();
/// Something else lies under the finger now, but the focus is where it was: keys count on.
void startForTaps();
/// Taps are being ignored.
bool isGuarding();
/// Any key acts, whatever was struck before.
bool isReadyForKeys();

} // namespace tapguard
