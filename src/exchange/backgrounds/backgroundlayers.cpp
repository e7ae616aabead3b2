#include "exchange/backgrounds/backgroundlayers.h"

#include "drawing/ndcmodel.h"
#include "exchange/backgrounds/designlayer.h"
#include "exchange/backgrounds/picturefile.h"
#include "exchange/backgrounds/worldfile.h"
#include "exchange/companionfile.h"
#include "exchange/contents.h"
#include "exchange/dxf/dxfcollectionqm.h"
#include "exchange/dxf/dxfdrawing.h"
#include "exchange/fileunit.h"
#include "exchange/systemnamedinfile.h"
#include "job/jobstate.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "text_answers.h"
#include "text_exchange.h"

#include <QFileInfo>

namespace {

// The layer of the project's points in the settings; the same in every language.
const QString databaseEntry = QStringLiteral("Database");
constexpr const char *collectionNames[] = {"Points", "Chains", "Alignments", "Parcels"}; // by DesignLayer::Collection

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

/// Returns whether the file is in the folder or below it, after following symbolic links.
bool isInside(const QString &folder, const QString &file)
{
    return QFileInfo(file).canonicalFilePath().startsWith(QFileInfo(folder).canonicalFilePath() + u'/');
}

void scale(scene::Scene &map, scene::Key segment, double factor)
{
    for (const scene::Key item : map.items(segment)) {
        const auto before = map.points(item);
        std::vector<scene::Point> points(before.begin(), before.end());
        for (scene::Point &point : points)
            point = point * factor;
        map.setPoints(item, points);
    }
    for (const scene::Key child : map.children(segment))
        scale(map, child, factor);
}

void sortByName(std::vector<RecTree> &nodes)
{
    std::ranges::stable_sort(
        nodes, [](const RecTree &a, const RecTree &b) { return a.name.compare(b.name, Qt::CaseInsensitive) < 0; });
}

} // namespace

BackgroundLayers::BackgroundLayers(
    CQuillmarkDoc &project, ProjectCoding &coding, NDCModel &model, JobQuestions &questions)
    : m_project(project),
      m_coding(coding),
      m_model(model),
      m_questions(questions)
{
    m_project.addPart(this);
}

BackgroundLayers::~BackgroundLayers()
{
    m_project.OnCloseDocument();
    m_project.removePart(this);
}

// Opening and closing

/// Converts what is drawn from a file in a unit of its own. The numbers of other files count as they are, like those of
/// the project's points.
void BackgroundLayers::basisChanged()
{
    const CSurveyUtility &units = m_project.job().units;
    const int before = std::exchange(m_lengthUnit, CSurveyUtility::GetUnitCode(units.GetDistanceUnits()));
    const double factor = units.ConvertDistance(1, before, unit::Display);
    if (before == m_lengthUnit)
        return;
    for (RecTree &layer : m_layers) {
        if (!layer.hasOwnUnit())
            continue;
        for (const RecTree &child : layer.children)
            scale(m_model.scene(), child.segment, factor);
        scale(m_model.scene(), layer.segment, factor);
        layer.topLeft = layer.topLeft * factor;
        layer.bottomRight = layer.bottomRight * factor;
    }
    emit changed();
}

std::optional<Failure> BackgroundLayers::open(CQuillmarkDoc &project)
{
    m_lengthUnit = CSurveyUtility::GetUnitCode(project.job().units.GetDistanceUnits());
    m_dxfLayers = std::make_unique<DXFCollectionQM>(&project.design());
    m_design = std::make_unique<DesignLayer>(project, m_model, m_questions);
    m_design->draw();
    m_layers.push_back({RecTree::Database, databaseEntry, databaseEntry});
    listDesign();
    QStringList failures;
    for (const ProjectLayer &stored : std::vector(project.settings().layers)) {
        if (isDesignFromElsewhere(stored.file)) {
            failures << CLoadStr(text::DesignFromElsewhere).arg(stored.file);
            std::erase_if(project.settings().layers, [&](const auto &each) { return each.file == stored.file; });
        } else {
            failures << AddLayerFile(stored.file, stored.state);
        }
    }
    failures.removeAll(QString());
    showAll();
    return failures.isEmpty() ? std::nullopt : std::optional(Failure{failures.join(u"\n\n")});
}

/// Returns whether this is a design outside the project that has not been imported yet. Settings that somebody else
/// wrote could name any file on this device, and importing would copy it into the project.
bool BackgroundLayers::isDesignFromElsewhere(const QString &path) const
{
    const auto layer = layerFor(path);
    return layer && layer->kind == RecTree::LandXmlFile && !m_design->hasImportedFile() && QFileInfo::exists(path)
        && !isInside(m_project.place().folder, path);
}

/// Adds an imported design to the settings if it is missing there. The power may have failed during the import, before
/// its file was entered.
void BackgroundLayers::listDesign()
{
    std::vector<ProjectLayer> &listed = m_project.settings().layers;
    const auto isDesign = [](const ProjectLayer &stored) {
        const auto layer = layerFor(stored.file);
        return layer && layer->kind == RecTree::LandXmlFile;
    };
    if (m_design->hasImportedFile() && std::ranges::none_of(listed, isDesign))
        listed.push_back({m_design->source(), {}});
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
    if (!layer || isThere(*layer))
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
    // The map styles of codes outlive the project, so hidden codes must be shown again.
    for (RecTree &layer : m_layers) {
        if (layer.kind == RecTree::Database) {
            layer.show(true);
            show(layer);
        }
        m_model.scene().remove(layer.segment);
    }
    m_layers.clear();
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

bool BackgroundLayers::isThere(const RecTree &layer) const
{
    return std::ranges::any_of(m_layers, [&](const RecTree &other) {
        return other.file == layer.file
            || (QFileInfo::exists(layer.file) && QFileInfo(other.file) == QFileInfo(layer.file));
    });
}

ExchangeOutcome BackgroundLayers::add(const QString &path, const PercentCallback &progress)
{
    auto layer = layerFor(path);
    if (!layer)
        return ExchangeOutcome::failed(path + QStringLiteral("\r\n\r\n") + CLoadStr(text::LayerUnknownKind));
    for (const RecTree &other : m_layers) {
        if (other.kind == layer->kind && layer->kind != RecTree::DxfFile)
            return ExchangeOutcome::failed(
                CLoadStr(layer->kind == RecTree::Picture ? text::LayerOnePicture : text::LayerOneLandXml)
                    .arg(other.name));
    }
    if (isThere(*layer))
        return ExchangeOutcome::failed(CLoadStr(text::LayerIsThere).arg(layer->name));
    ExchangeOutcome outcome = load(*layer, std::nullopt, progress);
    if (!outcome.isDone())
        return outcome;
    m_layers.push_back(std::move(*layer));
    outcome.addToFirstRemark(systemNamedInFile(path));
    apply();
    return outcome;
}

ExchangeOutcome BackgroundLayers::changeUnit(RecTree &drawing, int lengthUnit, const PercentCallback &progress)
{
    const bool isOfProject = lengthUnit == CSurveyUtility::GetUnitCode(m_project.job().units.GetDistanceUnits());
    RecTree changed = drawing;
    changed.lengthUnit = isOfProject ? int(unit::Display) : lengthUnit;
    const QString state = changed.state();
    changed.children.clear();
    ExchangeOutcome outcome = load(changed, state, progress);
    if (!outcome.isDone())
        return outcome;
    drawing = std::move(changed);
    apply();
    return outcome;
}

ExchangeOutcome BackgroundLayers::load(
    RecTree &layer, const std::optional<QString> &state, const PercentCallback &progress)
{
    // Reading needs the unit from the state. The children get their states below, once they exist.
    layer.takeState(state.value_or(QString()));
    if (layer.kind == RecTree::Picture)
        return loadPicture(layer, progress);
    constexpr qint64 memoryForAByte = 2, kilobyte = 1024, reserveKilobytes = 10240;
    if (!hasMemoryFor(memoryForAByte * QFileInfo(layer.file).size() / kilobyte + reserveKilobytes, !state))
        return state ? ExchangeOutcome::failed(CLoadStr(text::LayerTooLarge).arg(layer.name))
                     : ExchangeOutcome::cancelled();
    const ExchangeOutcome outcome
        = layer.kind == RecTree::DxfFile ? loadDxf(layer, progress) : loadLandXml(layer, !state, progress);
    layer.takeState(state.value_or(QString()));
    return outcome;
}

static QString nameOf(int lengthUnit)
{
    const auto names = unitsOfDrawings();
    return std::ranges::find(names, lengthUnit, &std::pair<int, QString>::first)->second;
}

/// Reads a drawing. Its numbers count as they are, even if the file states another unit, because many programs write a
/// unit without being asked. The surveyor can choose another unit.
ExchangeOutcome BackgroundLayers::loadDxf(RecTree &layer, const PercentCallback &progress)
{
    const CSurveyUtility &units = m_project.job().units;
    const int own = CSurveyUtility::GetUnitCode(units.GetDistanceUnits());
    int stated = unit::Display, objects = 0;
    const auto factorOf = [&](const DxfDrawing &drawing) {
        stated = drawing.lengthUnit;
        objects = int(std::ranges::count(drawing.shapes, false, &DxfDrawing::Shape::continuesPrevious));
        return units.ConvertDistance(1, layer.lengthUnit, unit::Display);
    };
    ExchangeOutcome outcome = m_dxfLayers->ImportDxf(layer.file, progress, factorOf);
    if (outcome.isDone())
        outcome.remarks.prepend(contentsText(m_project.job(), {{text::DxfObjects, objects}}));
    if (layer.lengthUnit == unit::Display && stated != unit::Display && stated != own)
        outcome.remark(
            CLoadStr(text::FileUnitNotTaken).arg(nameOf(stated), nameOf(own)) + u' ' + CLoadStr(text::DxfOtherUnit));
    for (const DXFObjectQM *read : m_dxfLayers->layersOf(layer.file))
        layer.children.push_back({.kind = RecTree::DxfLayer,
            .name = read->getName(),
            .isVisible = read->hasBits(Object::visible),
            .segment = read->segmentKey()});
    sortByName(layer.children);
    return outcome;
}

ExchangeOutcome BackgroundLayers::loadLandXml(RecTree &layer, bool isNew, const PercentCallback &progress)
{
    // Settings of older projects may name a design that was never imported.
    const ExchangeOutcome outcome
        = isNew || !m_design->hasImportedFile() ? m_design->importFile(layer.file, isNew, progress) : ExchangeOutcome();
    if (outcome.isDone())
        for (const char *name : collectionNames)
            layer.children.push_back({RecTree::LandXmlCollection, QLatin1String(name)});
    return outcome;
}

ExchangeOutcome BackgroundLayers::loadPicture(RecTree &layer, const PercentCallback &progress)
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
    const auto factors = factorsOfFile(m_project.job().units, layer.file, layer.worldFileUnit);
    if (const auto failure = std::get_if<Failure>(&factors))
        return ExchangeOutcome::failed(*failure);
    const auto &[factor, heightFactor, lengthUnit] = std::get<NumberFactors>(factors);
    QImage picture;
    if (const ExchangeOutcome outcome = readPicture(layer.file, picture, progress); !outcome.isDone())
        return outcome;

    const auto corners = world->corners(picture.size(), factor);
    layer.pixels = picture.size();
    layer.topLeft = corners[0];
    layer.bottomRight = corners[2];
    scene::Scene &map = m_model.scene();
    layer.segment = map.segment(map.segment(m_model.ModelKey(), QStringLiteral("orthophoto")));
    map.attributes(layer.segment).setSelectable(scene::Everything, false);
    map.insertPicture(layer.segment, corners, picture);
    ExchangeOutcome outcome{.remarks = {contentsText(m_project.job(), {{text::ExchangePictures, 1}})}};
    if (!lengthUnit.isEmpty())
        outcome.addToFirstRemark(CLoadStr(text::ShapeConvertedFrom).arg(lengthUnit));
    return outcome;
}

/// Removes the layer from the map and, if it is a design, from the project.
std::optional<Failure> BackgroundLayers::unloadLayer(const RecTree &layer)
{
    if (layer.kind == RecTree::LandXmlFile) {
        if (auto failure = m_design->remove())
            return failure;
        // Without the layer, the surveyor could not show the project's own alignments again.
        for (std::size_t i = 0; i < std::size(collectionNames); ++i)
            m_design->setShown(DesignLayer::Collection(i), true);
    }
    m_dxfLayers->removeFile(layer.file);
    m_model.scene().remove(layer.segment);
    return std::nullopt;
}

bool BackgroundLayers::remove(const RecTree &layer)
{
    const QString title = CLoadStr(text::LayersTitle);
    if (layer.kind == RecTree::LandXmlFile) {
        const QStringList staying = m_design->namesOfFieldWork();
        const QString question = CLoadStr(text::DesignDeleteQuestion).arg(layer.name)
            + (staying.isEmpty() ? QString() : u' ' + CLoadStr(text::DesignPartsStay).arg(shortList(staying)));
        if (!m_questions.confirmAction(title, question, {text::AnswerDelete, text::AnswerKeep, true}))
            return false;
    }
    if (const auto failure = unloadLayer(layer)) {
        m_questions.tell(title, failure->text);
        return false;
    }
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
