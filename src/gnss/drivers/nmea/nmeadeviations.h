#pragma once

#include <optional>

/// The standard deviations that GST sentences tell, and which position they belong to. Times are milliseconds of the
/// day.
class NmeaDeviations {
public:
    struct Sigmas {
        double north = 0;
        double east = 0;
        double up = 0;
    };

    /// Whether to expect a GST after the first position, before it is known what the receiver sends.
    explicit NmeaDeviations(bool waitsAtFirst) : m_missesLeft(waitsAtFirst ? 1 : 0) { }

    /// A position has arrived. Returns true when its own GST is still to come, so that it should wait.
    bool awaitsGst(int time);
    /// The GST that a position waited for did not come.
    void missed();
    /// A GST without values tells none.
    void told(int time, std::optional<Sigmas> sigmas);
    /// Those of this epoch, else those of a recent epoch with the same solution.
    std::optional<Sigmas> of(int time, int solutionType);

    static bool isSameEpoch(int time, int other);

private:
    int m_missesLeft; // positions wait while it is above 0
    std::optional<int> m_positionTime;
    std::optional<int> m_gstTime;
    int m_intervalMs = 0; // between GSTs, which may be rarer than positions
    int m_lastGapMs = 0;
    std::optional<Sigmas> m_sigmas;
    std::optional<int> m_solutionType; // that the sigmas describe
    int m_lastSolutionType = 0;
};
