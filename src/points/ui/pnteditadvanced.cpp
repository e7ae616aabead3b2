#include "points/ui/pnteditadvanced.h"

#include "datamodel/xml/enumerations.h"
#include "job/points/pointwords.h"
#include "text_answers.h"
#include "text_cogo.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "units/surveyutility.h"

CPntEditAdvanced::CPntEditAdvanced(
    PointAttributes &attributes, const QString &timeStamp, const CSurveyUtility &units, QWidget *parent)
    : CXGDialog(parent),
      m_attributes(attributes)
{
    SetTitle(CLoadStr(text::AdvancedPointTitle));
    SetOkButton(CLoadStr(text::AnswerUse));
    SetHelpPage("store_edit_points.htm");
    const PointWords words(units);
    const std::pair none{0, CLoadStr(text::AdvancedNone)};
    using Role = EnumSurveyRoleType;
    QList roles{none}, surfaces{none};
    for (const int role : {Role::assistancePoint, Role::calculated, Role::controlPoint, Role::measured, Role::stakedOut,
             Role::storedDuringStakeOut, Role::toStakeOut, Role::userEnteredPoint})
        roles.append({role, words.role(role)});
    using Dtm = EnumDTMAttributeType;
    for (const int use : {Dtm::determinebyfeature, Dtm::ground, Dtm::donotinclude})
        surfaces.append({use, words.dtmAttribute(use)});
    addChoice(text::AdvancedRole, attributes.role, roles);
    addChoice(text::AdvancedSurface, attributes.dtmAttribute, surfaces);
    addChoice(text::AdvancedSurveyKind, attributes.surveyKind,
        {none, {EnumSurvPntType::control, CLoadStr(text::AdvancedControl)},
            {EnumSurvPntType::monument, CLoadStr(text::AdvancedMonument)},
            {EnumSurvPntType::sideShot, CLoadStr(text::AdvancedSideShot)}});
    addChoice(text::AdvancedGeometry, attributes.geometry,
        {none, {EnumPointGeometryType::point, CLoadStr(text::AdvancedPoint)},
            {EnumPointGeometryType::curve, CLoadStr(text::AdvancedCurve)}});
    m_zone = form()->addNumber(CLoadStr(text::AdvancedZone), QString::number(attributes.zone));
    if (!timeStamp.isEmpty())
        form()->addValues({{CLoadStr(text::AdvancedTime), QString(timeStamp).replace(u'T', u' ')}});
}

void CPntEditAdvanced::addChoice(int label, int &value, const QList<std::pair<int, QString>> &items)
{
    CComboEx *choice = form()->addCombo(CLoadStr(label));
    for (const auto &[number, words] : items)
        choice->AddItem(words, number);
    choice->setCurrentIndex(choice->findData(value));
    m_choices.emplace_back(choice, &value);
}

void CPntEditAdvanced::OnOK()
{
    const double typed = CSurveyUtility::TextToDouble(m_zone->text());
    const double zone = isDefined(typed) ? std::trunc(typed) : 0;
    if (zone < 0 || zone > std::numeric_limits<int>::max()) {
        CPrompt(title()).ShowMessage(CLoadStr(text::AdvancedBadZone));
        return form()->refuse(m_zone);
    }
    m_attributes.zone = int(zone);
    m_attributes.isChosen = true;
    for (const auto &[choice, value] : m_choices) {
        if (choice->currentIndex() >= 0) // a value that the list does not offer is kept
            *value = choice->GetSelectedData();
    }
    CXGDialog::OnOK();
}
