#pragma once

#include "coding/path.h"
#include "survey/stakeout/staketarget.h"
#include "uikit/ui/dialogs/xgdialog.h"

class QLabel;
class TypedField;
struct Workbench;

/// What was staked along a line last.
struct LineStations {
    bool isToLine = false; // the line as a whole, not one station
    double start = 0; // the station of its first point
    double station = 0;
    double offset = 0;
};

/// Nothing where the line has no length, or no such station.
std::optional<StakeTarget> targetOnLine(const Path &line, const LineStations &stations, double scale);

/// Asks which station and offset of a line are staked, or whether the line itself is.
class CStkLineDlg : public CXGDialog {
    Q_OBJECT
public:
    enum { ToMap = 1155 }; // a result: the surveyor wants another line

    /// The stations are borrowed, and changed when the dialog is not cancelled.
    CStkLineDlg(Workbench &bench, LineStations &stations);

    /// `scale` gives the grid lengths of its stations and offsets.
    void SetLine(const Path &line, double scale);
    /// After Ok.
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
