#pragma once

#include "job/points/pointcriteria.h"
#include "points/ui/pointcontext.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class CBtn;
class CEditEx;
class SwitchBtn;

/// Asks which points to look for: by names, place or code. The entries are kept for the next search.
class CFindDlg : public CXGDialog {
    Q_OBJECT
public:
    /// `search` returns how many points it found. If there are none, the dialog stays open.
    CFindDlg(PointContext &context, std::function<int(const PointCriteria &)> search, QWidget *parent = nullptr);
    /// Sets the messages after a search: for one point, and for several, whose number replaces %1.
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
    /// Returns false if a length could not be read; the surveyor has then been told.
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
