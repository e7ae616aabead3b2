#pragma once

#include "survey/cogo/triangle.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CSurveyUtility;
class TriangleDiagram;
class TypedField;

/// Solves a triangle from three of its parts.
class CTriangleDlg : public CXGDialog {
public:
    /// Borrows `units` and `triangle`. The triangle keeps what was typed and computed for the next time.
    CTriangleDlg(const CSurveyUtility &units, Triangle &triangle, QWidget *parent);

    bool hasOpenEdit() const override { return false; }

protected:
    void OnOK() override;

private:
    TriangleCase shownCase() const;
    void ShowCase();
    QString resultText(const std::vector<Triangle> &solutions) const;

    const CSurveyUtility &m_units;
    Triangle &m_triangle;
    CComboEx *m_case;
    std::array<TypedField *, 6> m_fields; // by Triangle::Part
    TriangleDiagram *m_diagram;
};
