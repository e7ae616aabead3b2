#pragma once

#include <optional>

/// Stores the standard deviations from GST sentences and assigns them to positions. Times are milliseconds of the day.
class NmeaDeviations {
public:
    struct Sigmas {
        double north = 0;
        double east = 0;
        double up = 0;
    };

    /// `waitsAtFirst`: whether the first position waits for its GST, before it is known what the receiver sends.
    explicit NmeaDeviations(bool waitsAtFirst) : m_missesLeft(waitsAtFirst ? 1 : 0) { }

    /// Call for each position. Returns whether it should wait, because its GST is still to come.
    bool awaitsGst(int time);
    /// Call if the GST of a waiting position did not arrive.
    void missed();
    /// Call for each GST; nullopt if it has no values.
    void addGst(int time, std::optional<Sigmas> sigmas);
    /// Returns the deviations of this epoch, otherwise those of a recent epoch with the same solution type.
    std::optional<Sigmas> of(int time, int solutionType);

    static bool isSameEpoch(int time, int other);

private:
    int m_missesLeft; // positions wait for their GST while it is greater than 0
    std::optional<int> m_positionTime;
    std::optional<int> m_gstTime;
    int m_intervalMs = 0; // between GSTs, which may be rarer than positions
    int m_lastGapMs = 0;
    std::optional<Sigmas> m_sigmas;
    std::optional<int> m_solutionType; // solution type for which the sigmas are valid
    int m_lastSolutionType = 0;
};
