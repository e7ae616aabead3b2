#pragma once

#include "survey/cogo/ui/cogobar.h"

class ParcelQM;

/// Stores the points of the parcel's boundary, and its line, too, if the surveyor wants that.
void storeParcel(Workbench &bench, const ParcelQM &parcel);

/// Describes the parcel whose boundary was tapped.
class CParcelTool : public CogoBar {
public:
    static constexpr BarMode barMode = ParcelMode;
    explicit CParcelTool(Workbench &bench);

    void Activate(const MapPick &parcel);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void run(int command) override;
    void askMap() override { } // the next tap opens its own bar

private:
    enum Command { List = FirstOwnCommand };

    /// Returns the tapped parcel, or nullptr if it no longer exists.
    const ParcelQM *parcel() const;

    MapPick m_pick;
};
