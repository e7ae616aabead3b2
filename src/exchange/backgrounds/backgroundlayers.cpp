#include "exchange/backgrounds/backgroundlayers.h"

#include "drawing/ndcmodel.h"
#include "exchange/backgrounds/designlayer.h"
#include "exchange/backgrounds/designlines.h"
#include "exchange/backgrounds/picturefile.h"
#include "exchange/backgrounds/worldfile.h"
#include "exchange/companionfile.h"
#include "exchange/dxf/dxfcollectionqm.h"
#include "exchange/dxf/dxfdrawing.h"
#include "exchange/fileunit.h"
#include "foundation/geometry/rounding.h"
#include "foundation/geometry/segmentdistance.h"
#include "foundation/somenames.h"
#include "job/jobstate.h"
#include "job/notes/designnote.h"
#include "job/points/movewatch.h"
#include "job/replay/designednotes.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "text_answers.h"
#include "text_exchange.h"

#include <QFileInfo>
#include <QTimer>

namespace {

const QString databaseEntry = QStringLiteral("Database"); // in the settings, whatever the language
constexpr const char *collectionNames[] = {"Points", "Chains", "Alignments", "Parcels"}; // DesignLayer::Collection

QString extensionOf(const QString &path) { return QFileInfo(path).suffix().toLower(); }

std::optional<RecTree> layerFor(const QString &path)
{
    const std::pair<QStringView, RecTree::Kind> kinds[] = {{u"dxf", RecTree::DxfFile}, {u"xml", RecTree::LandXmlFile},
        {u"jpg", RecTree::Picture}, {u"tif", RecTree::Picture}};
    for (const auto &[extension, kind] : kinds)
        if (extensionOf(path) == extension)
            return RecTree{kind, QFileInfo(path).fileName(), path};
    return std::nullopt;
}

/// Wherever links lead.
bool isInside(const QString &folder, const QString &file)
{
    return QFileInfo(file).canonicalFilePath().startsWith(QFileInfo(folder).canonicalFilePath() + u'/');
}

void sortByName(std::vector<RecTree> &nodes)
{
    std::ranges::stable_sort(
        nodes, [](const RecTree &a, const RecTree &b) { return a.name.compare(b.name, Qt::CaseInsensitive) < 0; });
}

} // namespace

DrawnCorners::DrawnCorners(std::vector<PntXYZ> corners) : m_corners(std::move(corners))
{
    std::ranges::sort(m_corners, {}, &PntXYZ::x);
}

std::optional<PntXYZ> DrawnCorners::at(const PntXYZ &place) const
{
    std::optional<PntXYZ> found;
    const auto isNearer
        = [&](const PntXYZ &corner) { return !found || std::abs(corner.z - place.z) < std::abs(found->z - place.z); };
    for (auto corner = std::ranges::lower_bound(m_corners, place.x - sameCorner, {}, &PntXYZ::x);
         corner != m_corners.end() && corner->x <= place.x + sameCorner; ++corner) {
        if (dist(*corner, place) < sameCorner && isNearer(*corner))
            found = *corner;
    }
    return found;
}

std::optional<PntXYZ> DrawnCorners::givenAs(const PntXYZ &point) const
{
    constexpr double farthest = 0.01;
    const PntXYZ *nearest = nullptr;
    for (auto corner = std::ranges::lower_bound(m_corners, point.x - farthest, {}, &PntXYZ::x);
         corner != m_corners.end() && corner->x <= point.x + farthest; ++corner) {
        if (dist(*corner, point) < (nearest ? dist(*nearest, point) : std::max(roundingOf(point), roundingOf(*corner))))
            nearest = &*corner;
    }
    return nearest ? at({nearest->x, nearest->y, point.z}) : std::nullopt;
}

std::optional<PntXYZ> DrawnCorners::nearest(const PntXYZ &place, double reach) const
{
    std::optional<PntXYZ> found;
    for (auto corner = std::ranges::lower_bound(m_corners, place.x - reach, {}, &PntXYZ::x);
         corner != m_corners.end() && corner->x <= place.x + reach; ++corner) {
        if (dist(*corner, place) <= (found ? dist(*found, place) : reach))
            found = *corner;
    }
    return found;
}

bool DrawnCorners::hasBetween(const PntXYZ &from, const PntXYZ &to) const
{
    const auto [west, east] = std::minmax(from.x, to.x);
    const auto first = std::ranges::lower_bound(m_corners, west - sameCorner, {}, &PntXYZ::x),
               last = std::ranges::upper_bound(m_corners, east + sameCorner, {}, &PntXYZ::x);
    return std::any_of(first, last, [&](const PntXYZ &corner) {
        return distanceToSegment(corner, from, to) < sameCorner
            && std::min(dist(corner, from), dist(corner, to)) >= sameCorner;
    });
}

double DrawnCorners::shareNear(const DrawnCorners &others, double reach) const
{
    constexpr std::size_t mostTried = 500;
    const std::size_t step = m_corners.size() / mostTried + 1;
    int tried = 0, near = 0;
    for (std::size_t i = 0; i < m_corners.size(); i += step, ++tried)
        near += others.hasNear(m_corners[i], reach);
    return tried == 0 ? 0 : double(near) / tried;
}

DrawingSize DrawnCorners::size() const
{
    if (m_corners.empty())
        return {};
    std::vector<double> eastings, northings;
    for (const PntXYZ &corner : m_corners) {
        eastings.push_back(corner.x);
        northings.push_back(corner.y);
    }
    std::ranges::sort(northings);
    const auto at = [](const std::vector<double> &sorted, double share) { // between two, where there are only some
        const double place = share * double(sorted.size() - 1);
        const auto before = std::size_t(place);
        return std::lerp(sorted[before], sorted[std::min(before + 1, sorted.size() - 1)], place - double(before));
    };
    const auto innerHalf = [&at](const std::vector<double> &sorted) { return at(sorted, 0.75) - at(sorted, 0.25); };
    return {{at(eastings, 0.5), at(northings, 0.5), undefined}, std::hypot(innerHalf(eastings), innerHalf(northings)),
        int(m_corners.size())};
}

double besideInNextVersion(const CSurveyUtility &units) { return units.ConvertDistance(1, unit::Metre, unit::Display); }

BackgroundLayers::BackgroundLayers(
    CQuillmarkDoc &project, ProjectCoding &coding, NDCModel &model, JobQuestions &questions)
    : m_project(project),
      m_coding(coding),
      m_model(model),
      m_questions(questions)
{
    m_project.addPart(this);
    connect(&m_project.points(), &CSvPnts::pointsChanged, this, [this](const std::vector<PointNews> &news) {
        if (const auto failure = followPoints(news))
            QTimer::singleShot(
                0, this, [this, failure] { m_questions.tell(CLoadStr(text::LayersTitle), failure->text); });
    });
}

BackgroundLayers::~BackgroundLayers()
{
    m_project.OnCloseDocument();
    m_project.removePart(this);
}

// Opening and closing

std::optional<Failure> BackgroundLayers::open(CQuillmarkDoc &project)
{
    m_dxfLayers = std::make_unique<DXFCollectionQM>(&project.design());
    m_design = std::make_unique<DesignLayer>(project, m_model, m_questions);
    m_design->draw();
    m_layers.push_back({RecTree::Database, databaseEntry, databaseEntry});
    QStringList failures;
    const auto isDesign = [](const ProjectLayer &stored) {
        const auto layer = layerFor(stored.file);
        return layer && layer->kind == RecTree::LandXmlFile;
    };
    std::vector<ProjectLayer> &listed = project.settings().layers;
    const auto earlier = std::ranges::find_if(listed, isDesign);
    const QString held = earlier == listed.end() ? m_design->findUnlisted() : m_design->source();
    const QString name = QFileInfo(held).fileName(); // the folder may have moved with the project
    if (!held.isEmpty() && (earlier == listed.end() || QFileInfo(earlier->file).fileName() != name)) {
        if (earlier == listed.end())
            listed.push_back({held, {}});
        else
            earlier->file = held; // the power failed once the next version had taken its place
        failures << CLoadStr(text::DesignListedAgain).arg(name);
    }
    for (const ProjectLayer &stored : std::vector(project.settings().layers)) {
        if (isDesign(stored) && m_design->findsRevision(stored.file))
            failures << CLoadStr(text::DesignFileRevised).arg(QFileInfo(stored.file).fileName());
        if (mayOpen(stored.file))
            failures << AddLayerFile(stored.file, stored.state);
        else
            std::erase_if(
                project.settings().layers, [&](const ProjectLayer &each) { return each.file == stored.file; });
    }
    failures.removeAll(QString());
    showAll();
    return failures.isEmpty() ? std::nullopt : std::optional(Failure{failures.join(u"\n\n")});
}

/// Settings from elsewhere can name any file of this device, and a design is copied into the project.
bool BackgroundLayers::mayOpen(const QString &path) const
{
    const auto layer = layerFor(path);
    return !layer || layer->kind != RecTree::LandXmlFile || m_design->isBroughtIn() || !QFileInfo::exists(path)
        || isInside(m_project.place().folder, path)
        || m_questions.askToDo(CLoadStr(text::LayersTitle), CLoadStr(text::DesignFromElsewhere).arg(path),
            {text::AnswerUseIt, text::AnswerLeave});
}

QString BackgroundLayers::AddLayerFile(const QString &path, const QString &state)
{
    if (QFileInfo(path).fileName() == databaseEntry) {
        QSet<QString> codes{QString()};
        for (const auto &code : m_coding.codes().automap())
            codes.insert(code->feature().code);
        listCodes(codes);
        RecTree &database = m_layers.front();
        database.takeState(state);
        std::erase_if(database.children, [](const RecTree &code) { return code.isVisible; });
        return {};
    }
    auto layer = layerFor(path);
    if (!layer || (layer->kind == RecTree::Picture ? sameFile(*layer) : earlierOf(*layer)) != m_layers.end())
        return {};
    const ExchangeOutcome outcome = load(*layer, state, [this](int percent) {
        emit m_project.progressed(percent);
        return true;
    });
    if (!outcome.isDone())
        layer->unreadState = state;
    m_layers.push_back(std::move(*layer));
    return outcome.isDone() ? QString() : CLoadStr(text::LayerNotRestored).arg(path, outcome.text());
}

void BackgroundLayers::close() { ClearLayers(); }

void BackgroundLayers::ClearLayers()
{
    // The looks of codes outlive the project.
    for (RecTree &layer : m_layers) {
        if (layer.kind == RecTree::Database) {
            layer.show(true);
            show(layer);
        }
        m_model.scene().remove(layer.segment);
    }
    m_layers.clear();
    m_dxfLayers.reset();
    m_drawnCorners.reset();
    m_design.reset();
}

void BackgroundLayers::SaveLayers()
{
    std::vector<ProjectLayer> &stored = m_project.settings().layers;
    std::erase_if(stored, [](const ProjectLayer &layer) { return !layer.isSurfaceSet(); });
    for (const RecTree &layer : m_layers)
        stored.push_back({layer.file, layer.state()});
    m_project.SaveProjectIni();
}

// Adding and deleting

std::list<RecTree>::iterator BackgroundLayers::sameFile(const RecTree &layer)
{
    return std::ranges::find_if(m_layers, [&](const RecTree &other) {
        return other.file == layer.file
            || (QFileInfo::exists(layer.file) && QFileInfo(other.file) == QFileInfo(layer.file));
    });
}

/// The layer whose place a new one would take. Only drawings may lie beside each other.
std::list<RecTree>::iterator BackgroundLayers::earlierOf(const RecTree &layer)
{
    const auto same = sameFile(layer);
    return same != m_layers.end() || layer.kind == RecTree::DxfFile
        ? same
        : std::ranges::find(m_layers, layer.kind, &RecTree::kind);
}

bool BackgroundLayers::mayReplace(const RecTree &earlier, const RecTree &layer) const
{
    if (earlier.kind != RecTree::LandXmlFile && earlier.name == layer.name)
        return true;
    const int question = earlier.kind == RecTree::Picture ? text::LayerOnePicture : text::LayerOneLandXml;
    return m_questions.askToDo(CLoadStr(text::LayersTitle), CLoadStr(question).arg(earlier.name, layer.name),
        {text::AnswerReplace, text::AnswerCancel});
}

ExchangeOutcome BackgroundLayers::add(const QString &path, const ExchangeProgress &progress)
{
    auto layer = layerFor(path);
    if (!layer)
        return ExchangeOutcome::failed(path + QStringLiteral("\r\n\r\n") + CLoadStr(text::LayerUnknownKind));
    const auto earlier = earlierOf(*layer);
    const bool replaces = earlier != m_layers.end();
    if (replaces && !mayReplace(*earlier, *layer))
        return ExchangeOutcome::cancelled();
    if (replaces && layer->kind == RecTree::DxfFile)
        layer->file = earlier->file; // perhaps by another way to it
    // A new version is in the unit of the one before, unless that had nothing by which it could be seen to fit. One
    // that is hidden, or could not be read today, was seen before.
    const auto before = replaces ? earlier : namesakeOf(*layer);
    const auto isDrawn = [this](const RecTree &child) { return !m_model.scene().extents(child.segment).isEmpty(); };
    const bool wasSeen
        = before != m_layers.end() && (before->unreadState || std::ranges::any_of(before->children, isDrawn));
    layer->lengthUnit = wasSeen ? before->lengthUnit : RecTree::asFileSays;
    layer->axes = wasSeen ? before->axes : FileAxes();
    const bool mayRevise = layer->kind != RecTree::Picture
        && (before != m_layers.end() || std::ranges::count(m_layers, layer->kind, &RecTree::kind) > 0);
    const auto cornersBefore = mayRevise ? pointsOn(corners()) : QHash<QString, PntXYZ>();
    ExchangeOutcome outcome = load(*layer, std::nullopt, progress);
    if (!outcome.isDone())
        return outcome;
    if (const ExchangeOutcome settled = replaces ? ExchangeOutcome() : settleArea(*layer, progress); !settled.isDone())
        return settled;
    if (replaces) {
        if (layer->kind != RecTree::Picture)
            layer->takeState(earlier->state());
        m_model.scene().remove(earlier->segment);
        m_layers.erase(earlier);
    }
    m_layers.push_back(std::move(*layer));
    if (replaces)
        tellRevised(m_layers.back());
    else if (!replaceEarlier(m_layers.back()) && m_layers.back().kind != RecTree::Picture)
        emit m_project.designChanged(); // it may be the next version of one that was deleted
    std::vector<const CgPoint *> others;
    for (const CgPoint *point : m_project.points().collection()->points()) {
        if (mayBeOfDesign(point->getRole()) && !cornersBefore.contains(point->getName()))
            others.push_back(point);
    }
    QHash<QString, DesignNote> designs; // of the version that was deleted, or the points were moved from
    for (const auto &failure :
        {notePointsLeft(cornersBefore), readDesigns(m_project.points(), designs), notePointsTaken(others, designs)}) {
        if (failure)
            outcome.remark(failure->text);
    }
    apply();
    return outcome;
}

/// The surveyor says whether a new layer may lie where it does, and where a drawing lies instead.
ExchangeOutcome BackgroundLayers::settleArea(RecTree &layer, const ExchangeProgress &progress)
{
    const scene::Box area = LayerExtents(layer);
    const auto axes = layer.kind == RecTree::DxfFile ? axesOf(area, layer.file)
        : mayTake(area, layer.file)                  ? std::optional(FileAxes())
                                                     : std::nullopt;
    RecTree turned = layer;
    turned.axes = layer.axes.followedBy(axes.value_or(FileAxes()));
    const ExchangeOutcome outcome = !axes ? ExchangeOutcome::cancelled()
        : turned.axes == layer.axes       ? ExchangeOutcome()
                                          : readAgain(layer, turned, progress);
    const auto failure = outcome.isDone() ? std::nullopt : takeAway(layer);
    return failure ? ExchangeOutcome::failed(*failure) : outcome;
}

ExchangeOutcome BackgroundLayers::readAgain(RecTree &drawing, const RecTree &changed, const ExchangeProgress &progress)
{
    RecTree now = changed;
    now.children.clear();
    ExchangeOutcome outcome = load(now, changed.state(), progress);
    if (outcome.isDone())
        drawing = std::move(now);
    return outcome;
}

ExchangeOutcome BackgroundLayers::changeUnit(RecTree &drawing, int lengthUnit, const ExchangeProgress &progress)
{
    const bool isOfProject = lengthUnit == CSurveyUtility::GetUnitCode(m_project.job().units.GetDistanceUnits());
    RecTree changed = drawing;
    changed.lengthUnit = isOfProject ? int(unit::Display) : lengthUnit;
    const ExchangeOutcome outcome = readAgain(drawing, changed, progress);
    if (!outcome.isDone())
        return outcome;
    tellRevised(drawing);
    apply();
    return outcome;
}

static void addPlaces(const CgPoints &set, std::vector<PntXYZ> &places)
{
    for (const CgPoint *point : set.points())
        places.push_back({point->getEasting(), point->getNorthing(), point->getElevation()});
    for (const CgPoints *inner : set.childList<CgPoints>())
        addPlaces(*inner, places);
}

/// Of the points and the corners of lines that are the design's own, and not the surveyor's.
static std::vector<PntXYZ> placesOfDesign(CQuillmarkDoc &project)
{
    std::vector<PntXYZ> places;
    for (const CgPoints *set : project.design().cgPoints())
        if (set != project.points().collection())
            addPlaces(*set, places);
    for (const Path &line : linesOf(project.design()))
        for (const PathVertex &vertex : line.vertices)
            places.push_back(vertex.point);
    return places;
}

DrawnCorners BackgroundLayers::corners() const
{
    std::vector<PntXYZ> corners = m_dxfLayers ? m_dxfLayers->corners() : std::vector<PntXYZ>();
    std::ranges::copy(placesOfDesign(m_project), std::back_inserter(corners));
    return DrawnCorners(std::move(corners));
}

std::vector<DrawingSize> BackgroundLayers::drawingSizes() const
{
    std::vector<DrawingSize> sizes;
    for (const RecTree &layer : m_layers)
        if (layer.kind == RecTree::DxfFile)
            sizes.push_back(cornersOf(layer).size());
    return sizes;
}

QHash<QString, PntXYZ> BackgroundLayers::pointsOn(const DrawnCorners &corners) const
{
    QHash<QString, PntXYZ> found;
    for (const CgPoint *point : m_project.points().collection()->points()) {
        if (!mayBeOfDesign(point->getRole()))
            continue;
        if (const auto corner = corners.givenAs({point->getEasting(), point->getNorthing(), point->getElevation()}))
            found.insert(point->getName(), *corner);
    }
    return found;
}

QHash<QString, PntXYZ> BackgroundLayers::pointsFrom(const DrawnCorners &corners) const
{
    QHash<QString, PntXYZ> found = pointsOn(corners);
    QHash<QString, DesignNote> designs;
    if (readDesigns(m_project.points(), designs) || designs.isEmpty())
        return found;
    const DrawnCorners all = this->corners();
    for (const auto &[name, design] : designs.asKeyValueRange()) {
        const auto recipe = CornerRecipe::read(design.recipe);
        const auto corner = recipe ? corners.at(recipe->corner) : std::nullopt;
        const bool isThere = corner && found.contains(name) && dist(found[name], *corner) < sameCorner;
        if (isThere || (corner && !all.givenAs(m_project.points().pointRecord(name).value_or(Pnt()))))
            found.insert(name, recipe->corner); // at the height from which the point is
    }
    return found;
}

std::optional<Failure> BackgroundLayers::followPoints(const std::vector<PointNews> &news)
{
    if (auto failure = m_design ? m_design->followPoints(news) : std::nullopt)
        return failure;
    std::vector<const CgPoint *> stored;
    for (const PointNews &point : news) {
        const bool isPlaced = point.kind == PointNews::Added
            || (point.kind == PointNews::Changed && liesElsewhere(m_project.points(), point.name, *point.before));
        if (isPlaced && !point.isUndo && mayBeOfDesign(point.role))
            stored.push_back(m_project.points().FindPoint(point.name));
    }
    return notePointsTaken(stored);
}

constexpr qsizetype mostTakenByHand = 1000; // more came with a list of their own

/// The next version of a drawing may take its place while the program is closed. So the records have the corners that
/// points lie on, as the drawing has them now.
std::optional<Failure> BackgroundLayers::notePointsTaken(
    const std::vector<const CgPoint *> &points, const QHash<QString, DesignNote> &designs)
{
    if (points.empty() || !m_dxfLayers || m_dxfLayers->list().list().empty())
        return std::nullopt;
    if (!m_drawnCorners)
        m_drawnCorners.emplace(m_dxfLayers->corners());
    RawRecords records = m_project.points().raw().records();
    qsizetype taken = 0;
    for (const CgPoint *point : points) {
        const PntXYZ place{point->getEasting(), point->getNorthing(), point->getElevation()};
        const auto corner = m_drawnCorners->givenAs(place);
        if (!corner || ++taken > mostTakenByHand)
            continue;
        const DesignNote before = designs.value(point->getName());
        const auto former = CornerRecipe::read(before.recipe);
        const CornerRecipe recipe = former ? former->onNext(*corner, before.place, place) : CornerRecipe{*corner};
        records.WriteComment(DesignNote{point->getName(), place, recipe.text()}.comment());
    }
    return taken == 0 || taken > mostTakenByHand ? std::nullopt : m_project.points().raw().Append(records);
}

/// Those that stay where the version before had their corners have this in their records, so that they are named
/// whenever that counts.
std::optional<Failure> BackgroundLayers::notePointsLeft(
    const QHash<QString, PntXYZ> &cornersBefore, const std::optional<DrawingSize> &gone)
{
    if (cornersBefore.isEmpty() || (gone && cornersBefore.size() > mostTakenByHand))
        return std::nullopt;
    const DrawnCorners present = corners();
    RawRecords records = m_project.points().raw().records();
    for (const auto &[name, corner] : cornersBefore.asKeyValueRange()) {
        const auto point = m_project.points().pointRecord(name);
        const auto now = present.at(corner);
        const bool isLifted = now && point && std::abs(point->z - corner.z) < roundingOf(point->z)
            && std::abs(now->z - corner.z) >= sameCorner;
        if (point && (!now || isLifted))
            records.WriteComment(
                DesignNote{name, *point, CornerRecipe{corner, gone.has_value(), gone.value_or(DrawingSize())}.text()}
                    .comment());
    }
    return m_project.points().raw().Append(records);
}

void BackgroundLayers::tellRevised(const RecTree &layer)
{
    if (layer.kind == RecTree::Picture)
        return;
    emit m_project.designChanged(); // one of its lines may be staked
    emit m_project.designRevised(layer.name);
}

std::list<RecTree>::iterator BackgroundLayers::namesakeOf(const RecTree &drawing)
{
    return std::ranges::find_if(m_layers, [&](const RecTree &each) {
        return &each != &drawing && each.kind == RecTree::DxfFile && drawing.kind == each.kind
            && each.name.compare(drawing.name, Qt::CaseInsensitive) == 0;
    });
}

DrawnCorners BackgroundLayers::cornersOf(const RecTree &drawing) const
{
    std::vector<PntXYZ> corners;
    for (const DXFObjectQM *layer : m_dxfLayers->layersOf(drawing.file))
        layer->addCorners(corners);
    return DrawnCorners(std::move(corners));
}

/// Offices write the version into the name. The new one may show more, but a plan of the whole site is no version of a
/// part.
std::list<RecTree>::iterator BackgroundLayers::formerOf(const RecTree &drawing)
{
    const auto namesake = namesakeOf(drawing);
    if (namesake != m_layers.end() || drawing.kind != RecTree::DxfFile)
        return namesake;
    constexpr double most = 0.75, atLeast = 0.5;
    const double beside = besideInNextVersion(m_project.job().units);
    const DrawnCorners present = cornersOf(drawing);
    return std::ranges::find_if(m_layers, [&](const RecTree &each) {
        if (&each == &drawing || each.kind != RecTree::DxfFile)
            return false;
        const DrawnCorners before = cornersOf(each);
        return before.shareNear(present, beside) >= most && present.shareNear(before, beside) >= atLeast;
    });
}

QStringList BackgroundLayers::pointsLeftBy(const RecTree &drawing, const RecTree &earlier) const
{
    const DrawnCorners present = cornersOf(drawing);
    QStringList left;
    for (const auto &[name, corner] : pointsFrom(cornersOf(earlier)).asKeyValueRange()) {
        if (!present.at(corner))
            left << name;
    }
    sortNames(left);
    return left;
}

/// Two versions of a drawing, one over the other, would leave it to the finger which of them is staked.
bool BackgroundLayers::replaceEarlier(RecTree &drawing)
{
    const auto earlier = formerOf(drawing);
    if (earlier == m_layers.end())
        return false;
    const bool isNamesake = earlier->name.compare(drawing.name, Qt::CaseInsensitive) == 0;
    const QStringList left = pointsLeftBy(drawing, *earlier);
    QString question = isNamesake ? CLoadStr(text::DxfReplaceEarlier).arg(drawing.name)
                                  : CLoadStr(text::DxfReplaceFormer).arg(drawing.name, earlier->name);
    question += QStringLiteral("\n\n")
        + (left.isEmpty() ? CLoadStr(text::DxfPointsStay) : CLoadStr(text::DxfPointsLeft).arg(shortList(left)));
    if (!m_questions.askToDo(CLoadStr(text::LayersTitle), question, {text::AnswerReplace, text::AnswerKeepBoth}))
        return false;
    drawing.takeState(earlier->state());
    return remove(*earlier);
}

ExchangeOutcome BackgroundLayers::load(
    RecTree &layer, const std::optional<QString> &state, const ExchangeProgress &progress)
{
    layer.takeState(state.value_or(QString())); // a picture needs it to find its place
    if (layer.kind == RecTree::Picture)
        return loadPicture(layer, !state, progress);
    constexpr qint64 memoryForAByte = 2, kilobyte = 1024, reserveKilobytes = 10240;
    if (!hasMemoryFor(memoryForAByte * QFileInfo(layer.file).size() / kilobyte + reserveKilobytes, !state))
        return state ? ExchangeOutcome::failed(CLoadStr(text::LayerTooLarge).arg(layer.name))
                     : ExchangeOutcome::cancelled();
    const ExchangeOutcome outcome
        = layer.kind == RecTree::DxfFile ? loadDxf(layer, progress) : loadLandXml(layer, !state, progress);
    layer.takeState(state.value_or(QString()));
    return outcome;
}

ExchangeOutcome BackgroundLayers::loadDxf(RecTree &layer, const ExchangeProgress &progress)
{
    QString remark;
    const auto factorOf = [&](const DxfDrawing &drawing) {
        if (layer.lengthUnit == RecTree::asFileSays)
            layer.lengthUnit = unitOf(drawing, remark);
        return m_project.job().units.ConvertDistance(1, layer.lengthUnit, unit::Display);
    };
    m_drawnCorners.reset();
    ExchangeOutcome outcome = m_dxfLayers->ImportDxf(layer.file, progress, factorOf, layer.axes);
    outcome.remark(remark);
    for (const DXFObjectQM *read : m_dxfLayers->layersOf(layer.file))
        layer.children.push_back({.kind = RecTree::DxfLayer,
            .name = read->getName(),
            .isVisible = read->hasBits(Object::visible),
            .segment = read->segmentKey()});
    sortByName(layer.children);
    return outcome;
}

/// Without what lies astray, such as a forgotten line at 0, 0.
static double widthOf(const std::vector<scene::Point> &points, double scene::Point::*coordinate)
{
    constexpr std::size_t astray = 10; // one in so many, on each side
    std::vector<double> values;
    for (const scene::Point &point : points)
        values.push_back(point.*coordinate);
    std::ranges::sort(values);
    const std::size_t left = values.size() / astray;
    return values[values.size() - 1 - left] - values[left];
}

/// Many programs write millimetres or inches unasked, whatever the numbers are. So where the drawing comes to lie
/// counts for more.
int BackgroundLayers::unitOf(const DxfDrawing &drawing, QString &remark) const
{
    const CSurveyUtility &units = m_project.job().units;
    const int own = CSurveyUtility::GetUnitCode(units.GetDistanceUnits());
    const auto isFoot = [](int length) { return length == unit::Foot || length == unit::UsFoot; };
    const int stated = drawing.lengthUnit;
    if (stated == unit::Display || stated == own || (isFoot(stated) && isFoot(own)) || drawing.points.empty())
        return unit::Display;
    const double factor = units.ConvertDistance(1, stated, unit::Display);
    scene::Box asItStands, converted;
    for (const scene::Point &point : drawing.points) {
        asItStands.add(point);
        converted.add(point * factor);
    }
    const bool isOftenUnasked = stated != unit::Metre && !isFoot(stated);
    const auto nameOf = [](int length) {
        const auto names = unitsOfDrawings();
        return std::ranges::find(names, length, &std::pair<int, QString>::first)->second;
    };
    const bool fitsAsItStands = fits(asItStands), fitsConverted = fits(converted);
    // An architect's plan has coordinates of its own, which tell nothing. Its size does.
    constexpr double largestSiteMetres = 10'000;
    const double size = std::max(widthOf(drawing.points, &scene::Point::x), widthOf(drawing.points, &scene::Point::y));
    const bool isTooLarge = units.ConvertDistance(size, unit::Display, unit::Metre) > largestSiteMetres;
    const bool isAsStated = isOftenUnasked && fitsAsItStands == fitsConverted ? isTooLarge : fitsConverted;
    if (!isAsStated) {
        if (fitsConverted)
            remark = CLoadStr(text::DxfUnitNotTaken).arg(nameOf(stated), nameOf(own));
        return unit::Display;
    }
    const int taken = stated == unit::Foot ? askWhichFeet(m_questions, CLoadStr(text::LayersTitle)) : stated;
    remark = CLoadStr(text::DxfUnitTaken).arg(nameOf(taken));
    return taken;
}

ExchangeOutcome BackgroundLayers::loadLandXml(RecTree &layer, bool isNew, const ExchangeProgress &progress)
{
    // Older projects name a file that was never taken over.
    const bool replaces = isNew && std::ranges::count(m_layers, layer.kind, &RecTree::kind) > 0;
    const ExchangeOutcome outcome = replaces ? m_design->replaceBy(layer.file, progress)
        : isNew || !m_design->isBroughtIn()  ? m_design->bringIn(layer.file, isNew, progress)
                                             : ExchangeOutcome();
    if (outcome.isDone())
        for (const char *name : collectionNames)
            layer.children.push_back({RecTree::LandXmlCollection, QLatin1String(name)});
    return outcome;
}

QStringList BackgroundLayers::takenRoads() const { return m_design ? m_design->takenRoads() : QStringList(); }

ExchangeOutcome BackgroundLayers::loadPicture(RecTree &layer, bool isNew, const ExchangeProgress &progress)
{
    const QString extension = extensionOf(layer.file) == u"jpg" ? QStringLiteral("jgw") : QStringLiteral("tfw");
    const QString wanted = QFileInfo(layer.file).completeBaseName() + u'.' + extension;
    QFile file(companionFile(layer.file, extension));
    if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly))
        return ExchangeOutcome::failed(CLoadStr(text::PictureWorldFileMissing).arg(wanted));
    constexpr int longestWorldFile = 4096;
    const auto world = WorldFile::parse(file.read(longestWorldFile));
    if (!world)
        return ExchangeOutcome::failed(CLoadStr(text::PictureWorldFileBad).arg(wanted));
    QImage picture;
    if (const ExchangeOutcome outcome = readPicture(layer.file, picture, progress); !outcome.isDone())
        return outcome;

    if (isNew)
        layer.worldFileUnit = askForUnit(m_project.job().units, m_questions, CLoadStr(text::LayersTitle), wanted, true);
    const double factor = m_project.job().units.ConvertDistance(1, layer.worldFileUnit, unit::Display);
    const auto corners = world->corners(picture.size(), factor);
    layer.pixels = picture.size();
    layer.topLeft = corners[0];
    layer.bottomRight = corners[2];
    scene::Scene &map = m_model.scene();
    layer.segment = map.segment(map.segment(m_model.ModelKey(), QStringLiteral("orthophoto")));
    map.attributes(layer.segment).letSelect(scene::Everything, false);
    map.insertPicture(layer.segment, corners, picture);
    return {};
}

/// What it shows goes from the map, and a design from the project.
std::optional<Failure> BackgroundLayers::takeAway(const RecTree &layer)
{
    if (layer.kind == RecTree::LandXmlFile) {
        if (auto failure = m_design->remove())
            return failure;
        // Nothing would be left to show the field's own alignments with again.
        for (std::size_t i = 0; i < std::size(collectionNames); ++i)
            m_design->setShown(DesignLayer::Collection(i), true);
    }
    m_dxfLayers->removeFile(layer.file);
    m_drawnCorners.reset();
    m_model.scene().remove(layer.segment);
    return std::nullopt;
}

bool BackgroundLayers::remove(const RecTree &layer)
{
    const QString title = CLoadStr(text::LayersTitle);
    if (layer.kind == RecTree::LandXmlFile) {
        QString question = CLoadStr(text::DesignDeleteQuestion).arg(layer.name);
        if (const QStringList replaced = m_design->replacedParts(); !replaced.isEmpty())
            question += QStringLiteral("\n\n") + CLoadStr(text::DesignReplacedComeBack).arg(shortList(replaced));
        if (!m_questions.askToDo(title, question, {text::AnswerDelete, text::AnswerKeep, true}))
            return false;
    }
    const auto cornersBefore = layer.kind == RecTree::Picture ? QHash<QString, PntXYZ>() : pointsFrom(corners());
    const DrawingSize size = layer.kind == RecTree::DxfFile ? cornersOf(layer).size() : DrawingSize();
    auto failure = takeAway(layer);
    if (!failure)
        failure = notePointsLeft(cornersBefore, size);
    if (failure) {
        m_questions.tell(title, failure->text);
        return false;
    }
    tellRevised(layer);
    m_layers.remove_if([&](const RecTree &each) { return &each == &layer; });
    apply();
    return true;
}

// Showing and hiding

void BackgroundLayers::listCodes(const QSet<QString> &codes)
{
    std::vector<RecTree> &listed = m_layers.front().children;
    for (const QString &code : codes) {
        const QString name = m_coding.codes().featureOf(code).code;
        if (!std::ranges::count(listed, name, &RecTree::name))
            listed.push_back({RecTree::FeatureCode, name});
    }
    sortByName(listed);
}

void BackgroundLayers::RefreshLayers()
{
    QSet<QString> codes{QString()};
    for (const CgPoint *point : m_project.points().collection()->points())
        codes.insert(point->getCode());
    listCodes(codes);
}

std::vector<Path> BackgroundLayers::closedLinesAbout(const PntXYZ &place) const
{
    return m_dxfLayers ? m_dxfLayers->closedLinesAbout(place) : std::vector<Path>();
}

std::vector<std::vector<Path>> BackgroundLayers::linesIn(const scene::Box &part) const
{
    std::vector<std::vector<Path>> layers;
    for (const DXFObjectQM *layer : m_dxfLayers ? m_dxfLayers->list().list() : std::vector<DXFObjectQM *>())
        layers.push_back(layer->linesIn(part));
    return layers;
}

DrawnLines BackgroundLayers::lines() const
{
    return {m_dxfLayers ? m_dxfLayers->list().list() : std::vector<DXFObjectQM *>(), linesOf(m_project.design())};
}

bool BackgroundLayers::isOfDrawing(const std::vector<PntXYZ> &line, const QString &layer) const
{
    return m_dxfLayers && !m_dxfLayers->layersNear(line, layer).empty();
}

std::vector<std::vector<PntXYZ>> BackgroundLayers::present(
    std::span<const std::vector<PntXYZ>> pieces, const QString &layer) const
{
    std::vector<std::vector<PntXYZ>> found(pieces.size());
    if (m_dxfLayers)
        m_dxfLayers->findPieces(pieces, found, layer);
    const auto isAllFound = [&found] { return std::ranges::none_of(found, &std::vector<PntXYZ>::empty); };
    if (isAllFound() || isOfDrawing(pieces.front(), layer))
        return found;
    for (const PntXYZ &place : placesOfDesign(m_project)) {
        for (std::size_t i = 0; i < pieces.size(); ++i)
            if (pieces[i].size() == 1 && found[i].empty() && dist(place, pieces[i].front()) < sameCorner)
                found[i] = {place};
    }
    const std::vector<Path> lines = isAllFound() ? std::vector<Path>() : linesOf(m_project.design());
    for (std::size_t i = 0; i < pieces.size(); ++i)
        if (found[i].empty())
            found[i] = pieceOf(lineThrough(pieces[i], lines), pieces[i]);
    return found;
}

std::vector<PntXYZ> BackgroundLayers::lengthened(const std::vector<PntXYZ> &straight, const QString &layer) const
{
    std::vector<PntXYZ> found = m_dxfLayers ? m_dxfLayers->lengthened(straight, layer) : std::vector<PntXYZ>();
    const bool isInDesign = found.empty() && !isOfDrawing(straight, layer);
    for (const Path &line : isInDesign ? linesOf(m_project.design()) : std::vector<Path>()) {
        if (found.empty())
            found = lengthenedOn(line, straight);
    }
    return found;
}

Path BackgroundLayers::lineWith(const std::vector<PntXYZ> &piece, const QString &layer) const
{
    if (Path line = m_dxfLayers ? m_dxfLayers->lineWith(piece, layer) : Path(); !line.isEmpty())
        return line;
    return lineThrough(piece, linesOf(m_project.design()));
}

void BackgroundLayers::show(const RecTree &layer)
{
    scene::Scene &map = m_model.scene();
    if (layer.kind == RecTree::Picture) {
        map.attributes(layer.segment).isHidden = !layer.isVisible;
        map.attributes(layer.segment).faceColour = QColor(0, 0, 0, layer.percent * 255 / 100);
    }
    if (layer.kind == RecTree::DxfFile)
        m_dxfLayers->SetTextVisible(layer.file, layer.textOn);
    for (std::size_t i = 0; i < layer.children.size(); ++i) {
        const RecTree &child = layer.children[i];
        if (child.kind == RecTree::LandXmlCollection) {
            m_design->setShown(DesignLayer::Collection(i), child.isVisible);
        } else if (child.kind == RecTree::DxfLayer) {
            m_dxfLayers->setShown(child.segment, child.isVisible);
        } else if (child.name.isEmpty() || m_coding.codes().hasFeature(child.name)) {
            scene::Attributes &look = map.attributes(m_coding.codes().styleOf(child.name));
            look.visibleSet = look.visibleOn = 0;
            if (!child.isVisible)
                look.show(scene::Markers, false);
        }
    }
}

void BackgroundLayers::showAll()
{
    for (const RecTree &layer : m_layers)
        show(layer);
    emit changed();
}

void BackgroundLayers::apply()
{
    showAll();
    SaveLayers();
}

scene::Box BackgroundLayers::LayerExtents(const RecTree &layer) const
{
    const scene::Scene &map = m_model.scene();
    scene::Box box = map.extents(layer.segment, true);
    for (std::size_t i = 0; i < layer.children.size(); ++i) {
        const bool isDesign = layer.kind == RecTree::LandXmlFile;
        box.add(
            map.extents(isDesign ? m_design->segmentOf(DesignLayer::Collection(i)) : layer.children[i].segment, true));
    }
    return box;
}
