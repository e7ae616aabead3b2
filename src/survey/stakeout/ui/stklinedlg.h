#pragma once

#include "coding/path.h"
#include "survey/stakeout/staketarget.h"
#include "uikit/ui/dialogs/xgdialog.h"

class QLabel;
class TypedField;
struct Workbench;

/// What was last staked along a line. It is proposed for the next line.
struct LineStations {
    bool isToLine = false; // the line as a whole, not one station
    double start = 0; // station of the line's first point
    double station = 0;
    double offset = 0;
};

/// Returns what to stake on `line`; nullopt if the line has no length or no such station. `scale` is the grid length of
/// one unit of station or offset.
std::optional<StakeTarget> targetOnLine(const Path &line, const LineStations &stations, double scale);

/// Asks which station and offset of a line to stake, or whether to stake the line as a whole.
class CStkLineDlg : public CXGDialog {
    Q_OBJECT
public:
    enum { ToMap = 1155 }; // a result: the surveyor wants another line

    /// Borrows `stations`, and changes them unless the surveyor cancels.
    CStkLineDlg(Workbench &bench, LineStations &stations);

    /// `scale` is the grid length of one unit of station or offset.
    void SetLine(const Path &line, double scale);
    /// The target that the surveyor confirmed; valid after Ok.
    const StakeTarget &target() const { return m_target; }

protected:
    void OnOK() override;

private:
    void addModeButtons();
    void addStationFields();
    void setMode(bool isToLine);
    void step(TypedField &field, TypedField &interval, int sign);
    bool readFields();

    Workbench &m_bench;
    LineStations &m_stations;
    Path m_path;
    double m_scale = 1;
    StakeTarget m_target;

    QList<CBtn *> m_modes;
    QList<QWidget *> m_stationPieces;
    QLabel *m_description = nullptr;
    TypedField *m_start = nullptr;
    TypedField *m_station = nullptr;
    TypedField *m_stationInterval = nullptr;
    TypedField *m_offset = nullptr;
    TypedField *m_offsetInterval = nullptr;
};
