#pragma once

#include "mapview/mapgrids.h"
#include "uikit/ui/dialogs/xgdialog.h"

class DistanceField;
struct Workbench;

/// The map's two reference grids and their settings. The level grid's values are kept with the project.
class C3DSettingsDlg : public CXGDialog {
    Q_OBJECT

public:
    /// The result when the origin is to be picked on the map; run the dialog again afterwards.
    static constexpr int PickOrigin = 3;

    explicit C3DSettingsDlg(Workbench &bench);
    ~C3DSettingsDlg() override;

    void ShowXYGrid(bool isShown);
    /// It stands between the two points of the set-up's vertical plane.
    void ShowVerticalGrid(bool isShown);
    /// Five by five cells over the drawing.
    void SetDefaultGrid();
    void setOrigin(const PntXYZ &origin) { m_grid.origin = origin; }
    double verticalHeight() const { return m_verticalHeight; }

protected:
    void OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;

private:
    struct Length {
        DistanceField *field;
        double *value;
        bool isSize; // it must be above 0
    };
    void addLength(const QString &label, double &value, bool isSize);
    void addSwitch(int label, bool &value);
    void showValues();
    bool readValues();
    void preview();
    void loadGrid();
    void saveGrid();

    Workbench &m_bench;
    std::vector<Length> m_lengths;
    LevelGrid m_grid;
    double m_verticalHeight = 5;
    bool m_hasLevelFaces = false;
    bool m_hasVerticalFaces = true;
    bool m_hasVerticalEdges = true;
    bool m_isLevelShown = false;
    bool m_isVerticalShown = false;
};
