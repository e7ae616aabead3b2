#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <optional>
#include <vector>

/// Sorts the lines of a recording into epochs. An epoch begins with its ZDA sentence and is due as long after the
/// first one as the recording says.
class EpochReader {
public:
    struct Epoch {
        int dueSeconds = 0; // since the first epoch
        std::vector<QByteArray> lines;
    };

    /// The epoch that this line completes, being the ZDA sentence of the next one.
    std::optional<Epoch> addLine(QByteArrayView line);

private:
    std::optional<int> m_firstSeconds; // of the day; none until the first ZDA sentence
    Epoch m_epoch;
};
