#pragma once

#include <QString>
#include <optional>
#include <vector>

struct structAntennaSetupG2;

/// Where a tape can be held on an antenna. Millimetres.
struct G2AntennaOffset {
    QString Name;
    double Vertical = 0; // up from the measuring point to the antenna reference point; negative when it lies below
    double Horizontal = 0; // from the antenna's axis
};

struct G2Antenna {
    int Id = 0;
    QString Name;
    double PhaseCentreL1 = 0; // millimetres above the antenna reference point
    double PhaseCentreL2 = 0;
    bool UserDefined = false;
    bool FromReceiver = false; // the receiver knows the calibration itself
    bool HasKnownDimensions = true; // false: the surveyor enters them, as for the user-defined antenna
    QString NgsRecord; // 80 characters; the first 20 are the type and radome code
    std::vector<G2AntennaOffset> Offsets;

    bool TakesUserValues() const { return UserDefined || !HasKnownDimensions; }
    void AddOffset(const QString &name, double vertical, double horizontal)
    {
        Offsets.push_back({name, vertical, horizontal});
    }
    int GetOffsetCount() const { return int(Offsets.size()); }
    const G2AntennaOffset *GetOffsetAt(int index) const; // null: there is none
};

inline constexpr int userDefinedAntenna = 100;

/// The antennas that the program knows, in the order of their ids.
class G2AntennaList {
public:
    G2AntennaList();
    int GetCount() const { return int(m_antennas.size()); }
    const G2Antenna *GetAt(int index) const;
    const G2Antenna *FindById(int id) const;
    /// The antenna of a profile, with the surveyor's own dimensions where the antenna takes them.
    std::optional<G2Antenna> FindCurrentAntenna(const structAntennaSetupG2 &setup) const;

private:
    std::vector<G2Antenna> m_antennas;
};

enum AntennaHeightType { HeightAsMeasured = 0, HeightToPhaseCentre = 1, HeightToReferencePoint = 2 };

/// The antenna's height over the ground mark in metres. 0 without an antenna or measuring point, and when the slant
/// height is shorter than the measuring point's distance from the axis.
double antennaHeight(const std::optional<G2Antenna> &antenna, const structAntennaSetupG2 &setup, int type);
/// The measuring point's distance from the antenna's axis in metres, which no slant height can be less than.
double antennaRadius(const std::optional<G2Antenna> &antenna, const structAntennaSetupG2 &setup);
inline constexpr double highestAntennaMetres = 50;
