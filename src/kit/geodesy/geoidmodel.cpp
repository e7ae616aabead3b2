#include "kit/geodesy/geoidmodel.h"

#include "kit/geodesy/geoidgrid.h"
#include "kit/geodesy/radians.h"
#include "kit/geodesy/threadproj.h"

#include <QFile>
#include <QFileInfo>

#include <cmath>

namespace geodesy {

namespace {

/// A geoid in a GeoTIFF file, whose heights PROJ interpolates.
class ProjGeoid : public GeoidModel {
public:
    explicit ProjGeoid(const QString &path)
        : m_operation("+proj=vgridshift +multiplier=1 +grids=" + fileInOperation(QFile::encodeName(path).toStdString()))
    {
    }

    bool isUsable() const { return preparedSystem(m_id, {}, m_operation).projection != nullptr; }

    std::optional<double> separationAt(LatLon position) const override
    {
        PJ *operation = preparedSystem(m_id, {}, m_operation).projection.get();
        if (!operation)
            return std::nullopt;
        const PJ_COORD raised = proj_trans(
            operation, PJ_FWD, proj_coord(position.longitude * radians, position.latitude * radians, 0, HUGE_VAL));
        proj_errno_reset(operation);
        return std::isfinite(raised.xyz.z) ? std::optional(raised.xyz.z) : std::nullopt;
    }

private:
    std::string m_operation;
    unsigned long long m_id = newPreparationId();
};

std::shared_ptr<const GeoidModel> openGeoTiff(const QString &path)
{
    auto geoid = std::make_shared<const ProjGeoid>(path);
    return geoid->isUsable() ? geoid : nullptr;
}

} // namespace

std::shared_ptr<const GeoidModel> openGeoid(const QString &path)
{
    QFile file(path);
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly))
        return nullptr;
    const QString ending = QFileInfo(path).suffix().toLower();
    if (ending == QLatin1String("tif") || ending == QLatin1String("tiff"))
        return openGeoTiff(QFileInfo(path).absoluteFilePath());
    std::optional<GeoidGrid> grid;
    if (ending == QLatin1String("byn"))
        grid = readByn(file.readAll());
    else if (ending == QLatin1String("bin"))
        grid = readBin(file.readAll());
    else if (ending == QLatin1String("geo"))
        grid = readGeo(file.readAll());
    else if (ending == QLatin1String("gtx"))
        grid = readGtx(file.readAll());
    return grid ? std::make_shared<const GeoidGrid>(std::move(*grid)) : nullptr;
}

} // namespace geodesy
