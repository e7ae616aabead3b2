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

std::optional<ReplayNote::Kind> howGiven(const RawFields &fields, std::optional<ReplayNote::Kind> noted)
{
    using enum ReplayNote::Kind;
    if (noted == Replace || noted == Keep || noted == Move || noted == Elevation)
        return noted;
    return noted == Benchmark                ? std::optional(Elevation)
        : fields.is("SK") || fields.is("GK") ? std::nullopt
                                             : std::optional(fields.is("AP") ? Keep : Replace);
}
