#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class CSurveyUtility;

/// What a point has besides name, place and code, for the window that edits it.
struct PointAttributes {
    QString timeStamp; // empty for a new point
    int role = 0;
    int dtmAttribute = 0;
    int surveyKind = 0;
    int geometry = 0;
    int zone = 0;
};

/// The less common attributes of the point that is being stored or edited.
class CPntEditAdvanced : public CXGDialog {
public:
    /// The attributes are borrowed, and change with OK.
    CPntEditAdvanced(PointAttributes &attributes, const CSurveyUtility &units, QWidget *parent);

protected:
    void OnOK() override;

private:
    void addChoice(int label, int &value, const QList<std::pair<int, QString>> &items);

    PointAttributes &m_attributes;
    std::vector<std::pair<CComboEx *, int *>> m_choices;
    CEditEx *m_zone;
};
