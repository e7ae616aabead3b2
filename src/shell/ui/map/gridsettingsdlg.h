#pragma once

#include "mapview/mapgrids.h"
#include "uikit/ui/dialogs/xgdialog.h"

class DistanceField;
struct Workbench;

/// The two reference grids of the map, and their settings. The values of the level grid are saved with the project.
class C3DSettingsDlg : public CXGDialog {
    Q_OBJECT

public:
    /// Result of DoModal() if the surveyor wants to pick the origin on the map. Run the dialog again afterwards.
    static constexpr int PickOrigin = 3;

    explicit C3DSettingsDlg(Workbench &bench);
    ~C3DSettingsDlg() override;

    void ShowXYGrid(bool isShown);
    /// Shows or hides the vertical grid, which stands between the two points that define the vertical plane of the
    /// set-up.
    void ShowVerticalGrid(bool isShown);
    /// Places a level grid of five by five cells over the drawing.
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
