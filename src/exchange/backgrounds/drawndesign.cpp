#include "exchange/backgrounds/drawndesign.h"

#include "exchange/backgrounds/designlines.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/rounding.h"

const DrawnLines &DrawnDesign::ofFile() const
{
    static const DrawnLines none{std::vector<Path>()};
    return m_file ? m_file() : none;
}

bool DrawnDesign::hasBeside(const std::vector<PntXYZ> &place, const QString &layer) const
{
    return !layer.isEmpty()
        && (m_drawings->hasBeside(place, m_beside, layer) || ofFile().hasBeside(place, m_beside, layer));
}

std::optional<DrawnCorner> DrawnDesign::givenAs(
    const PntXYZ &point, const QString &layer, const DrawnLevel &level) const
{
    const auto found = m_drawings->corners().givenAs(point, layer, level);
    return found ? found : ofFile().corners().givenAs(point, layer, level);
}

std::optional<DrawnCorner> DrawnDesign::cornerNear(const PntXYZ &place, double reach, const QString &layer) const
{
    const QString own = layerFor({place}, layer);
    const auto drawn = m_drawings->corners().nearest(place, reach, own),
               inFile = ofFile().corners().nearest(place, reach, own);
    return drawn && (!inFile || dist(*drawn, place) <= dist(*inFile, place)) ? drawn : inFile;
}

std::optional<DrawnCorner> DrawnDesign::present(const DrawnCorner &before) const
{
    const QString own = layerFor({before}, before.layer);
    const auto takeNearer = [&before](std::optional<DrawnCorner> &found, const std::optional<DrawnCorner> &other) {
        if (!found || (other && std::abs(other->z - before.z) < std::abs(found->z - before.z)))
            found = other;
    };
    auto found = m_drawings->corners().at(before, own, before.level);
    takeNearer(found, ofFile().corners().at(before, own, before.level));
    if (found || !before.isOnStraight)
        return found;
    for (const auto &[distance, read] : linesNear(before, onStraight, before.layer))
        takeNearer(found,
            DrawnCorner{{before.x, before.y, elevationOn(sideNear(read(), before), before)}, before.layer, true});
    return found;
}

std::vector<PntXYZ> DrawnDesign::present(
    const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level) const
{
    const QString own = layerFor(piece, layer);
    std::vector<PntXYZ> found = m_drawings->present(piece, own, level);
    return found.empty() ? ofFile().present(piece, own, level) : found;
}

DrawnLevel DrawnDesign::levelOf(const std::vector<PntXYZ> &piece, const QString &layer) const
{
    const bool isOfFile = m_drawings->present(piece, layer).empty() && !ofFile().present(piece, layer).empty();
    return (isOfFile ? ofFile() : *m_drawings).levelOf(piece, layer);
}

std::vector<PntXYZ> DrawnDesign::lengthened(
    const std::vector<PntXYZ> &straight, const PntXYZ &place, const QString &layer, const DrawnLevel &level) const
{
    const QString own = layerFor(straight, layer);
    std::vector<PntXYZ> found = m_drawings->lengthened(straight, place, own, level);
    return found.empty() ? ofFile().lengthened(straight, place, own, level) : found;
}

Path DrawnDesign::lineWith(const std::vector<PntXYZ> &piece, const QString &layer) const
{
    const QString own = layerFor(piece, layer);
    Path found = m_drawings->lineWith(piece, own);
    return found.isEmpty() ? ofFile().lineWith(piece, own) : found;
}

std::vector<DrawnLines::NearLine> DrawnDesign::linesNear(const PntXYZ &place, double reach, const QString &layer) const
{
    const QString own = layerFor({place}, layer);
    std::vector<DrawnLines::NearLine> found = m_drawings->passing(place, reach, own);
    std::ranges::move(ofFile().passing(place, reach, own), std::back_inserter(found));
    std::ranges::stable_sort(found, {}, &DrawnLines::NearLine::distance);
    return found;
}
