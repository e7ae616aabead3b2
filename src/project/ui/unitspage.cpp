#include "project/ui/unitspage.h"

#include "text_app_ui.h"
#include "text_document.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

#include <QLabel>
#include <QSignalBlocker>

namespace {

void fillDecimals(CComboEx *list, int maxDecimals)
{
    list->clear();
    for (int decimals = 0; decimals <= maxDecimals; ++decimals)
        list->AddItem(QString::number(decimals), decimals);
}

QString angleForm(int angleUnit)
{
    return angleUnit == unit::Dms           ? QStringLiteral("DDD°MM'SS.s\"")
        : angleUnit == unit::DegreesMinutes ? QStringLiteral("DDD°MM.m'")
                                            : QStringLiteral("DDD.d°");
}

} // namespace

CPageSettingsMisc::CPageSettingsMisc(const UnitChoice &choice, bool isNewProject, QWidget *parent, bool axesPointSouth)
    : CXGDialog(parent),
      m_choice(choice),
      m_isNewProject(isNewProject)
{
    SetTitle(CLoadStr(text::UnitsTitle));
    SetHelpPage("units_scale.htm");
    SetHeaderStyle(isNewProject ? OkCancel : OkExtraCancel);
    SetOkButton(CLoadStr(text::UseUnits), "check-lg");
    // A new project gets its units whichever button closes this page.
    isNewProject ? SetCancelButton(CLoadStr(text::SaveAsDefault), "bookmark")
                 : SetExtraButton(CLoadStr(text::SaveAsDefault), "bookmark");

    form()->addNote(CLoadStr(isNewProject ? text::UnitsWillBeFixed : text::UnitsAreFixed));
    m_distanceFamily = form()->addCombo(CLoadStr(text::LengthFamily));
    m_distanceFamily->AddItem(CLoadStr(text::LandXmlMetre), unit::Metre);
    m_distanceFamily->AddItem(CLoadStr(text::LandXmlFoot), unit::Foot);
    m_distanceFamily->AddItem(CLoadStr(text::LandXmlSurveyFoot), unit::UsFoot);
    m_distanceForm = form()->addCombo(CLoadStr(text::LengthForm));
    m_distanceDecimals = form()->addCombo(CLoadStr(text::LengthDecimals));
    m_angleFamily = form()->addCombo(CLoadStr(text::AngleFamily));
    m_angleFamily->AddItem(CLoadStr(text::Degrees), unit::Dms);
    m_angleFamily->AddItem(CLoadStr(text::Gon), unit::Gon);
    m_angleFamily->AddItem(CLoadStr(text::AngleFamilyRadians), unit::Radian);
    m_angleForm = form()->addCombo(CLoadStr(text::AngleForm));
    m_angleDecimals = form()->addCombo(CLoadStr(text::AngleDecimals));
    m_directions = form()->addCombo(CLoadStr(text::Directions));
    for (const auto &[type, name] : {std::pair(NorthAzimuth, text::AzimuthFromNorth),
             std::pair(SouthAzimuth, text::AzimuthFromSouth), std::pair(QuadrantBearing, text::QuadrantBearing)})
        m_directions->AddItem(CLoadStr(name), axesPointSouth ? forReversedAxes(type) : type);
    m_typedFeet = form()->addNote(CLoadStr(text::TypedFeet));
    m_typedBearing = form()->addNote({});
    m_scale = form()->addNumber(CLoadStr(text::ScaleFactor), QString::number(choice.scaleFactor, 'f', 6));
    m_scaleExample = form()->addNote({});
    setScaleExample({});
    m_correction = form()->addSwitch(CLoadStr(text::EarthCorrection), choice.correction);
    refill();
    if (isNewProject)
        setFirstField(okButton()); // the proposed units are usually right

    const auto connectList = [this](CComboEx *list, auto change) {
        connect(list, &QComboBox::activated, this, [this, list, change] {
            change(list->GetSelectedData());
            refill();
        });
    };
    connectList(m_distanceFamily, [this](int unit) { m_choice.setDistanceUnit(unit); });
    connectList(m_distanceForm, [this](int unit) { m_choice.setDistanceUnit(unit); });
    connectList(m_distanceDecimals, [this](int decimals) { m_choice.distanceDecimals = decimals; });
    connectList(m_angleFamily, [this](int unit) { m_choice.setAngleUnit(unit); });
    connectList(m_angleForm, [this](int unit) { m_choice.setAngleUnit(unit); });
    connectList(m_angleDecimals, [this](int decimals) { m_choice.angleDecimals = decimals; });
    connectList(m_directions, [this](int type) { m_choice.directionType = type; });
}

void CPageSettingsMisc::setScaleExample(const QString &text)
{
    m_scaleExample->setText(text);
    form()->setShown(m_scaleExample, !text.isEmpty());
}

void CPageSettingsMisc::refill()
{
    m_distanceFamily->SelectData(m_choice.distanceFamily());
    m_distanceFamily->setEnabled(m_isNewProject);
    m_distanceForm->clear();
    for (const int form : m_choice.distanceForms())
        m_distanceForm->AddItem(
            CLoadStr(form == m_choice.distanceFamily() ? text::DecimalFeet : text::FeetAndInches), form);
    form()->setShown(m_distanceForm, m_distanceForm->count() > 0);
    if (m_distanceForm->count())
        m_distanceForm->SelectData(m_choice.distanceUnit);
    fillDecimals(m_distanceDecimals, UnitChoice::maxDistanceDecimals);
    m_distanceDecimals->SelectData(m_choice.distanceDecimals);
    form()->setShown(m_distanceDecimals, m_choice.hasDistanceDecimals());

    m_angleFamily->SelectData(m_choice.angleFamily());
    m_angleFamily->setEnabled(m_isNewProject);
    m_angleForm->clear();
    for (const int unit : m_choice.angleForms())
        m_angleForm->AddItem(angleForm(unit), unit);
    form()->setShown(m_angleForm, m_angleForm->count() > 0);
    if (m_angleForm->count())
        m_angleForm->SelectData(m_choice.angleUnit);
    fillDecimals(m_angleDecimals, UnitChoice::maxAngleDecimals);
    m_angleDecimals->SelectData(m_choice.angleDecimals);
    m_directions->SelectData(m_choice.directionType);
    showHowNumbersAreRead();
}

/// Shows how two kinds of typed numbers are read that could be misunderstood. The example is read as a field would read
/// it.
void CPageSettingsMisc::showHowNumbersAreRead()
{
    const QString typed = QStringLiteral("145.30"), withLetters = QStringLiteral("N45.30E");
    CSurveyUtility units;
    units.SetDirectionType(QuadrantBearing);
    units.SetAngleUnits(m_choice.angleUnit);
    units.SetAngleDecimals(m_choice.angleDecimals);
    const auto bearing = units.RecallDirection(typed, 0, 0, false);
    m_typedBearing->setText(
        CLoadStr(text::TypedBearing).arg(typed, units.FormatAngle(bearing.value_or(undefined), true), withLetters));
    form()->setShown(
        m_typedBearing, m_choice.directionType == QuadrantBearing && m_choice.angleFamily() != unit::Radian);
    form()->setShown(m_typedFeet, m_choice.distanceFamily() != unit::Metre);
}

bool CPageSettingsMisc::takeScale()
{
    // The field shows only six decimals, so its text counts only if it was changed.
    const double factor = m_scale->isModified() ? scaleFactorFrom(m_scale->text()) : m_choice.scaleFactor;
    if (!isDefined(factor)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::ScaleFactorWrong));
        form()->refuse(m_scale);
        return false;
    }
    m_choice.scaleFactor = factor;
    m_choice.correction = m_correction->isChecked();
    return true;
}

void CPageSettingsMisc::finish(bool isDefault)
{
    if (!takeScale())
        return;
    m_isDefault = isDefault;
    EndDialog(Ok);
}

void CPageSettingsMisc::OnOK() { finish(false); }

void CPageSettingsMisc::OnCancel() { m_isNewProject ? finish(true) : CXGDialog::OnCancel(); }

void CPageSettingsMisc::OnCommand(int command) { command == Extra ? finish(true) : CXGDialog::OnCommand(command); }
