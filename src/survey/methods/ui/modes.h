#pragma once

#include "drawing/ndcmodel.h"
#include "instrument/measuremode.h"
#include "survey/setup/ui/stationmodes.h"

class PointField;
struct TscStat;
struct Workbench;

/// A method whose page collects several shots. Its Ok button requests the next shot; its Cancel button ends the method.
class PagedMethod : public SetupTool {
public:
    PagedMethod(CSetupManager &manager, MeasureMode mode, int caption) : SetupTool(manager, caption), m_mode(mode) { }

    bool enter() override;
    void resumeWork() override { showPage(); }
    void leave() override;
    bool take(const Reading &reading) override;
    std::vector<Choice> choices() override;

protected:
    virtual void reset() = 0;
    virtual void SetObservation(const Reading &reading) = 0;
    /// Shows the page. Returns what is to be measured next, in words, or nullopt if the surveyor ends the method.
    virtual std::optional<QString> runPage() = 0;

    const MeasureMode m_mode;

private:
    void showPage();
};

/// Returns the azimuth of a sight from the current station, in degrees from grid north.
double azimuthOfSight(Workbench &bench, const Shot &sight);
/// Stores the point of a shot that a method has computed. Its records begin with `how`, which tells how it was
/// computed.
bool storeOffsetShot(CSetupManager &manager, const Shot &shot, const TscStat &how);
/// Returns the sketch that the current method shows on the map. It is then empty.
scene::Key openMethodSketch(Workbench &bench);
void clearMethodSketch(Workbench &bench);
/// Hides the pages until the surveyor has chosen a point on the map, and enters its name into `field`.
void pickPointFor(Workbench &bench, PointField &field, const QString &prompt);

std::unique_ptr<MeasureTool> makeAngleOffsetTool(CSetupManager &manager, MeasureMode mode);
std::unique_ptr<MeasureTool> makeDistanceOffsetTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeManualDistanceTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeLineTool(CSetupManager &manager, MeasureMode mode);
std::unique_ptr<MeasureTool> makePlanarTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeTrilaterationTool(CSetupManager &manager);
