#include "job/raw/valuesbypoint.h"

QString pointOfRecord(const RawFields &fields)
{
    QString name;
    if (fields.is("SS") || fields.is("TR") || fields.is("OB") || fields.is("SK"))
        fields.text(2, "FP", name);
    else if (fields.is("SP") || fields.is("AP") || fields.is("GS") || fields.is("GK") || fields.is("DP"))
        fields.text(1, "PN", name);
    return name.trimmed();
}

std::optional<ReplayNote::Kind> howGiven(const RawFields &fields, const std::optional<ReplayNote> &note)
{
    using enum ReplayNote::Kind;
    const QString name = fields.is("DP") ? QString() : pointOfRecord(fields);
    if (name.isEmpty())
        return std::nullopt;
    const auto noted = note && note->name == name ? std::optional(note->kind) : std::nullopt;
    if (noted == Replace || noted == Keep || noted == Move || noted == Elevation)
        return noted;
    if (noted == Benchmark)
        return Elevation;
    return fields.is("SK") || fields.is("GK") ? std::nullopt : std::optional(fields.is("AP") ? Keep : Replace);
}
