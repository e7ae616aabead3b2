#include "totalstation/targets/target.h"

#include "foundation/text.h"
#include "text_totalstation.h"
#include "totalstation/models/modelrecord.h"
#include "totalstation/targets/targetcollection.h"
#include <algorithm>

namespace {

/// Returns whether `name` has a character that is not allowed, because names become part of commands to the instrument.
bool hasForbiddenCharacter(const QString &name)
{
    return std::ranges::any_of(name, [](QChar c) {
        return c.category() == QChar::Other_Control || c.isNonCharacter() || QStringView(u",.*?\\/:\"'<>|").contains(c);
    });
}

bool setWithin(int &member, int value, int largest)
{
    const bool isValid = value >= 0 && value <= largest;
    member = isValid ? value : member;
    return isValid;
}

} // namespace

CTarget::CTarget(QString name, QString cloneName, ReflectorKind kind, PrismType type, double constantMm,
    InstrumentState::TargetKind manufacturer)
    : m_manufacturer(manufacturer),
      m_name(std::move(name)),
      m_cloneName(std::move(cloneName)),
      m_reflectorKind(kind),
      m_prismType(type),
      m_constantMm(constantMm)
{
}

QString CTarget::GetName(bool asClone) const
{
    return asClone && m_isCloned && !m_cloneName.isEmpty() ? m_cloneName : m_name;
}

std::optional<Failure> CTarget::SetName(const QString &text, int maxLength, const CTargetCollection *others)
{
    const QString name = text.trimmed();
    if (name.isEmpty())
        return Failure{CLoadStr(text::T2TargetNameEmpty)};
    if (maxLength > 0 && name.size() > maxLength)
        return Failure{CLoadStr(text::T2TargetNameTooLong).arg(maxLength)};
    if (hasForbiddenCharacter(name))
        return Failure{CLoadStr(text::T2TargetNameForbidden)};
    if (others && std::ranges::any_of(others->all(), [&](const CTarget &other) { return other.m_name == name; }))
        return Failure{CLoadStr(text::T2TargetNameTaken).arg(name)};
    m_name = name;
    return std::nullopt;
}

bool CTarget::SetCloneName(const QString &text)
{
    // A full stop is harmless in a command, and the built-in clone name "TV Ref.Tape" has one.
    if (hasForbiddenCharacter(text.trimmed().remove(u'.')))
        return false;
    m_cloneName = text.trimmed();
    return true;
}

bool CTarget::SetKind(int manufacturer) { return setWithin(m_manufacturer, manufacturer, GeoMax); }

bool CTarget::SetReflectorKind(int kind) { return setWithin(m_reflectorKind, kind, Tape); }

bool CTarget::SetPrismType(int type) { return setWithin(m_prismType, type, MiniZero); }

bool CTarget::IsDefault() const
{
    return m_manufacturer != UserTarget || m_name == u"Default Prism" || m_name == u"Default Reflectorless";
}

bool CTarget::suits(t2::GeoComFamily family) const
{
    if (family == t2::GeoComFamily::None)
        return m_manufacturer == UserTarget;
    return m_manufacturer == int(family) || m_prismType == UserDefined;
}

CTarget CTarget::withConstantFrom(ConstantReference zero) const
{
    CTarget counted = *this;
    if (zero == AsInstrument || constantReference() == AsInstrument)
        return counted;
    if (zero != constantReference())
        counted.m_constantMm += zero == RoundPrism ? roundPrismMm : -roundPrismMm;
    counted.m_constantReference = zero;
    return counted;
}

void CTarget::SetEDMMode(int mode) { m_edmMode = t2::ModelRecord::IsValidEDMMode(mode) ? mode : noEDMMode; }

int CTarget::FindMatchingEDMMode(const t2::ModelRecord &model) const
{
    const auto isMatch = [&](int mode) {
        if (IsPrism())
            return !model.IsReflectorlessEDMMode(mode) && !model.IsTapeEDMMode(mode);
        return m_reflectorKind == Tape ? model.IsTapeEDMMode(mode)
                                       : model.IsReflectorlessEDMMode(mode) && !model.IsTapeEDMMode(mode);
    };
    int mode = 0;
    while (model.edmMode(mode) && !isMatch(mode))
        ++mode;
    return mode;
}

void CTarget::CheckEDMMode(const t2::ModelRecord &model)
{
    if (!model.edmMode(0))
        return;
    const bool isForTape = m_reflectorKind == Reflectorless && model.IsTapeEDMMode(m_edmMode);
    if (!model.edmMode(m_edmMode) || model.IsReflectorlessEDMMode(m_edmMode) == IsPrism() || isForTape)
        SetEDMMode(FindMatchingEDMMode(model));
}

QString CTarget::GetPrismTypeName(int type)
{
    const QStringList names{"360", "Circular", "Reflectorless", "Mini", "User Defined", "360 Mini", "Reflective Tape",
        "HDS Tape", "MPR122", "Mini Zero"};
    return names.value(type, "Undefined");
}

QString CTarget::GetReflectorKindName(int kind) { return QStringList{"Prism", "RL", "Tape"}.value(kind, "Prism"); }

QString CTarget::GetManufacturerTypeName(int reflectorCode)
{
    return QStringList{"Undefined", "Prism", "Tape"}.value(reflectorCode, "Prism");
}
