#include "surface/records/surfacestore.h"

#include "foundation/files/overwriteguard.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "surface/records/nvbfile.h"
#include "surface/records/surfacewords.h"
#include "text_surface.h"

#include <QFile>
#include <QFileInfo>

namespace {

constexpr int maxSelectedNameLength = 25;

QString partsAndPoints(const nv_surface &surface)
{
    const std::pair<bool, char> parts[]
        = {{!surface.points.empty(), 'P'}, {!surface.break_vertices.empty(), 'B'}, {surface.tin(), 'T'},
            {!surface.derivatives.empty(), 'D'}, {surface.grid.has_value(), 'G'}, {surface.tin(), 'O'}};
    QString letters;
    for (const auto &[isThere, letter] : parts)
        letters += QLatin1Char(isThere ? letter : ' ');
    return letters + QStringLiteral("%1").arg(surface.usedPoints().size(), 10);
}

QString gridColumns(const std::optional<ElevationGrid> &grid, const QString &method)
{
    const QString none = QStringLiteral("-");
    const QString size = grid ? QStringLiteral("%1x%2").arg(grid->cellsX).arg(grid->cellsY) : none;
    return QStringLiteral("  %1  %2").arg(size, 10).arg(grid ? method : none, 6);
}

QStringList listingLines(const nv_surface &surface, bool isWorking)
{
    constexpr int nameWidth = 15, textWidth = 22, indent = 19;
    const QString &text = surface.description;
    const qsizetype blank = text.size() > textWidth ? text.lastIndexOf(u' ', textWidth) : -1;
    const qsizetype cut = blank > 0 ? blank : textWidth;
    const char *method = surface.flags & nv_surface::KrigedGrid ? "Krige"
        : surface.flags & nv_surface::TrendGrid                 ? "Trend"
                                                                : "Std";
    const QString name = surface.shownName().leftJustified(nameWidth);
    QStringList lines{(isWorking ? QStringLiteral(" [%1] ") : QStringLiteral("  %1  ")).arg(name)
        + partsAndPoints(surface) + gridColumns(surface.grid, QLatin1String(method)) + QStringLiteral("  ")
        + text.left(cut).leftJustified(textWidth)};
    if (surface.tgrid) {
        lines << QString(indent, u' ') + partsAndPoints(*surface.tgrid)
                + gridColumns(surface.grid, QStringLiteral("Tgrid")) + QStringLiteral("  ") + text.mid(cut).trimmed();
    }
    return lines;
}

bool isSame(double a, double b) { return a == b || (!isDefined(a) && !isDefined(b)); }

} // namespace

KeepGoing SurfaceStore::keepGoing() const
{
    return [&host = m_host](double done) { return !host.cad_usrbrk(done); };
}

void SurfaceStore::setSettings(const SurfaceSettings &settings)
{
    const bool isSameModel = isSame(settings.minimumElevation, m_settings.minimumElevation)
        && settings.maximumSide == m_settings.maximumSide && settings.gridSize == m_settings.gridSize;
    m_settings = settings;
    if (!isSameModel)
        std::ranges::for_each(m_surfaces, nv_surface_free_model);
}

nv_surface *SurfaceStore::nv_surface_find(const QString &name)
{
    for (nv_surface &surface : m_surfaces) {
        if (surface.shownName().compare(name, Qt::CaseInsensitive) == 0)
            return &surface;
    }
    return nullptr;
}

QStringList SurfaceStore::nv_surface_name_list() const
{
    QStringList names;
    for (const nv_surface &surface : m_surfaces)
        names << surface.shownName();
    return names;
}

nv_surface &SurfaceStore::put(nv_surface surface)
{
    if (surface.name == u".")
        surface.name.clear();
    nv_surface *place = nv_surface_find(surface.shownName());
    return (place ? *place : m_surfaces.emplace_back()) = std::move(surface);
}

void SurfaceStore::remove(nv_surface &surface)
{
    if (m_working == &surface)
        SelectSurface(QStringLiteral("."));
    if (&surface == &current())
        surface = {};
    else
        m_surfaces.remove_if([&](const nv_surface &other) { return &other == &surface; });
}

void SurfaceStore::nv_surface_clear_all()
{
    while (m_surfaces.size() > 1)
        remove(m_surfaces.back());
    remove(current());
}

std::optional<QString> SurfaceStore::promptedSelection()
{
    const QString offered = m_selectedName.isEmpty() ? QStringLiteral(".") : m_selectedName;
    const HostAnswer answer = m_host.cad_getstring(QStringLiteral("\ncurrent surface <%1>: (or Select)").arg(offered));
    if (answer.result == HostNoInput)
        return m_working->shownName();
    if (answer.result == HostError) {
        m_host.cad_printf(m_selectedName.isEmpty() ? QStringLiteral("\nError getting option in SelectSurface")
                                                   : QStringLiteral("\nError (3) getting option in SelectSurface"));
    } else if (answer.result != HostCancelled && answer.text != u"Select") {
        m_host.cad_printf(
            QStringLiteral("\nError (%1) getting option in SelectSurface").arg(m_selectedName.isEmpty() ? 2 : 4));
    }
    return std::nullopt; // there is no drawing to pick a surface from
}

bool SurfaceStore::SelectSurface(const std::optional<QString> &name, bool prompts)
{
    const std::optional<QString> wanted = prompts ? promptedSelection() : name.value_or(m_working->name);
    if (!wanted || wanted->isEmpty())
        return wanted.has_value();
    nv_surface *found = nv_surface_find(*wanted);
    if (found) {
        m_working = found;
        m_selectedName = found->name.left(maxSelectedNameLength);
    }
    return found;
}

void SurfaceStore::nv_surface_set_description(nv_surface &surface, const std::optional<QString> &text)
{
    const HostAnswer answer
        = text ? HostAnswer{HostNormal, *text} : m_host.cad_getstring(QStringLiteral("\nDescription:"));
    if (answer.result != HostNormal)
        return;
    surface.description = answer.text == u"." ? QString() : answer.text;
    surface.flags |= nv_surface::Modified;
}

void SurfaceStore::nv_surface_set_layer(nv_surface &surface, const std::optional<QString> &text)
{
    const QString prompt = surface.layer.isEmpty()
        ? QStringLiteral("\nLayer:")
        : QStringLiteral("\nLayer / '.' for current <%1>:").arg(surface.layer);
    const HostAnswer answer = text ? HostAnswer{HostNormal, *text} : m_host.cad_getstring(prompt);
    if (answer.result != HostNormal || answer.text.isEmpty())
        return;
    surface.layer = answer.text == u"." ? QString() : answer.text;
    surface.flags |= nv_surface::Modified;
}

void SurfaceStore::nv_surface_list()
{
    constexpr int headerLines = 3, pageLines = 21;
    m_host.cad_printf(QStringLiteral("\n  Surface Name     Parts   Points    Grid Size   Method  Description"));
    m_host.cad_printf(
        QStringLiteral("\n  ---------------  ------  --------  ----------  ------  ----------------------\n"));
    int lineCount = headerLines;
    for (const nv_surface &surface : m_surfaces) {
        if (lineCount >= pageLines) {
            if (m_host.cad_getstring(QStringLiteral("\n\n      MORE - Press enter to continue...\n")).result
                != HostNormal)
                return;
            lineCount = headerLines;
        }
        for (const QString &line : listingLines(surface, &surface == m_working)) {
            m_host.cad_printf(line + u'\n');
            ++lineCount;
        }
    }
    m_host.cad_getstring(QStringLiteral("\n\n      Press enter to continue...\n"));
}

std::optional<Failure> SurfaceStore::nv_nvb_write_file(
    const QString &name, const QString &path, bool isChangedOnly, const QString &newName)
{
    const bool isAll = name == u"*";
    const nv_surface *single = nv_surface_find(name);
    if (!isAll && !single)
        return Failure{CLoadStr(text::SurfaceNotFound)};
    if (path.isEmpty())
        return Failure{CLoadStr(text::SurfaceFileNameNeeded)};
    if (const auto reason = nv_check_surface_name(newName.toUpper()); reason && !newName.isEmpty())
        return Failure{CLoadStr(text::SurfaceNameRefused).arg(*reason)};
    const auto isChosen = [&](const nv_surface &surface) {
        return isAll ? !isChangedOnly || (surface.flags & nv_surface::ChangedMarks) : &surface == single;
    };
    std::vector<nv_surface> chosen;
    for (const nv_surface &surface : m_surfaces) {
        if (isChosen(surface))
            chosen.push_back(nv_surface_copy(surface, isAll || newName.isEmpty() ? surface.name : newName));
    }
    for (nv_surface &surface : chosen)
        if (!surface.saved_on.isValid()) // a surface that was read from a file keeps its date
            surface.saved_on = QDateTime::currentDateTime();
    if (const auto failure = writeWholeFile(path, nvbBytes(std::move(chosen))))
        return failure;
    for (nv_surface &surface : m_surfaces) {
        if (isChosen(surface))
            surface.flags &= ~(nv_surface::Modified | nv_surface::ChangedMarks);
    }
    return std::nullopt;
}

std::optional<Failure> SurfaceStore::readFile(const QString &path, std::vector<nv_surface> &surfaces)
{
    const QFileInfo info(path);
    QFile file(info.exists() ? path : info.path() + u'/' + info.completeBaseName() + QStringLiteral(".nvb"));
    guardFile(file.fileName());
    if (!file.open(QIODevice::ReadOnly))
        return Failure{CLoadStr(text::SurfaceFileNotFound).arg(path)};
    std::optional<NvbContents> contents = readNvb(file.readAll());
    if (!contents)
        return Failure{CLoadStr(text::SurfaceFileInvalid).arg(path)};
    for (const QString &warning : contents->warnings)
        m_host.cad_printf(warning);
    surfaces = std::move(contents->surfaces);
    return std::nullopt;
}

std::optional<Failure> SurfaceStore::nv_nvb_read_file(const QString &path, bool prompts)
{
    std::vector<nv_surface> surfaces;
    if (const auto failure = readFile(path, surfaces))
        return failure;
    m_host.cad_printf(QStringLiteral("\n%1 surfaces in file %2\n").arg(surfaces.size()).arg(path));
    for (nv_surface &surface : surfaces) {
        const HostAnswer answer = prompts
            ? m_host.cad_getstring(QStringLiteral("'*' to not load/Surface name <%1>:").arg(surface.shownName()))
            : HostAnswer{HostNoInput};
        if (answer.result != HostNormal && answer.result != HostNoInput)
            break;
        if (answer.text == u"*")
            continue;
        if (!answer.text.isEmpty())
            surface.name = answer.text == u"." ? QString() : acceptableSurfaceName(answer.text);
        put(std::move(surface));
    }
    return std::nullopt;
}

std::optional<Failure> SurfaceStore::nv_nvb_read_names(const QString &path, QStringList &names)
{
    std::vector<nv_surface> surfaces;
    const auto failure = readFile(path, surfaces);
    for (const nv_surface &surface : surfaces)
        names << surface.shownName();
    return failure;
}

std::optional<Failure> SurfaceStore::LoadNVBsurf(const QString &path, const QString &storedName, const QString &name)
{
    std::vector<nv_surface> surfaces;
    if (const auto failure = readFile(path, surfaces))
        return failure;
    const auto found = std::ranges::find(surfaces, storedName.toUpper(), &nv_surface::shownName);
    if (found == surfaces.end())
        return Failure{CLoadStr(text::SurfaceNotInFile).arg(storedName, path)};
    found->name = name;
    put(std::move(*found));
    return std::nullopt;
}
