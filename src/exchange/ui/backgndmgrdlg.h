#pragma once

#include "exchange/backgrounds/rectree.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class BackgroundLayers;
class CComboEx;
class CSurveyUtility;
class FormField;
class GridView;

/// The list of the map's layers. A tap on the eye shows or hides, a tap on the name of a file unfolds its parts.
class CBackGndMgrDlg : public CXGDialog {
    Q_OBJECT

public:
    enum AddType { AnyType, Dxf, LandXml };

    /// All borrowed. `lastFolder` is where files are looked for; it follows the surveyor's choice.
    CBackGndMgrDlg(
        BackgroundLayers &layers, const CSurveyUtility &units, QString &lastFolder, QWidget *parent = nullptr);

    /// Asks for a file and adds it. False when nothing was added.
    bool addLayer(AddType type);
    bool PreTranslateMessage(QKeyEvent *key) override;

signals:
    /// Where the new layer lies, in project coordinates.
    void layerAdded(const scene::Box &extents);

protected:
    void OnInitDialog() override;
    void OnOK() override { addLayer(AnyType); }
    void OnCommand(int command) override;

private:
    void fill(const RecTree *selected);
    RecTree *selectedNode() const;
    /// The drawing that is selected, or a part of it is; null for none.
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
    /// Names stand at the left, beside their eye, so that their indent shows what belongs to what.
    struct Rows : RowModel {
        using RowModel::RowModel;
        QVariant data(const QModelIndex &index, int role) const override;
    } m_rows;
    std::vector<RecTree *> m_nodes; // of the rows
    const RecTree *m_unfolded = nullptr;
    GridView *m_list;
    CComboEx *m_unit;
    FormField *m_unitField;
};
