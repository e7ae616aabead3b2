#pragma once

#include "exchange/backgrounds/rectree.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class BackgroundLayers;
class CComboEx;
class CSurveyUtility;
class FormField;
class GridView;

/// Lists the layers of the map. A tap on the eye shows or hides a layer; a tap on the name of a file shows its parts in
/// the list.
class CBackGndMgrDlg : public CXGDialog {
    Q_OBJECT

public:
    enum AddType { AnyType, Dxf, LandXml };

    /// Borrows all arguments. `lastFolder` is where the surveyor chooses files; it is updated by his choice.
    CBackGndMgrDlg(
        BackgroundLayers &layers, const CSurveyUtility &units, QString &lastFolder, QWidget *parent = nullptr);

    /// Asks for a file and adds it as a layer. Returns false if nothing was added.
    bool addLayer(AddType type);
    bool PreTranslateMessage(QKeyEvent *key) override;

signals:
    /// A layer was added or converted to another unit. `extents` is its area in project coordinates.
    void layerAdded(const scene::Box &extents);

protected:
    void OnInitDialog() override;
    void OnOK() override { addLayer(AnyType); }
    void OnCommand(int command) override;

private:
    void fill(const RecTree *selected);
    RecTree *selectedNode() const;
    /// Returns the DXF drawing that is selected or has the selected layer; nullptr if there is none or its file was not
    /// read.
    RecTree *selectedDrawing() const;
    void showUnit();
    void changeUnit();
    void tapped(const QModelIndex &cell);
    void toggle(RecTree &node);
    void unfold(RecTree &node);
    void deleteLayer();
    void showProperties();

    BackgroundLayers &m_layers;
    const CSurveyUtility &m_units;
    QString &m_lastFolder;
    /// Aligns names to the left, beside their eyes, so that the indent shows which parts belong to a file.
    struct Rows : RowModel {
        using RowModel::RowModel;
        QVariant data(const QModelIndex &index, int role) const override;
    } m_rows;
    std::vector<RecTree *> m_nodes; // by row
    const RecTree *m_unfolded = nullptr;
    GridView *m_list;
    CComboEx *m_unit;
    FormField *m_unitField;
};
