#pragma once

#include <functional>

class G2;
struct G2Task;

/// Starts a task of the receiver and waits for its end while the surveyor watches and may cancel. He is told why it
/// failed. True when it was done; false also when nothing was started.
bool RunReceiverTask(G2 &gnss, const std::function<void()> &start);
bool RunReceiverTask(G2 &gnss, const G2Task &task);
