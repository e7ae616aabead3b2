#pragma once

#include <QStringList>

class CSetupManager;
class Corrected;
class Instrument;
struct BaseWord;
struct Consequences;
struct Pnt;
struct SetupRecord;
struct Workbench;

// What every correction of the raw data file asks and does.

/// What becomes of the points, for the question before the change.
QStringList tellConsequences(Workbench &bench, const Consequences &found, const Corrected &corrected);
/// What is lost or stays behind whenever the points are computed anew: places that another raw data file has given
/// them, and surface files, which keep the ground as it was.
struct Recomputing {
    QStringList told = {};
    bool losesPlaces = false; ///< then Enter leaves all as it is
};
Recomputing tellRecomputing(Workbench &bench);

/// Reads the records as they are now. The points are computed anew, or only the set-up and all else that is in force.
void replayRecords(CSetupManager &manager, const QString &title, bool recomputesPoints);

/// What is said of a base takes along all that was measured from it, which the surveyor sees with the question. False
/// when it stays as it was.
bool correctBase(Workbench &bench, const QString &title, const QString &question, const BaseWord &word);

/// The coordinates of these typed points were wrong from the start. All that was measured from there follows, as when
/// their records are corrected. False when everything stays as it is.
bool correctPlaces(CSetupManager &manager, const QString &title, const std::vector<Pnt> &points);

// The pole or the antenna that is in use may have had the wrong height, or another one by now. Only the surveyor knows
// what the next shot is measured with.
/// In the project's unit.
void offerTargetHeight(CSetupManager &manager, double before, double now);
/// In metres, as measured.
void offerAntennaHeight(CSetupManager &manager, double before, double now);
/// A former set-up saw the same prism as this one, and said otherwise what it was or from where: the last one, or one
/// that its own sight tells of. Whoever has learned that corrects it here, with all that was measured in it.
void offerSetupCorrection(CSetupManager &manager, const SetupRecord &now, bool contradictsLast);
/// The rover's phase centre lies higher by so many metres than it was measured with until now.
void offerPhaseCentreCorrection(CSetupManager &manager, const Instrument &rover, double metres);
/// What was measured with this prism was too short by what its constant has grown, in metres.
void offerPrismCorrection(CSetupManager &manager, const QString &prism, double metres);
/// These shots were measured to another prism than the chosen one. Both constants in millimetres. False when everything
/// stays as it is.
bool offerPrismCorrection(CSetupManager &manager, const std::vector<qsizetype> &shots, double before, double now);
