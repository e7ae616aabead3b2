#pragma once

#include "gnss/data/g2data.h"
#include <QString>
#include <optional>
#include <vector>

struct structAntennaSetupG2;

/// A point of the antenna to which its height can be measured. Lengths are in millimetres.
struct G2AntennaOffset {
    QString Name;
    double Vertical = 0; // up to the antenna reference point; negative if that lies below the measuring point
    double Horizontal = 0; // from the antenna's axis
};

struct G2Antenna {
    int Id = 0;
    QString Name;
    double PhaseCentreL1 = 0; // millimetres above the antenna reference point
    double PhaseCentreL2 = 0;
    bool UserDefined = false;
    bool FromReceiver = false; // the receiver supplies the dimensions
    bool HasKnownDimensions = true; // false: not in the catalogue, so that the surveyor enters them
    QString NgsRecord; // 80 characters; the first 20 are the antenna type and radome code
    std::vector<G2AntennaOffset> Offsets;

    bool TakesUserValues() const { return UserDefined || !HasKnownDimensions; }
    void AddOffset(const QString &name, double vertical, double horizontal)
    {
        Offsets.push_back({name, vertical, horizontal});
    }
    int GetOffsetCount() const { return int(Offsets.size()); }
    const G2AntennaOffset *GetOffsetAt(int index) const; // nullptr if out of range
};

inline constexpr int userDefinedAntenna = 100;

/// The program's antenna catalogue, in the order of the ids.
class G2AntennaList {
public:
    G2AntennaList();
    int GetCount() const { return int(m_antennas.size()); }
    const G2Antenna *GetAt(int index) const;
    const G2Antenna *FindById(int id) const;
    /// Returns the antenna selected in `setup`, with the surveyor's own dimensions if the antenna takes them; nullopt
    /// if the catalogue does not have it.
    std::optional<G2Antenna> FindCurrentAntenna(const structAntennaSetupG2 &setup) const;

private:
    std::vector<G2Antenna> m_antennas;
};

/// Returns the antenna height above the ground mark in metres; `type` is an AntennaHeightType. HeightAsMeasured is the
/// measured height itself. Returns 0 without an antenna or measuring point, and if a slant height is shorter than the
/// measuring point's distance from the antenna axis.
double antennaHeight(const std::optional<G2Antenna> &antenna, const structAntennaSetupG2 &setup, int type);
/// Returns the measuring point's distance from the antenna axis in metres. No slant height can be shorter.
double antennaRadius(const std::optional<G2Antenna> &antenna, const structAntennaSetupG2 &setup);
inline constexpr double highestAntennaMetres = 50;
