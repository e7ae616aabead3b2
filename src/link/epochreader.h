#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <optional>
#include <vector>

/// Groups the lines of an NMEA recording into epochs. An epoch begins with its ZDA sentence. It is due as long after
/// the first epoch as it was in the recording.
class EpochReader {
public:
    struct Epoch {
        int dueSeconds = 0; // seconds after the first epoch
        std::vector<QByteArray> lines;
    };

    /// Returns the epoch that `line` completes, being the ZDA sentence of the next one; nullopt if it completes none.
    std::optional<Epoch> addLine(QByteArrayView line);

private:
    std::optional<int> m_firstSeconds; // seconds of the day at the first epoch; nullopt before the first ZDA sentence
    Epoch m_epoch;
};
