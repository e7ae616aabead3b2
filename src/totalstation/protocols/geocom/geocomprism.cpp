// Selects the target on the instrument. A GeoCOM instrument applies the prism constant itself, so before each distance
// the program selects the prism there, and checks which constant the instrument has for it.
#include "totalstation/protocols/geocom/geocom.h"

#include "foundation/text.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/targets/targetcollection.h"

namespace t2 {

namespace {

constexpr double sameConstantMetres = 0.000001;

bool isRefusal(const Outcome &outcome) { return outcome && outcome->detail != 0; }

bool isUnknownCommand(const Outcome &outcome)
{
    constexpr int unknownProcedure = 3081;
    return outcome && outcome->detail == unknownProcedure;
}

bool isBuiltIn(const CTarget &target) { return target.GetKind() != CTarget::UserTarget; }

bool isStandard(const CTarget &target) { return isBuiltIn(target) && !target.IsLeicaStyle(); }

QByteArray typeCode(int type) { return QByteArray::number(CTargetCollection::GetPrismTypeCode(type)); }

QByteArray nameOnInstrument(const CTarget &target) { return quotedName(target.GetName(true)).value_or(""); }

/// Returns the request that selects a prism by its name. The type is always that of a user's prism: with a standard
/// type the instrument would ignore the name and its constant.
QByteArray chooseByName(const CTarget &target)
{
    return GeoCom::request(GeoCom::ChooseNamedPrism, typeCode(CTarget::UserDefined) + ',' + nameOnInstrument(target));
}

bool hasConstantOf(const GeoCom::ReportedPrism &prism, const CTarget &target)
{
    return std::abs(prism.constantMetres - target.GetPrismConstant() / 1000) < sameConstantMetres;
}

QString millimetres(double value) { return QString::number(value, 'f', 1) + QStringLiteral(" mm"); }

Notice prismDefinitionNotice(const CTarget &target, bool wasChosen, const GeoCom::ReportedPrism &found)
{
    const bool builtIn = isBuiltIn(target);
    const QString name = target.GetName(), defined = target.GetName(true);
    const QString constant = millimetres(target.GetPrismConstant());
    if (!wasChosen || !isDefined(found.constantMetres)) {
        return {CLoadStr(text::T2PrismAddedCaption),
            builtIn ? CLoadStr(text::T2BuiltInPrismAdded).arg(name, defined, constant)
                    : CLoadStr(text::T2UserPrismAdded).arg(name, constant)};
    }
    const QString caption = CLoadStr(text::T2PrismChangedCaption);
    if (!hasConstantOf(found, target)) {
        return {caption,
            CLoadStr(builtIn ? text::T2BuiltInConstantChanged : text::T2UserConstantChanged)
                .arg(defined, millimetres(found.constantMetres * 1000), name, constant)};
    }
    return {caption,
        CLoadStr(builtIn ? text::T2BuiltInReflectorChanged : text::T2UserReflectorChanged)
            .arg(defined, CTarget::GetManufacturerTypeName(found.reflectorCode), name,
                CTarget::GetReflectorKindName(target.GetReflectorKind()))};
}

} // namespace

Outcome GeoCom::choosePrism(Driver &driver)
{
    const CTarget &target = driver.settings.target;
    if (!isStandard(target)) {
        const int progress = isBuiltIn(target) ? text::T2ConfirmingCloned : text::T2ConfirmingUserDefined;
        return driver.SendCommand({chooseByName(target), 0, progress});
    }
    return driver.SendCommand(
        {request(ChooseStandardPrism, typeCode(target.GetPrismType())), 0, text::T2ConfirmingDefault});
}

Outcome GeoCom::readPrismBack(Driver &driver)
{
    const CTarget &target = driver.settings.target;
    const QByteArray question = isStandard(target) ? request(ReadStandardPrism, typeCode(target.GetPrismType()))
                                                   : request(ReadUserPrism, nameOnInstrument(target));
    return driver.SendCommand({question, 0, text::T2ConfirmingOffset});
}

Outcome GeoCom::defineUserPrism(Driver &driver, bool wasChosen)
{
    const CTarget &target = driver.settings.target;
    if (nameOnInstrument(target).isEmpty())
        return errorWithText(text::T2TargetNameForbidden);
    driver.progress(CLoadStr(wasChosen ? text::T2Updating : text::T2Defining)
        + CLoadStr(isBuiltIn(target) ? text::T2ClonedTarget : text::T2UserTarget));
    const QByteArray definition = nameOnInstrument(target)
        + compose(",%f,%d,\"Tarvesta\"", target.GetPrismConstant() / 1000, target.reflectorCode());
    Outcome error = driver.SendCommand({request(DefineUserPrism, definition)});
    error = error ? error : driver.SendCommand({chooseByName(target), 0, text::T2ChoosingPrism});
    if (!error)
        driver.notify(prismDefinitionNotice(target, wasChosen, m_prism));
    return error;
}

Outcome GeoCom::useNamedPrism(Driver &driver)
{
    m_prism = {};
    Outcome error = choosePrism(driver);
    const bool wasChosen = !error;
    error = error ? error : readPrismBack(driver);
    const CTarget &target = driver.settings.target;
    if (!error && hasConstantOf(m_prism, target) && target.IsReflectorKind(m_prism.reflectorCode))
        return {};
    if (isUnknownCommand(error) || (error && !isRefusal(error)))
        return error;
    // The instrument lacks this prism, or has another constant or reflector type for it.
    const bool isNewClone = isStandard(target);
    driver.settings.target.SetLeicaStyle(target.IsLeicaStyle() || isNewClone);
    error = defineUserPrism(driver, wasChosen);
    if (isNewClone && !isUnknownCommand(error))
        driver.markTargetCloned();
    return error;
}

Outcome GeoCom::definePrism(Driver &driver)
{
    const CTarget &target = driver.settings.target;
    // A reflectorless target is not defined on the instrument, so a prism mode would measure with the constant that was
    // set last.
    if (target.GetPrismType() == CTarget::NoPrism || target.GetReflectorKind() == CTarget::Reflectorless)
        return errorWithText(text::T2TargetNeedsReflectorless);
    if (nameOnInstrument(target).isEmpty())
        return errorWithText(text::T2TargetNameForbidden);
    Outcome error = useNamedPrism(driver);
    if (isUnknownCommand(error)) { // older instruments have no named prisms, or only their own
        const QByteArray metres = compose("%f", target.GetPrismConstant() / 1000);
        error = driver.SendCommand({request(PrismConstant, metres), 0, text::T2ChoosingPrism});
    }
    return during(text::T2PrismNotSet, error);
}

} // namespace t2
