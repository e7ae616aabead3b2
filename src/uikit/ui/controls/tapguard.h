#pragma once

/// What has just appeared is not worked by a finger or a key that was meant for what was there before. For a moment it
/// takes neither taps nor keys, but for a new entry into its field. An entry that it interrupts is lost to its end. A
/// key that is held presses nothing; only arrows and Backspace repeat. One that is struck twice at once makes one step,
/// unless it types or moves.
/// The program switches the guard on at its start.
namespace tapguard {

constexpr int usualDelayMs = 300;

/// For how long taps and keys are ignored after start(); 0 switches the guard off.
void setDelay(int milliseconds);
/// Something else is there now. Dialogs, tools and menus call this by themselves.
void start();
/// Something else lies under the finger now, but the focus is where it was: whoever types goes on typing.
void startForTaps();
/// What lies under the last tap now must not be done by a second one, such as deleting: where that tap fell, others are
/// ignored for longer.
void startForSecondTap();
/// Nothing has taken the last key. When it was typed, so were those that follow, and the Enter at their end presses
/// nothing. Windows call this for what reaches them.
void keyWasUnused();
/// Taps are being ignored.
bool isGuarding();
/// The key that is being handled was struck just before, perhaps by the same trembling finger. It counts, but should
/// not begin what nobody is asked about.
bool isSecondStrike();
/// Any key would count as a step of its own.
bool isReadyForKeys();

} // namespace tapguard
