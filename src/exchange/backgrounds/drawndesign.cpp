#include "exchange/backgrounds/drawndesign.h"

#include "exchange/backgrounds/designlines.h"
#include "foundation/geometry/rounding.h"

DrawnDesign::DrawnDesign(
    std::shared_ptr<const DrawnLines> drawings, double beside, std::function<DrawnLines()> readFile)
    : m_drawings(std::move(drawings)),
      m_beside(beside),
      m_readFile(std::move(readFile))
{
}

const DrawnLines &DrawnDesign::ofFile() const
{
    if (!m_ofFile)
        m_ofFile.emplace(m_readFile ? m_readFile() : DrawnLines(std::vector<Path>()));
    return *m_ofFile;
}

const DrawnCorners &DrawnDesign::corners() const
{
    if (!m_corners) {
        std::vector<DrawnCorners::Layer> layers = m_drawings->corners();
        std::ranges::move(ofFile().corners(), std::back_inserter(layers));
        m_corners.emplace(layers);
    }
    return *m_corners;
}

bool DrawnDesign::hasBeside(const std::vector<PntXYZ> &place, const QString &layer) const
{
    return !layer.isEmpty() && m_drawings->hasBeside(place, m_beside, layer);
}

std::optional<DrawnCorner> DrawnDesign::present(const DrawnCorner &before) const
{
    auto found = corners().at(before, layerFor({before}, before.layer));
    if (found || !before.isOnStraight)
        return found;
    for (const auto &[distance, read] : linesNear(before, besideStraight, before.layer)) {
        const double elevation = elevationOn(sideNear(read(), before), before);
        if (!found || std::abs(elevation - before.z) < std::abs(found->z - before.z))
            found = DrawnCorner{{before.x, before.y, elevation}, before.layer, true};
    }
    return found;
}

std::vector<PntXYZ> DrawnDesign::present(const std::vector<PntXYZ> &piece, const QString &layer) const
{
    const QString own = layerFor(piece, layer);
    std::vector<PntXYZ> found = m_drawings->present(piece, own);
    return found.empty() && own.isEmpty() ? ofFile().present(piece, own) : found;
}

std::vector<PntXYZ> DrawnDesign::lengthened(const std::vector<PntXYZ> &straight, const QString &layer) const
{
    const QString own = layerFor(straight, layer);
    std::vector<PntXYZ> found = m_drawings->lengthened(straight, own);
    return found.empty() && own.isEmpty() ? ofFile().lengthened(straight, own) : found;
}

Path DrawnDesign::lineWith(const std::vector<PntXYZ> &piece, const QString &layer) const
{
    const QString own = layerFor(piece, layer);
    Path found = m_drawings->lineWith(piece, own);
    return found.isEmpty() && own.isEmpty() ? ofFile().lineWith(piece, own) : found;
}

std::vector<DrawnLines::NearLine> DrawnDesign::linesNear(const PntXYZ &place, double reach, const QString &layer) const
{
    const QString own = layerFor({place}, layer);
    std::vector<DrawnLines::NearLine> found = m_drawings->passing(place, reach, own);
    if (own.isEmpty())
        std::ranges::move(ofFile().passing(place, reach, own), std::back_inserter(found));
    std::ranges::stable_sort(found, {}, &DrawnLines::NearLine::distance);
    return found;
}
