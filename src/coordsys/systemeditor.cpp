#include "coordsys/systemeditor.h"

#include "foundation/text.h"
#include "text_coordsys.h"

namespace {

SystemEditor::Fields fieldsOf(const CSurveyUtility &utility, const std::vector<ParameterRow> &rows)
{
    SystemEditor::Fields fields;
    for (const ParameterRow &row : rows)
        fields.emplace_back(utility, row);
    return fields;
}

std::vector<ParameterValue> valuesOf(const SystemEditor::Fields &fields)
{
    std::vector<ParameterValue> values;
    for (const CGeocsField &field : fields)
        if (field.HasValue())
            values.push_back({field.id(), field.value()});
    return values;
}

std::optional<FieldProblem> firstWithoutValue(const SystemEditor::Fields &fields, int message)
{
    for (const CGeocsField &field : fields)
        if (!field.HasValue())
            return FieldProblem{field.id(), CLoadStr(message).arg(field.label())};
    return std::nullopt;
}

constexpr int maxStemLength = 20; // a colon and two digits follow

/// Returns a free key name for a copy. Its colon marks a user-defined system. Empty if all numbers are taken.
QString copyName(const geodesy::Dictionary &dictionary, const QString &key)
{
    for (int number = 1; number < 100; ++number) {
        const QString name = key.left(maxStemLength) + u':' + QString::number(number);
        if (!dictionary.find(name))
            return name;
    }
    return {};
}

} // namespace

SystemEditor::SystemEditor(
    geodesy::Dictionary &dictionary, const CSurveyUtility &utility, Mode mode, const QString &key)
    : m_dictionary(dictionary),
      m_utility(utility),
      m_mode(mode),
      m_source(dictionary, key),
      m_hasSource(!key.isEmpty())
{
    if (m_hasSource) {
        m_name = mode == Copy ? copyName(dictionary, key) : key;
        m_description = m_source.GetDescription();
        m_projection = m_source.GetProjectionCode();
        m_datumMethod = m_source.GetDatumMethod();
    }
    const CGeoCoordSys *source = m_hasSource ? &m_source : nullptr;
    m_ellipsoid = fieldsOf(utility, CGeoCoordSys::GetEllipsoidParameters(source));
    m_datum = fieldsOf(utility, CGeoCoordSys::GetDatumParameters(source, m_datumMethod));
    m_projectionFields = fieldsOf(utility, CGeoCoordSys::GetProjectionParameters(source, m_projection));
}

void SystemEditor::setName(const QString &name)
{
    m_name = name.trimmed();
    if (!m_name.isEmpty() && !m_name.contains(u':') && m_name.size() <= maxStemLength)
        m_name = copyName(m_dictionary, m_name);
}

void SystemEditor::setProjection(int projection)
{
    if (projection == m_projection)
        return;
    m_projection = projection;
    m_projectionFields
        = fieldsOf(m_utility, CGeoCoordSys::GetProjectionParameters(m_hasSource ? &m_source : nullptr, projection));
}

void SystemEditor::setDatumMethod(int method)
{
    if (method == m_datumMethod)
        return;
    m_datumMethod = method;
    m_datum = fieldsOf(m_utility, CGeoCoordSys::GetDatumParameters(m_hasSource ? &m_source : nullptr, method));
}

CGeocsField *SystemEditor::find(int id)
{
    for (Fields *fields : {&m_projectionFields, &m_datum, &m_ellipsoid})
        for (CGeocsField &field : *fields)
            if (field.id() == id)
                return &field;
    return nullptr;
}

bool SystemEditor::setText(int id, const QString &text)
{
    CGeocsField *changed = find(id);
    if (!changed || !changed->SetText(text))
        return false;
    if (id == FieldSemiMajorAxis || id == FieldSemiMinorAxis)
        takeAxes();
    return true;
}

void SystemEditor::takeAxes()
{
    // Below a thousandth of the major axis, the typed value is the inverse flattening and not the minor axis.
    constexpr double axisToFlatteningRatio = 1000;
    const double major = find(FieldSemiMajorAxis)->value();
    CGeocsField &minor = *find(FieldSemiMinorAxis);
    if (const double inverse = minor.value(); inverse > 1 && inverse * axisToFlatteningRatio < major)
        minor.SetValue(major - major / inverse);
    find(FieldFlattening)->UpdateFromAxes(major, minor.value());
}

std::optional<FieldProblem> SystemEditor::missingValue() const
{
    if (m_projection < 0)
        return FieldProblem{FieldProjectionChoice, CLoadStr(text::ChooseProjection)};
    if (auto missing = firstWithoutValue(m_projectionFields, text::ProjectionValueMissing))
        return missing;
    if (m_datumMethod < 0)
        return FieldProblem{FieldDatumChoice, CLoadStr(text::ChooseDatumMethod)};
    if (auto missing = firstWithoutValue(m_datum, text::DatumValueMissing))
        return missing;
    return firstWithoutValue(m_ellipsoid, text::EllipsoidValueMissing);
}

/// Returns a problem if an offset was typed that would have no effect, because a UTM zone has its own.
std::optional<FieldProblem> SystemEditor::unusedOffset() const
{
    if (m_projection != geodesy::Utm)
        return std::nullopt;
    const geodesy::GridPoint own = geodesy::utmOffset(field(FieldHemisphere)->value());
    for (const auto &[id, offset] : {std::pair(FieldFalseEasting, own.x), {FieldFalseNorthing, own.y}})
        if (const double typed = field(id)->value(); typed != 0 && typed != offset)
            return FieldProblem{id, CLoadStr(text::UtmOffsetIsFixed).arg(field(id)->label()).arg(offset, 0, 'f', 0)};
    return std::nullopt;
}

std::optional<FieldProblem> SystemEditor::save()
{
    CGeoCoordSys system(m_dictionary);
    if (auto problem = system.CreateUserDefinition(m_name, m_description))
        return problem;
    if (!hasFixedName() && m_dictionary.find(m_name))
        return FieldProblem{FieldKeyName, CLoadStr(text::KeyNameTaken).arg(m_name)};
    if (auto missing = missingValue())
        return missing;
    if (auto unused = unusedOffset())
        return unused;
    system.ApplyProjectionParameters(m_projection, valuesOf(m_projectionFields));
    system.ApplyDatumParameters(m_datumMethod, valuesOf(m_datum));
    system.ApplyEllipsoidParameters(valuesOf(m_ellipsoid));
    const auto problems = system.Validate();
    if (!problems.empty())
        return problems.front();
    if (const auto failure = system.SaveToDictionaries())
        return FieldProblem{0, failure->text};
    return std::nullopt;
}
