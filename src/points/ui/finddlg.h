#pragma once

#include "job/points/pointcriteria.h"
#include "points/ui/pointcontext.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class CBtn;
class CEditEx;
class SwitchBtn;

/// Asks what to look for among the points: names, a place, a code. It keeps its entries for the next time.
class CFindDlg : public CXGDialog {
    Q_OBJECT
public:
    /// `search` answers how many points it found; without any the dialog stays open.
    CFindDlg(PointContext &context, std::function<int(const PointCriteria &)> search, QWidget *parent = nullptr);
    /// The texts that say what has become of the points found: of one, and of %1.
    void setResultTexts(int one, int several) { m_textForOne = one, m_textForSeveral = several; }

protected:
    void OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;

private:
    enum Page { Names, Place, Code };

    void makeFields();
    void nameCoordinates();
    void showPage(Page page);
    void clear();
    /// False: a length could not be read, and the surveyor was told.
    bool readLength(CEditEx *edit, double &length);
    std::optional<PointCriteria> criteria();

    PointContext &m_context;
    std::function<int(const PointCriteria &)> m_search;
    int m_textForOne;
    int m_textForSeveral;
    bool m_hasFound = false;
    std::array<CBtn *, 3> m_pages;
    std::array<QList<QWidget *>, 3> m_fields;
    CEditEx *m_names;
    SwitchBtn *m_isByDistance;
    CEditEx *m_centre;
    CEditEx *m_radius;
    std::array<CEditEx *, 3> m_from;
    std::array<CEditEx *, 3> m_to;
    CEditEx *m_code;
    SwitchBtn *m_matchesCase;
    SwitchBtn *m_isWholeCode;
};
