#pragma once

#include "job/points/pointtostore.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class CSurveyUtility;

/// The less common attributes of a point that is being stored or edited.
class CPntEditAdvanced : public CXGDialog {
public:
    /// Borrows `attributes`, which change with OK. `timeStamp` is empty for a new point.
    CPntEditAdvanced(
        PointAttributes &attributes, const QString &timeStamp, const CSurveyUtility &units, QWidget *parent);

protected:
    void OnOK() override;

private:
    void addChoice(int label, int &value, const QList<std::pair<int, QString>> &items);

    PointAttributes &m_attributes;
    std::vector<std::pair<CComboEx *, int *>> m_choices;
    CEditEx *m_zone;
};
