#pragma once

#include <functional>

class G2;
struct G2Task;

/// Starts a task of the receiver and waits for its end. The surveyor can cancel it, and is told why it failed. Returns
/// false if the task failed, was cancelled or was not started.
bool RunReceiverTask(G2 &gnss, const std::function<void()> &start);
bool RunReceiverTask(G2 &gnss, const G2Task &task);
