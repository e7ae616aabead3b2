#pragma once

#include "kit/scene/scene.h"
#include "survey/cogo/boundary/areapartition.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CAreaToolbar;
class CComboEx;
class CEditEx;
class DirectionField;
class QLabel;
class Report;
class ValueCard;
struct Workbench;

/// Area and perimeter of the figure that its bar has put together, and the cut that leaves a given area.
class CAreaCalcDlg : public CXGDialog {
public:
    /// It ends with the bar.
    CAreaCalcDlg(Workbench &bench, CAreaToolbar &bar);

    /// Takes the figure as it is now; a cut that was found before is forgotten.
    void ComputeArea();

protected:
    /// On to the bar.
    void OnOK() override;
    void OnCancel() override { EndModeless(); }
    /// The look at the map.
    void OnCommand(int command) override;

private:
    void addPartitionPage();
    bool isByDirection() const;
    double scale() const;
    /// What a length on the map is on the ground, where the project leaves the two apart.
    QString scaleNote() const;
    void RefreshControls();
    void showArea();
    void showCut();
    void forgetCut();
    void OnCompute();
    void proposeDirection();
    std::optional<std::pair<Pnt, Pnt>> parallelSide() const;
    QString parallelText() const;
    QString cornersOfPiece() const;
    std::optional<AreaCut> cutInDirection(double azimuth, double target);
    void storeCut(const PntXYZ &place);
    Report beginReport(const QString &heading) const;
    void noteResult(const Report &report);
    void takeFigure();
    /// As the map does: by the point that lies there, else by its number.
    QString nameOf(const Pnt &corner) const;
    QString numberOf(const Pnt &corner) const;
    void drawNumbers(scene::Key sketch);
    std::pair<std::size_t, std::size_t> cornersFacing(const PntXYZ &corner) const;
    /// Those that can move, by the piece that each leaves: an arc cannot.
    void listSides();
    void followPoints();

    Workbench &m_bench;
    CAreaToolbar &m_bar;
    std::optional<Path> m_figure; // nothing when one of its points is gone; closed by the side that moves
    std::vector<Pnt> m_corners; // of the outline, whichever side moves
    bool m_hasArea = false;
    bool m_lacksArc = false; // that a line on the map has between two of the corners
    std::optional<AreaCut> m_cut;
    bool m_isDirectionProposed = true; // else it is the surveyor's
    bool m_showsPartition = false;
    QString m_noted; // last, in the history

    QList<CBtn *> m_pages;
    ValueCard *m_results;
    QLabel *m_note;
    QLabel *m_scaleNote;
    CComboEx *m_method = nullptr;
    CComboEx *m_side = nullptr; // that moves
    CComboEx *m_hinge = nullptr;
    DirectionField *m_direction = nullptr;
    QLabel *m_parallel = nullptr;
    CEditEx *m_target = nullptr;
    CComboEx *m_unit = nullptr;
    QList<CBtn *> m_actions; // compute, and store each new point
    QLabel *m_cutText = nullptr;
};
