#pragma once

#include "gnss/drivers/g2verdict.h"

/// A sequence of steps whose verdict is its first failure.
///     return G2Steps(sendPosition()).then([&] { return sendFormat(); });
class G2Steps {
public:
    explicit G2Steps(G2Verdict first = G2Verdict::Accepted) : m_verdict(first) { }

    /// Adds the verdict of a step that was carried out in any case.
    G2Steps &count(G2Verdict verdict)
    {
        m_verdict = both(m_verdict, verdict);
        return *this;
    }
    /// Carries out a step only if none has failed before.
    template <class Step> G2Steps &then(Step step) { return isAccepted(m_verdict) ? count(step()) : *this; }

    operator G2Verdict() const { return m_verdict; }

private:
    G2Verdict m_verdict;
};
