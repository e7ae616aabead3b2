#include "gnss/profile/g2antenna.h"

#include "foundation/files/resourcetable.h"
#include "gnss/profile/g2profile.h"
#include <cmath>

const G2AntennaOffset *G2Antenna::GetOffsetAt(int index) const
{
    return index >= 0 && index < GetOffsetCount() ? &Offsets[size_t(index)] : nullptr;
}

G2AntennaList::G2AntennaList()
{
    const ResourceTable table(":/gnss/antennas.tsv");
    for (int row = 0; row < table.rowCount(); ++row) {
        G2Antenna antenna;
        antenna.Id = int(table.number(row, "Id"));
        antenna.Name = table.text(row, "Name");
        antenna.PhaseCentreL1 = table.text(row, "PhaseCentreL1").toDouble();
        antenna.PhaseCentreL2 = table.text(row, "PhaseCentreL2").toDouble();
        antenna.UserDefined = table.number(row, "UserDefined");
        antenna.FromReceiver = table.number(row, "FromReceiver");
        antenna.NgsRecord = table.text(row, "NgsRecord").leftJustified(80);
        for (const QString &offset : table.texts(row, "Offsets")) {
            const QStringList parts = offset.split(u':');
            antenna.AddOffset(parts[0], parts[1].toDouble(), parts[2].toDouble());
        }
        antenna.HasKnownDimensions = !antenna.Offsets.empty();
        if (!antenna.HasKnownDimensions)
            antenna.AddOffset({}, 0, 0);
        m_antennas.push_back(antenna);
    }
}

const G2Antenna *G2AntennaList::GetAt(int index) const
{
    return index >= 0 && index < GetCount() ? &m_antennas[size_t(index)] : nullptr;
}

const G2Antenna *G2AntennaList::FindById(int id) const
{
    for (const G2Antenna &antenna : m_antennas)
        if (antenna.Id == id)
            return &antenna;
    return nullptr;
}

std::optional<G2Antenna> G2AntennaList::FindCurrentAntenna(const structAntennaSetupG2 &setup) const
{
    const G2Antenna *known = FindById(setup.AntModel);
    if (!known)
        return std::nullopt;
    G2Antenna antenna = *known;
    if (antenna.TakesUserValues()) {
        antenna.PhaseCentreL1 = antenna.PhaseCentreL2 = setup.AntUser0APCL1;
        antenna.Offsets[0] = {setup.AntUser0OffsetDesc, setup.AntUser0OffsetVert, setup.AntUser0OffsetHorz};
    }
    return antenna;
}

double antennaHeight(const std::optional<G2Antenna> &antenna, const structAntennaSetupG2 &setup, int type)
{
    const G2AntennaOffset *point = antenna ? antenna->GetOffsetAt(setup.AntModelOffset) : nullptr;
    if (!point)
        return 0;
    if (type == HeightAsMeasured)
        return setup.AntHeight;
    const double fromAxis = point->Horizontal * 0.001;
    const double verticalSquared = setup.AntHeight * setup.AntHeight - fromAxis * fromAxis;
    if (!(verticalSquared >= 0) || (type != HeightToPhaseCentre && type != HeightToReferencePoint))
        return 0;
    const double toPhaseCentre = type == HeightToPhaseCentre ? antenna->PhaseCentreL1 : 0;
    return std::sqrt(verticalSquared) + (point->Vertical + toPhaseCentre) * 0.001;
}

double antennaRadius(const std::optional<G2Antenna> &antenna, const structAntennaSetupG2 &setup)
{
    const G2AntennaOffset *point = antenna ? antenna->GetOffsetAt(setup.AntModelOffset) : nullptr;
    return point ? std::abs(point->Horizontal) * 0.001 : 0;
}
