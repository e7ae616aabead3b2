#pragma once

#include "coordsys/geodeticcalculator.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class CBtn;
class CComboEx;
class CEditEx;
class QLabel;

/// Converts a position between two coordinate systems, independently of the project.
class CGeoCalcDlg : public CXGDialog {
    Q_OBJECT
public:
    CGeoCalcDlg(CGPSPosition &positions, CoordSysHost &host, CSurveyUtility &utility, QWidget *parent = nullptr);

    /// If the two systems have not been chosen yet, asks for them first.
    int DoModal() override;

protected:
    void OnOK() override;
    void OnCommand(int command) override;

private:
    using Side = GeodeticCalculator::Side;
    struct SideFields {
        QLabel *heading = nullptr;
        std::array<CEditEx *, 3> edits{};
    };

    void addSide(Side side);
    bool takeTypedValues();
    void forgetResult(Side typed);
    void refresh();
    void convertFrom(Side side);
    void showInformation(Side side);
    bool chooseSystems();

    CGPSPosition &m_positions;
    CoordSysHost &m_host;
    CSurveyUtility &m_utility;
    GeodeticCalculator m_calculator;
    std::array<SideFields, 2> m_sides;
    bool m_isConverted = false; // one side is the result of the other
};

/// Lets the surveyor choose the two systems of the calculator, each with its geoid.
class CGeoCalcSelectDlg : public CXGDialog {
    Q_OBJECT
public:
    CGeoCalcSelectDlg(CGPSPosition &positions, const CSurveyUtility &units, const CalculatorSystems &systems,
        QWidget *parent = nullptr);

    CalculatorSystems GetSelection() const;

protected:
    void OnOK() override;

private:
    struct SideFields {
        QString key;
        CBtn *system = nullptr;
        QLabel *description = nullptr;
        CComboEx *geoid = nullptr;
    };
    void addSide(SideFields &side, const QString &key, const QString &geoidName, int heading);
    void chooseSystem(SideFields &side);
    void show(SideFields &side);

    CGPSPosition &m_positions;
    const CSurveyUtility &m_units;
    SideFields m_first;
    SideFields m_second;
};
