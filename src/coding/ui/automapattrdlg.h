#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class AutomapCollectionQM;
class AutomapObjectQM;
class CEditEx;
class PictureButton;
class SwitchBtn;
struct Failure;

/// The look of one code. Symbol, colours and switches take effect at once; description, size and layer when they are
/// saved.
class CDlgAutomapAttr : public CXGDialog {
public:
    /// Borrows `list`.
    CDlgAutomapAttr(AutomapCollectionQM &list, QWidget *parent);

    int DoModalForCode(AutomapObjectQM &entry);

protected:
    void OnOK() override;

private:
    enum Picker { Symbol, PointColour, LineColour };

    PictureButton *addPicker(Picker picker);
    void LoadFields();
    void showPictures();
    void ShowPicker(Picker picker);
    void chooseLayer();
    /// Tells the surveyor of a failure. Returns false if there is one.
    bool showIfFailed(const std::optional<Failure> &failure);

    AutomapCollectionQM &m_list;
    AutomapObjectQM *m_entry = nullptr;
    CEditEx *m_description;
    CEditEx *m_size;
    CEditEx *m_layer;
    PictureButton *m_symbol;
    PictureButton *m_pointColour;
    PictureButton *m_lineColour;
    SwitchBtn *m_connect;
    SwitchBtn *m_outOfSurfaces;
};
