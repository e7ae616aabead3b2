#pragma once

#include "gnss/ui/gnssdesk.h"
#include "instrument/measuretool.h"
#include "instrument/ui/storereading.h"

class Instruments;

/// The ways in which a rover stores points: one at a time, beside the pole, and by itself while walking.
class GnssModes {
public:
    using Store = std::function<bool(const Reading &reading, const StoreOptions &options)>;
    /// Adds the modes to the instruments for as long as it lives. Instruments and desk are borrowed.
    GnssModes(Instruments &instruments, GnssDesk &desk, const Store &store);
    ~GnssModes();

private:
    void add(MeasureMode mode, std::unique_ptr<MeasureTool> tool, int title, const QString &icon);

    Instruments &m_instruments;
    std::vector<std::unique_ptr<MeasureTool>> m_tools;
};
