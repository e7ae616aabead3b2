#include "survey/roads/profileediting.h"

#include "foundation/text.h"
#include "text_survey_roads.h"

#include <algorithm>
#include <cmath>

std::optional<ProfileFault> checkProfile(const ProfAlignQM &profile)
{
    const ProfileGeometry geometry = profile.geometry();
    const auto &vertices = geometry.vertices();
    const int count = int(vertices.size());
    for (int i = 0; i < count; ++i) {
        const ProfileGeometry::Vertex &vertex = vertices[std::size_t(i)];
        if (!isDefined(vertex.distance) || !isDefined(vertex.elevation)
            || !(vertex.lengthIn >= 0 && vertex.lengthOut >= 0))
            return ProfileFault{i, CLoadStr(text::ProfileRowIncomplete)};
    }
    if (const int index = geometry.FindOverlap(); index >= 0)
        return ProfileFault{index, CLoadStr(text::ProfileOverlap)};
    if (count == 2 && !(vertices[0].distance < vertices[1].distance))
        return ProfileFault{1, CLoadStr(text::ProfileOverlap)};
    for (const int end : {0, count - 1})
        if (count > 0 && vertices[std::size_t(end)].end() > vertices[std::size_t(end)].begin())
            return ProfileFault{end, CLoadStr(text::ProfileEndsInCurve)};
    return std::nullopt;
}

void updateArcLengthsAround(ProfAlignQM &profile, int index)
{
    const std::vector<ProfileElement *> elements = profile.PVIElements().list();
    const ProfileGeometry geometry = profile.geometry();
    for (int i = std::max(index - 1, 0); i <= index + 1 && i < int(elements.size()); ++i) {
        const auto arc = dynamic_cast<CircCurve *>(elements[std::size_t(i)]);
        const ProfileGeometry::Vertex &vertex = geometry.vertices()[std::size_t(i)];
        const double length = arc ? arc->getRadius() * (std::atan(vertex.gradeOut) - std::atan(vertex.gradeIn)) : 0;
        if (std::abs(length) > 0)
            arc->setLength(std::abs(length));
    }
}
