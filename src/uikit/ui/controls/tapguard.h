#pragma once

/// Keeps the second half of a double tap away from whatever has just appeared under the finger. The program switches
/// it on at its start; tests leave it off and need not wait.
namespace tapguard {

constexpr int usualDelayMs = 300;

/// For how long taps are ignored after start(); 0 switches the guard off.
void setDelay(int milliseconds);
/// Something else lies under the finger now. Dialogs, bars, menus and the key pad call this by themselves.
void start();
bool isGuarding();

} // namespace tapguard
