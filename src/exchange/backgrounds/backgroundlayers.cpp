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
#include "job/replay/designednotes.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "text_answers.h"
#include "text_exchange.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QTimer>

#include <ranges>

namespace {

const QString databaseEntry = QStringLiteral("Database"); // in the settings, whatever the language
constexpr double farthestMoved = 5; // of a few corners, as many times as most of them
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
    forgetDrawn();
    m_dxfLayers.reset();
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
    // A next version lies where the one before does, unless it is in another coordinate system.
    if (const scene::Box area = replaces ? LayerExtents(*earlier) : scene::Box();
        replaces && fits(area) && !mayTake(area, layer->file))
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
    const auto cornersBefore = mayRevise ? pointsOn(drawn()) : QHash<QString, DrawnCorner>();
    ExchangeOutcome outcome = load(*layer, std::nullopt, progress);
    if (!outcome.isDone())
        return outcome;
    if (!replaces)
        takeUnitOfFormer(*layer, outcome, progress);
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
    notePoints(cornersBefore, outcome);
    apply();
    return outcome;
}

/// Leaves out the points that stayed where an earlier revision has another thing than they were taken from.
static void keepAsTaken(QHash<QString, DrawnCorner> &corners, const QHash<QString, DesignNote> &designs)
{
    constexpr double stayed = 0.02; // the point may have fewer decimals than both
    for (const auto &[name, design] : designs.asKeyValueRange()) {
        const auto corner = corners.find(name);
        const auto taken = corner == corners.end() ? std::nullopt : CornerRecipe::read(design.recipe);
        if (!taken || dist(*corner, taken->corner) > stayed)
            continue;
        if (!corner->level.form.mayFollow(taken->corner.level.form)) {
            corners.erase(corner);
            continue;
        }
        corner->level.form.keepOf(taken->corner.level.form);
        corner->level.drawings = taken->corner.level.drawings;
    }
}

/// `cornersBefore` were on a drawing until now, others may be since.
void BackgroundLayers::notePoints(QHash<QString, DrawnCorner> cornersBefore, ExchangeOutcome &outcome)
{
    QHash<QString, DesignNote> designs; // of the version that was deleted, or the points were moved from
    const auto unread = readDesigns(m_project.points(), designs);
    keepAsTaken(cornersBefore, designs);
    std::vector<const CgPoint *> others;
    for (const CgPoint *point : m_project.points().collection()->points()) {
        if (mayBeOfDesign(point->getRole()) && !cornersBefore.contains(point->getName()))
            others.push_back(point);
    }
    for (const auto &failure : {unread, notePointsLeft(cornersBefore), notePointsTaken(others, designs)}) {
        if (failure)
            outcome.remark(failure->text);
    }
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

static QString nameOf(int lengthUnit)
{
    const auto names = unitsOfDrawings();
    return std::ranges::find(names, lengthUnit, &std::pair<int, QString>::first)->second;
}

/// Some files cannot name their unit. The surveyor has chosen that of the former version.
void BackgroundLayers::takeUnitOfFormer(RecTree &drawing, ExchangeOutcome &outcome, const ExchangeProgress &progress)
{
    const auto hasOtherUnit
        = [](const RecTree &each) { return each.kind == RecTree::DxfFile && each.lengthUnit != unit::Display; };
    if (drawing.kind != RecTree::DxfFile || hasOtherUnit(drawing) || std::ranges::none_of(m_layers, hasOtherUnit)
        || !formersOf(drawing).empty())
        return;
    const DrawingSize asItStands = linesOf(drawing).corners().size();
    const auto isAlike = [&](const RecTree &each) {
        if (!hasOtherUnit(each))
            return false;
        const double factor = m_project.job().units.ConvertDistance(1, each.lengthUnit, unit::Display);
        const PntXYZ &middle = asItStands.middle;
        return linesOf(each).corners().size().isLike(
            {{middle.x * factor, middle.y * factor}, asItStands.across * factor, asItStands.corners});
    };
    const auto former = std::ranges::find_if(m_layers, isAlike);
    if (former == m_layers.end())
        return;
    const RecTree before = drawing;
    RecTree converted = drawing;
    converted.lengthUnit = former->lengthUnit;
    const ExchangeOutcome taken = readAgain(drawing, converted, progress);
    if (!taken.isDone()) // it stays as it stands
        return;
    if (formersOf(drawing).empty() && readAgain(drawing, before, progress).isDone())
        return;
    outcome = taken;
    outcome.remark(CLoadStr(text::DxfUnitTaken).arg(nameOf(drawing.lengthUnit)));
}

ExchangeOutcome BackgroundLayers::changeUnit(RecTree &drawing, int lengthUnit, const ExchangeProgress &progress)
{
    const bool isOfProject = lengthUnit == CSurveyUtility::GetUnitCode(m_project.job().units.GetDistanceUnits());
    RecTree changed = drawing;
    changed.lengthUnit = isOfProject ? int(unit::Display) : lengthUnit;
    const auto cornersBefore = pointsOn(drawn());
    ExchangeOutcome outcome = readAgain(drawing, changed, progress);
    if (!outcome.isDone())
        return outcome;
    if (!replaceEarlier(drawing)) // its file tells no unit, and only now it lies where the former one does
        tellRevised(drawing);
    notePoints(cornersBefore, outcome);
    apply();
    return outcome;
}

static void addPoints(const CgPoints &set, std::vector<Path> &lines)
{
    for (const CgPoint *point : set.points())
        lines.push_back({{{{point->getEasting(), point->getNorthing(), point->getElevation()}}}});
    for (const CgPoints *inner : set.childList<CgPoints>())
        addPoints(*inner, lines);
}

/// The points and lines that are the design file's own, and not the surveyor's.
static DrawnLines readDesignFile(CQuillmarkDoc &project)
{
    std::vector<Path> lines = linesOf(project.design());
    for (const CgPoints *set : project.design().cgPoints())
        if (set != project.points().collection())
            addPoints(*set, lines);
    DrawnLines design(std::move(lines));
    design.setMetre(besideInNextVersion(project.job().units));
    return design;
}

static DrawnDesign::DesignFile designFileOf(CQuillmarkDoc &project)
{
    return [&project, kept = std::make_shared<std::optional<DrawnLines>>()]() -> const DrawnLines & {
        return *kept ? **kept : kept->emplace(readDesignFile(project));
    };
}

DrawnDesign BackgroundLayers::designOf(DrawnLines drawings) const
{
    const double metre = besideInNextVersion(m_project.job().units);
    drawings.setMetre(metre);
    return {std::make_shared<const DrawnLines>(std::move(drawings)), farthestMoved * metre};
}

const DrawnDesign &BackgroundLayers::drawings() const
{
    if (!m_drawings)
        m_drawings.emplace(
            designOf(DrawnLines(m_dxfLayers ? m_dxfLayers->list().list() : std::vector<DXFObjectQM *>())));
    return *m_drawings;
}

DrawnDesign BackgroundLayers::drawn() const { return drawings().with(designFileOf(m_project)); }

static bool hasPiece(
    const DrawnDesign &drawing, const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level)
{
    return !drawing.present(piece, layer, level).empty();
}

BackgroundLayers::HeightIn BackgroundLayers::heightOf(
    const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level)
{
    return [&](const DrawnDesign &drawing) {
        const std::vector<PntXYZ> found = drawing.present(piece, layer, level);
        return found.empty() ? std::nullopt : std::optional(found.front().z);
    };
}

BackgroundLayers::HeightIn BackgroundLayers::heightOf(const DrawnCorner &corner)
{
    return [&](const DrawnDesign &drawing) {
        const auto found = drawing.present(corner);
        return found ? std::optional(found->z) : std::nullopt;
    };
}

DrawnLevels BackgroundLayers::levels() const
{
    return [this, file = designFileOf(m_project)](const std::vector<PntXYZ> &piece, const QString &layer) {
        DrawnLevel level = drawings().with(file).levelOf(piece, layer);
        level.drawings = drawingsWith(heightOf(piece, layer, level), piece.front().z);
        return level;
    };
}

QStringList BackgroundLayers::drawingsWith(const HasIt &hasIt) const
{
    QStringList found;
    for (const RecTree &each : m_layers) {
        const DrawnDesign *drawing = each.kind == RecTree::DxfFile ? versionsOf(each.origin()) : nullptr;
        if (drawing && !found.contains(each.origin()) && hasIt(*drawing))
            found << each.origin();
    }
    return found;
}

static bool hasHeight(double height) { return isDefined(height) && height != 0; }

/// Pipes in the drawing tell nothing of the covers above them.
static bool areAlikeInHeight(double elevation, double drawn)
{
    return !hasHeight(elevation) || !hasHeight(drawn) || std::abs(drawn - elevation) < roundingOf(elevation);
}

/// Infinitely far where the drawing has nothing there.
static double apartInHeight(double elevation, std::optional<double> drawn)
{
    return !drawn ? HUGE_VAL : areAlikeInHeight(elevation, *drawn) ? 0 : std::abs(*drawn - elevation);
}

QStringList BackgroundLayers::drawingsWith(const HeightIn &heightIn, double height) const
{
    const auto apart = [&](const DrawnDesign &drawing) { return apartInHeight(height, heightIn(drawing)); };
    double least = std::numeric_limits<double>::max(); // of those that have heights
    QStringList found = drawingsWith([&](const DrawnDesign &drawing) {
        const auto its = heightIn(drawing);
        if (its && hasHeight(*its))
            least = std::min(least, apartInHeight(height, its));
        return its.has_value();
    });
    if (found.size() < 2)
        return found;
    const QStringList nearest = drawingsWith([&](const DrawnDesign &drawing) { return apart(drawing) <= least; });
    const QStringList others = otherFloors(nearest, heightIn, height);
    found.removeIf([&](const QString &origin) { return others.contains(origin); });
    return found;
}

QStringList BackgroundLayers::otherFloors(const QStringList &drawings, const HeightIn &heightIn, double height) const
{
    const double storey = besideInNextVersion(m_project.job().units);
    QStringList others = keptBeside(drawings) + drawingsWith([&](const DrawnDesign &drawing) {
        const double apart = apartInHeight(height, heightIn(drawing));
        return apart > storey && apart < HUGE_VAL;
    });
    others.removeIf([&drawings](const QString &origin) { return drawings.contains(origin); });
    return others;
}

QStringList BackgroundLayers::keptBeside(const QStringList &drawings) const
{
    QStringList kept;
    for (const RecTree &each : m_layers) {
        if (drawings.contains(each.origin()))
            kept << each.keptBeside;
        else if (std::ranges::any_of(each.keptBeside, [&](const QString &other) { return drawings.contains(other); }))
            kept << each.origin();
    }
    return kept;
}

const DrawnDesign *BackgroundLayers::drawingsTelling(
    const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level) const
{
    return drawingsTelling(level.drawings, heightOf(piece, layer, level), piece.front().z);
}

const DrawnDesign *BackgroundLayers::drawingsTelling(const DrawnCorner &corner) const
{
    return drawingsTelling(corner.level.drawings, heightOf(corner), corner.z);
}

const DrawnDesign *BackgroundLayers::drawingsTelling(
    const QStringList &drawings, const HeightIn &heightIn, double height) const
{
    const auto isThere = [this](const QString &origin) {
        return std::ranges::any_of(
            m_layers, [&](const RecTree &each) { return each.kind == RecTree::DxfFile && each.origin() == origin; });
    };
    const bool isOwnThere = !drawings.isEmpty() && std::ranges::all_of(drawings, isThere);
    const QStringList own = isOwnThere ? drawings : drawings + drawingsWith(heightIn, height);
    const QStringList others = otherFloors(own, heightIn, height);
    QStringList files;
    bool isAll = true;
    for (const RecTree &each : m_layers) {
        if (each.kind != RecTree::DxfFile)
            continue;
        if (others.contains(each.origin()))
            isAll = false;
        else
            files << each.file;
    }
    return own.isEmpty() || isAll ? nullptr : &designOf(files);
}

const DrawnDesign &BackgroundLayers::designOf(const QStringList &files) const
{
    if (const auto known = m_versions.find(files); known != m_versions.end())
        return known->second;
    std::vector<DXFObjectQM *> layers;
    for (const QString &file : files)
        std::ranges::copy(m_dxfLayers->layersOf(file), std::back_inserter(layers));
    if (layers.size() == m_dxfLayers->list().list().size()) // mostly there is no other
        return drawings();
    return m_versions.emplace(files, designOf(DrawnLines(std::move(layers)))).first->second;
}

const DrawnDesign *BackgroundLayers::versionsOf(const QString &origin) const
{
    const bool isListed = std::ranges::any_of(m_layers, [&](const RecTree &each) { return each.origin() == origin; });
    QStringList files;
    for (const RecTree &each : m_layers)
        if (each.kind == RecTree::DxfFile && (isListed ? each.origin() : each.name) == origin
            && !m_dxfLayers->layersOf(each.file).empty())
            files << each.file;
    return files.isEmpty() ? nullptr : &designOf(files);
}

const DrawnDesign *BackgroundLayers::drawingWithout(
    const QStringList &drawings, const HasIt &hasIt, const HasIt &hasBeside) const
{
    bool isDeleted = false;
    for (const QString &origin : drawings) {
        const DrawnDesign *drawing = versionsOf(origin);
        if (drawing && !hasIt(*drawing))
            return drawing;
        isDeleted |= !drawing;
    }
    const QStringList next = isDeleted
        ? drawingsWith([&](const DrawnDesign &drawing) { return hasBeside(drawing) && !hasIt(drawing); })
        : QStringList();
    return next.isEmpty() ? nullptr : versionsOf(next.front());
}

const DrawnDesign *BackgroundLayers::drawingWithout(
    const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level) const
{
    return drawingWithout(
        level.drawings, [&](const DrawnDesign &drawing) { return hasPiece(drawing, piece, layer, level); },
        [&](const DrawnDesign &drawing) { return drawing.hasBeside(piece, layer); });
}

const DrawnDesign *BackgroundLayers::drawingWithout(const DrawnCorner &corner) const
{
    return drawingWithout(
        corner.level.drawings, [&](const DrawnDesign &drawing) { return drawing.present(corner).has_value(); },
        [&](const DrawnDesign &drawing) { return drawing.hasBeside({corner}, corner.layer); });
}

DrawnLines BackgroundLayers::linesOf(const RecTree &drawing) const
{
    return DrawnLines(m_dxfLayers->layersOf(drawing.file));
}

std::vector<DrawingSize> BackgroundLayers::drawingSizes() const
{
    std::vector<DrawingSize> sizes;
    for (const RecTree &layer : m_layers)
        if (layer.kind == RecTree::DxfFile)
            sizes.push_back(linesOf(layer).corners().size());
    return sizes;
}

QHash<QString, DrawnCorner> BackgroundLayers::pointsOn(const DrawnDesign &drawn) const
{
    QHash<QString, DrawnCorner> found;
    for (const CgPoint *point : m_project.points().collection()->points()) {
        if (!mayBeOfDesign(point->getRole()))
            continue;
        const PntXYZ place{point->getEasting(), point->getNorthing(), point->getElevation()};
        if (const auto corner = drawn.givenAs(place, point->getCode()); corner && areAlikeInHeight(place.z, corner->z))
            found.insert(point->getName(), *corner);
    }
    return found;
}

QHash<QString, DrawnCorner> BackgroundLayers::pointsFrom(const DrawnDesign &drawn) const
{
    QHash<QString, DrawnCorner> found = pointsOn(drawn);
    QHash<QString, DesignNote> designs;
    if (readDesigns(m_project.points(), designs) || designs.isEmpty())
        return found;
    keepAsTaken(found, designs);
    const DrawnDesign all = this->drawn();
    for (const auto &[name, design] : designs.asKeyValueRange()) {
        const auto recipe = CornerRecipe::read(design.recipe);
        auto corner = recipe ? drawn.present(recipe->corner) : std::nullopt;
        if (corner)
            corner->level.drawings = recipe->corner.level.drawings;
        const Pnt point = m_project.points().pointRecord(name).value_or(Pnt());
        const auto given = corner ? drawn.givenAs(point) : std::nullopt;
        const bool isThere = given && dist(*given, *corner) < sameCorner;
        if (isThere || (corner && !all.givenAs(point)))
            found.insert(name,
                {recipe->corner, corner->layer, corner->isOnStraight, corner->level}); // the point's is its height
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
    RawRecords records = m_project.points().raw().records();
    qsizetype taken = 0;
    for (const CgPoint *point : points) {
        const PntXYZ place{point->getEasting(), point->getNorthing(), point->getElevation()};
        const DesignNote before = designs.value(point->getName());
        const auto former = CornerRecipe::read(before.recipe);
        const QString layer = former ? former->corner.layer : storedFrom;
        auto corner = drawings().givenAs(
            place, layer.isEmpty() ? point->getCode() : layer, former ? former->corner.level : DrawnLevel());
        const bool isTaken = corner && (layer.isEmpty() || drawings().present(DrawnCorner{*corner, layer}))
            && (former || !storedFrom.isEmpty() || areAlikeInHeight(place.z, corner->z));
        if (!isTaken || ++taken > mostTakenByHand)
            continue;
        corner->level.drawings = drawingsWith(heightOf(*corner), corner->z);
        const CornerRecipe recipe = former ? former->onNext(*corner, before.place, place) : CornerRecipe{*corner};
        records.WriteComment(DesignNote{point->getName(), place, recipe.text()}.comment());
    }
    return taken == 0 || taken > mostTakenByHand ? std::nullopt : m_project.points().raw().Append(records);
}

/// Those that stay where the version before had their corners have this in their records, so that they are named
/// whenever that counts.
std::optional<Failure> BackgroundLayers::notePointsLeft(
    const QHash<QString, DrawnCorner> &cornersBefore, const std::optional<DrawingSize> &gone)
{
    if (cornersBefore.isEmpty() || (gone && cornersBefore.size() > mostTakenByHand))
        return std::nullopt;
    const DrawnDesign present = drawn();
    RawRecords records = m_project.points().raw().records();
    for (const auto &[name, corner] : cornersBefore.asKeyValueRange()) {
        const auto point = m_project.points().pointRecord(name);
        const auto now = present.present(corner);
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

/// The new one may show more, but a plan of the whole site is no version of a part.
static bool mayBeNextOf(const DrawnCorners &before, const DrawnCorners &present, double metre)
{
    constexpr double most = 0.75, atLeast = 0.5;
    if (before.shareNear(present, metre) >= most && present.shareNear(before, metre) >= atLeast)
        return true;
    const std::size_t shared = present.countOnLayersOf(before, metre, farthestMoved * metre);
    return shared > 0 && 2 * shared >= present.count();
}

/// The more, the more corners each has in the other's places or near them.
static double likenessOf(const DrawnCorners &one, const DrawnCorners &other, double metre)
{
    double likeness = 0;
    for (const double reach : {metre, sameCorner})
        likeness += one.shareNear(other, reach) + other.shareNear(one, reach);
    return likeness;
}

/// Of a file's name, without their order. A date is one.
static QSet<QString> wordsOf(const QString &name)
{
    static const QRegularExpression word(QStringLiteral("\\d+([-._]\\d+)*|\\p{L}+"));
    QSet<QString> words;
    for (const QRegularExpressionMatch &found : word.globalMatch(name.toLower()))
        words.insert(found.captured());
    return words;
}

/// Offices write the version into the name. The floors of a house have the same lines, so of several that on about the
/// same height is likely. Where they have no heights, the names tell, and then the lines: a revision may have changed
/// all floors alike, so that the new one is more like another floor's.
std::vector<RecTree *> BackgroundLayers::formersOf(const RecTree &drawing)
{
    if (drawing.kind != RecTree::DxfFile)
        return {};
    const double metre = besideInNextVersion(m_project.job().units);
    const DrawnLines present = linesOf(drawing);
    const double height = present.corners().size().middle.z;
    const QSet<QString> words = wordsOf(drawing.name);
    using Unlikely = std::tuple<bool, bool, qsizetype, double, double>;
    std::vector<std::pair<Unlikely, RecTree *>> found;
    for (RecTree &each : m_layers) {
        if (&each == &drawing)
            break; // others came later
        if (each.kind != RecTree::DxfFile)
            continue;
        const DrawnLines before = linesOf(each);
        const bool isNamesake = each.name.compare(drawing.name, Qt::CaseInsensitive) == 0;
        if (!isNamesake && !mayBeNextOf(before.corners(), present.corners(), metre)
            && !present.hasLinesOf(before, metre, farthestMoved * metre))
            continue;
        const double apart = std::abs(before.corners().size().middle.z - height);
        const qsizetype sharedWords = (wordsOf(each.origin()) & words).size();
        const double likeness = likenessOf(before.corners(), present.corners(), metre);
        found.emplace_back(Unlikely(!isNamesake, apart > metre, -sharedWords, -likeness, apart), &each);
    }
    std::ranges::stable_sort(found, {}, &std::pair<Unlikely, RecTree *>::first);
    const auto drawings = found | std::views::values;
    return {drawings.begin(), drawings.end()};
}

QStringList BackgroundLayers::pointsLeftBy(const RecTree &drawing, const RecTree &earlier) const
{
    const DrawnDesign present = designOf(linesOf(drawing));
    QStringList left;
    for (const auto &[name, corner] : pointsFrom(designOf(linesOf(earlier))).asKeyValueRange()) {
        if (!present.present(corner))
            left << name;
    }
    sortNames(left);
    return left;
}

/// What the new version hides itself stays hidden, unless the surveyor had it shown though the former one hid it, too.
void BackgroundLayers::takeShown(RecTree &drawing, const RecTree &earlier)
{
    QSet<QString> hidden, shown;
    for (const DXFObjectQM *layer : m_dxfLayers->layersOf(drawing.file))
        if (layer->isHiddenByDrawing())
            hidden.insert(layer->getName());
    for (const DXFObjectQM *layer : m_dxfLayers->layersOf(earlier.file))
        if (layer->isHiddenByDrawing() && layer->hasBits(Object::visible))
            shown.insert(layer->getName());
    drawing.takeState(earlier.state());
    for (RecTree &layer : drawing.children)
        layer.isVisible = layer.isVisible && (!hidden.contains(layer.name) || shown.contains(layer.name));
}

/// The architect may send only the house again, of which the first drawing had all the site. That has to stay for the
/// rest.
void BackgroundLayers::tellRevisedPart(const RecTree &drawing) const
{
    if (drawing.kind != RecTree::DxfFile)
        return;
    const double metre = besideInNextVersion(m_project.job().units);
    const DrawnLines present = linesOf(drawing);
    const auto hasFormerPart = [&](const RecTree &each) {
        if (&each == &drawing || each.kind != RecTree::DxfFile)
            return false;
        const DrawnLines before = linesOf(each);
        return before.corners().countOnLayersOf(present.corners(), metre, farthestMoved * metre) > 0
            && present.corners().shareNear(before.corners(), sameCorner) < 1;
    };
    const auto whole = std::ranges::find_if(m_layers, hasFormerPart);
    if (whole == m_layers.end())
        return;
    const DrawnDesign before = designOf(linesOf(*whole)), now = designOf(present);
    const auto hasLostLine = [&](const std::vector<PntXYZ> &piece, const PntXYZ &place, const QString &layer) {
        return std::ranges::count(drawing.children, layer, &RecTree::name) > 0 && !before.present(piece, layer).empty()
            && now.present(piece, layer).empty() && now.lengthened(piece, place, layer).empty();
    };
    QString told = CLoadStr(text::DxfPartRevised).arg(drawing.name, whole->name);
    if (const QStringList stakes = findStakes(hasLostLine); !stakes.isEmpty())
        told += QStringLiteral("\n\n") + CLoadStr(text::DxfPartStakes).arg(drawing.name, shortList(stakes));
    m_questions.tell(CLoadStr(text::LayersTitle), told);
}

/// Two versions of a drawing, one over the other, would leave it to the finger which of them is staked.
bool BackgroundLayers::replaceEarlier(RecTree &drawing)
{
    const std::vector<RecTree *> formers = formersOf(drawing);
    if (formers.empty()) {
        tellRevisedPart(drawing);
        return false;
    }
    RecTree *earlier = formers.front();
    const bool isNamesake = earlier->name.compare(drawing.name, Qt::CaseInsensitive) == 0;
    const QStringList left = pointsLeftBy(drawing, *earlier);
    QString question = isNamesake ? CLoadStr(text::DxfReplaceEarlier).arg(drawing.name)
                                  : CLoadStr(text::DxfReplaceFormer).arg(drawing.name, earlier->name);
    question += QStringLiteral("\n\n")
        + (left.isEmpty() ? CLoadStr(text::DxfPointsStay) : CLoadStr(text::DxfPointsLeft).arg(shortList(left)));
    if (!m_questions.askToDo(CLoadStr(text::LayersTitle), question, {text::AnswerReplace, text::AnswerKeepBoth})) {
        for (const RecTree *each : formers) {
            drawing.keptBeside << each->origin();
            if (each->origin() == drawing.origin()) // in another folder
                drawing.replaced = drawing.file;
        }
        drawing.keptBeside.removeDuplicates();
        return false;
    }
    takeShown(drawing, *earlier);
    if (drawing.name != earlier->origin())
        drawing.replaced = earlier->origin();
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
    ExchangeOutcome outcome = m_dxfLayers->ImportDxf(layer.file, progress, factorOf, layer.axes);
    forgetDrawn();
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
    forgetDrawn();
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
    const auto cornersBefore = layer.kind == RecTree::Picture ? QHash<QString, DrawnCorner>() : pointsFrom(drawn());
    const DrawingSize size = layer.kind == RecTree::DxfFile ? linesOf(layer).corners().size() : DrawingSize();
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

void BackgroundLayers::show(const RecTree &layer)
{
    scene::Scene &map = m_model.scene();
    if (layer.kind == RecTree::Picture) {
        map.attributes(layer.segment).isHidden = !layer.isVisible;
        map.attributes(layer.segment).faceColour = QColor(0, 0, 0, layer.percent * 255 / 100);
    }
    if (layer.kind == RecTree::DxfFile) {
        m_dxfLayers->SetTextVisible(layer.file, layer.textOn);
        forgetDrawn();
    }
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
