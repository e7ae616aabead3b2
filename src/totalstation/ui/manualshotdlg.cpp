#include "totalstation/ui/manualshotdlg.h"

#include "foundation/text.h"
#include "text_totalstation_ui.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

CDlgManualShot::CDlgManualShot(const CSurveyUtility &units, const Want &want) : m_units(units), m_least(want.least)
{
    const bool withDistance = want.quantity != Want::AnglesOnly;
    constexpr int longestEntry = 30;
    SetTitle(CLoadStr(text::ManualShotTitle));
    SetHelpPage(QStringLiteral("measurement_mode_manual_entry.htm"));
    SetOkButton(CLoadStr(text::StationUse));
    m_horizontal = addField<AngleField>(*form(), CLoadStr(text::StationCircleReading), units);
    m_zenith = addField<AngleField>(*form(), CLoadStr(text::StationZenithAngle), units);
    m_slope = addField<DistanceField>(*form(), CLoadStr(text::StationSlopeDistance), units);
    for (TypedField *field : {m_horizontal, m_zenith, m_slope})
        field->setMaxLength(longestEntry);
    m_slope->setEnabled(withDistance);
    if (withDistance)
        form()->addNote(CLoadStr(text::ManualShotNote));
    setFirstField(m_horizontal);
}

void CDlgManualShot::SetLastValues(const Shot &shot)
{
    m_isZenithKnown = isDefined(shot.zenith) && std::abs(shot.zenith) >= 1e-6;
    m_proposed = shot;
    if (!m_isZenithKnown)
        m_proposed.zenith = level;
    if (!m_slope->isEnabled())
        m_proposed.slope = undefined;
    m_horizontal->setValue(m_proposed.horizontal);
    m_zenith->setValue(m_proposed.zenith);
    m_slope->setValue(m_proposed.slope);
}

void CDlgManualShot::OnOK()
{
    m_shot = {};
    if (!m_horizontal->readInto(m_shot.horizontal) || !readSlope() || !readZenith())
        return;
    if (m_shot.slope <= 0)
        return refuse(m_slope, text::ManualShotNeedsDistance);
    if (m_shot.zenith < 0 || m_shot.zenith > 360)
        return refuse(m_zenith, text::ManualShotZenithWrong);
    if (!isKeptMeant())
        return;
    m_shot.horizontal = normang(m_shot.horizontal);
    CXGDialog::OnOK();
}

bool CDlgManualShot::isTyped(const TypedField *field, double proposed)
{
    return field->isModified() || field->value().value_or(undefined) != proposed;
}

bool CDlgManualShot::isKeptMeant()
{
    if (!m_question)
        return true;
    QStringList kept;
    TypedField *first = nullptr;
    const auto look = [&](TypedField *field, double proposed, const QString &value) {
        if (isTyped(field, proposed))
            return;
        kept << field->accessibleName() + u' ' + value;
        first = first ? first : field;
    };
    look(m_horizontal, m_proposed.horizontal, m_units.FormatAngle(m_shot.horizontal));
    if (isDefined(m_shot.zenith) && m_isZenithKnown && !(m_isLevelMeant && isLevelKept()))
        look(m_zenith, m_proposed.zenith, m_units.FormatAngle(m_shot.zenith));
    if (isDefined(m_shot.slope))
        look(m_slope, m_proposed.slope, withSpacedUnits(m_units.FormatDistance(m_shot.slope)));
    return kept.isEmpty()
        || isMeant(first,
            CLoadStr(m_question == ShotProposal::OfShotBefore ? text::ManualShotKept : text::ManualShotProposed)
                .arg(kept.join(QStringLiteral(", "))),
            CLoadStr(text::ManualShotKeep), false);
}

/// Heights would be computed from a zenith angle that only stands there because the field proposes one.
bool CDlgManualShot::readZenith()
{
    const bool wasTyped = isTyped(m_zenith, m_proposed.zenith);
    if (m_slope->isBlank() && m_least == Want::CircleReading)
        return !wasTyped || m_zenith->readOptionalInto(m_shot.zenith);
    if (!m_zenith->readInto(m_shot.zenith))
        return false;
    return wasTyped || m_isZenithKnown
        || isMeant(m_zenith, CLoadStr(text::ManualShotZenithUntyped),
            CLoadStr(text::ManualShotZenithUse).arg(m_units.FormatAngle(m_shot.zenith)), false);
}

bool CDlgManualShot::readSlope()
{
    if (!m_slope->isEnabled())
        return true;
    if (m_slope->isBlank() && m_least != Want::Distance)
        return isMeant(m_slope, CLoadStr(text::ManualShotNoDistance), CLoadStr(text::StationAnglesOnly), true);
    return m_slope->readInto(m_shot.slope);
}

/// Asks about a field that was left as it stood.
bool CDlgManualShot::isMeant(TypedField *field, const QString &question, const QString &yes, bool isLikely)
{
    if (CPrompt(field->accessibleName()).AskYesNo(question, isLikely, {}, yes, CLoadStr(text::ManualShotType)) == 1)
        return true;
    form()->refuse(field);
    return false;
}

void CDlgManualShot::refuse(TypedField *field, int reason)
{
    CPrompt(field->accessibleName()).ShowMessage(CLoadStr(reason));
    form()->refuse(field);
}
