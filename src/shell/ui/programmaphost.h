#pragma once

#include "mapview/documentmap.h"
#include "project/settings/programsettings.h"

#include <functional>

struct JobState;

/// Provides the map with what only the program knows: the settings, the instrument and its station, and the orientation
/// of the project's coordinate system.
class ProgramMapHost : public DocumentMapHost {
public:
    /// Borrows `settings`.
    explicit ProgramMapHost(const ProgramSettings &settings) : m_settings(settings) { }
    void setJob(const JobState *job) { m_job = job; }

    InstrumentKind instrumentKind = InstrumentKind::None;
    QStringList setupPoints, markedPoints; // names of points that keep their labels while others are left out
    std::function<bool()> isSouthOriented = [] { return false; };
    /// Shows a menu at a place of the map, and returns the chosen entry.
    std::function<int(const QStringList &titleAndEntries, const QPointF &at)> choose
        = [](const QStringList &, const QPointF &) { return 0; };

    InstrumentKind GetInstrumentKind() const override { return instrumentKind; }
    bool SouthOriented() const override { return isSouthOriented(); }
    double GetMapRotation() const override { return m_settings.display.mapRotation; }
    std::optional<PntXYZ> GetOccupiedPoint() const override;
    int ChooseFrom(const QStringList &titleAndEntries, const QPointF &at) override
    {
        return choose(titleAndEntries, at);
    }

protected:
    QStringList GetAlwaysLabelled() const override { return markedPoints + setupPoints; }

private:
    const ProgramSettings &m_settings;
    const JobState *m_job = nullptr;
};
