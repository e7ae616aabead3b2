#include "survey/roads/ui/alignsettings.h"

#include "document/lxdocqm.h"
#include "document/roads/listname.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "shell/ui/subjects/settingstools.h"
#include "shell/ui/workbench.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/roadsketch.h"
#include "survey/roads/ui/aligneditor.h"
#include "survey/roads/ui/profileeditor.h"
#include "survey/roads/ui/templatetool.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_road_staking.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "units/surveyutility.h"

using enum PropertyGrid::Kind;

namespace {

QString sourceText(ElevationSource source)
{
    constexpr int texts[]
        = {text::RoadFromProfile, text::RoadFromTemplate, text::RoadFromSections, text::RoadFromSurface};
    return CLoadStr(texts[int(source)]);
}

} // namespace

CAlignSettings::CAlignSettings(Workbench &bench, ProjectRoads &roads, AlignmentQM &road, bool offersStaking)
    : PropertyPage(bench, CLoadStr(text::RoadTitle).arg(road.getName()), QStringLiteral("road_settings.htm")),
      m_roads(roads),
      m_road(road)
{
    SetOkButton(CLoadStr(text::RoadSaveButton));
    if (offersStaking) {
        SetHeaderStyle(OkExtraCancel);
        SetExtraButton(CLoadStr(text::RoadStakeButton), QStringLiteral("stake"));
    }
    addAction(text::RoadCentreLineButton, [this] { editCentreLine(); });
    addAction(text::RoadProfileButton, [this] { editProfile(); });
    addAction(text::RoadTemplateButton, [this] { editTemplate(); });
    addAction(text::RoadSurfacesButton, [this] { showSurfaces(); });
    addAction(text::RoadSettingsButton, [this] { ShowSettingsDlg(m_bench, SettingsPage::AlignmentStaking); });
    // An existing road is usually opened to be staked, so its choices come first.
    if (road.ElementAt(0)) {
        addChoiceRows();
        addStartRows();
    } else {
        addStartRows();
        addChoiceRows();
    }
}

int CAlignSettings::Open()
{
    LoadAlignment();
    return DoModal();
}

void CAlignSettings::LoadAlignment()
{
    m_draft = std::make_unique<RoadDraft>(m_road);
    m_start = m_draft->start();
    m_choices = m_roads.choicesOf(m_road);
    refresh();
}

// The rows

void CAlignSettings::setStart(const PntXYZ &place, const QString &pointName)
{
    m_start = place;
    if (crds_xyDefined(place))
        m_draft->setStart(place, pointName);
}

void CAlignSettings::addStartRows()
{
    const auto canMove = [this] { return m_draft->canMoveStart(); };
    const auto setPoint = [this](const QString &name) {
        const auto point = m_bench.points.pointRecord(name);
        if (point || name.isEmpty())
            setStart(point ? PntXYZ{point->x, point->y} : m_start, point ? point->name : name);
        return point || name.isEmpty();
    };
    grid().add({text::RoadStartStation, Station, [this] { return m_draft->road().getStaStart(); },
        [this](double station) { m_draft->setStartStation(station); }});
    grid().addPoint(
        text::RoadStartPoint, [this] { return m_draft->startName(); }, setPoint, canMove);
    grid().add(PropertyGrid::Place{text::RoadStartNorthing, text::RoadStartEasting, [this] { return m_start; },
        [this](const PntXYZ &place) { setStart(place, {}); }, canMove});
    grid().add({text::RoadLength, Size, [this] { return length(); }});
}

void CAlignSettings::addChoiceRows()
{
    const auto offered = [this] {
        QStringList texts;
        for (const ElevationSource source : allSources)
            if (source == ElevationSource::Profile || source == ElevationSource::Surface
                || !m_roads.namesFor(m_road, source).isEmpty())
                texts << sourceText(source);
        return texts;
    };
    grid().addChoice(
        text::RoadElevationsFrom, offered, [this] { return sourceText(m_choices.source); },
        [this](const QString &text) {
            m_choices.source = *std::ranges::find(allSources, text, sourceText);
            proposeSurface();
        });

    const auto add = [this](int caption, QString &chosen, const QList<ElevationSource> &sources,
                         const std::function<QStringList()> &names, const QString &none = {}) {
        grid().addChoice(
            caption, names, [&chosen] { return chosen; },
            [&chosen, none](const QString &name) { chosen = name == none ? QString() : name; },
            [this, names, sources] { return sources.contains(m_choices.source) && !names().isEmpty(); });
    };
    // offered if the chosen profile was deleted and there is no other
    const QString none = CLoadStr(text::RoadStakeNoProfile);
    const auto profiles = [this, none] {
        const QStringList names = m_roads.namesFor(m_road, ElevationSource::Profile);
        return names.isEmpty() && !m_choices.profile.isEmpty() ? QStringList(none) : names;
    };
    add(text::RoadProfileButton, m_choices.profile, {ElevationSource::Profile, ElevationSource::Template}, profiles,
        none);
    add(text::RoadTemplateButton, m_choices.roadTemplate, {ElevationSource::Template},
        [this] { return m_roads.namesFor(m_road, ElevationSource::Template); });
    add(text::RoadFromSections, m_choices.sectionSurface, {ElevationSource::CrossSections},
        [this] { return m_roads.namesFor(m_road, ElevationSource::CrossSections); });
    add(text::RoadFromSurface, m_choices.surface, {ElevationSource::Surface}, [this] { return surfaceNames(); });
}

/// Returns the surfaces that are switched on, and the chosen one as long as the project has it.
QStringList CAlignSettings::surfaceNames() const
{
    const ProjectSurfaces &surfaces = *surfacesOf(m_bench);
    QStringList names = surfaces.names();
    if (surfaces.find(m_choices.surface) && !names.contains(m_choices.surface))
        names << m_choices.surface;
    return names;
}

/// Chooses a surface if the surveyor wants elevations from one and has none, so that the page shows which one is used.
void CAlignSettings::proposeSurface()
{
    if (m_choices.source != ElevationSource::Surface || surfaceNames().contains(m_choices.surface))
        return;
    const QString selected = surfacesOf(m_bench)->selected();
    m_choices.surface = selected.isEmpty() ? surfaceNames().value(0) : selected;
}

/// Returns the length of the road. If only its corners are given, this is the length in its file.
double CAlignSettings::length() const
{
    return m_road.ElementAt(0) ? m_road.geometry().length() : std::fmax(m_road.getLength(), 0);
}

bool CAlignSettings::hasElevations() const
{
    return m_choices.source == ElevationSource::Surface ? surfaceNames().contains(m_choices.surface)
                                                        : m_roads.missingChoiceOf(m_road, m_choices).isEmpty();
}

bool CAlignSettings::canStake() const { return m_road.geometry().length() > 0 && hasElevations(); }

void CAlignSettings::draw()
{
    extraButton()->setEnabled(canStake());
    // Staking comes before saving, since it also stores the changes.
    CBtn *next = !m_road.ElementAt(0)              ? m_actions.first()
        : canStake() && !extraButton()->isHidden() ? extraButton()
                                                   : okButton();
    setPrimaryButton(next);
    if (m_actions.contains(qobject_cast<CBtn *>(focusWidget()))) // back from an editor
        next->setFocus();
    const scene::Key segment = newDrawing();
    scene::Box box = sketchCentreLine(m_bench.model, segment, m_draft->centreLine());
    sketchMark(m_bench.model, segment, m_start, scene::Colour::Accent);
    if (crds_xyDefined(m_start))
        box.add(scene::Point{m_start.x, m_start.y, 0});
    fitPlan(box);
}

QString CAlignSettings::problem() const
{
    return isDefined(m_start.x) != isDefined(m_start.y) ? CLoadStr(text::RoadStartHalfGiven) : QString();
}

QString CAlignSettings::note() const
{
    if (!m_road.ElementAt(0) && length() > 0)
        return CLoadStr(text::RoadHasOnlyCorners);
    if (!m_road.ElementAt(0))
        return CLoadStr(crds_xyDefined(m_start) ? text::RoadNeedsCentreLine : text::RoadNeedsStart);
    const auto hasStations = [this](ElevationSource source) { return !m_roads.namesFor(m_road, source).isEmpty(); };
    if (m_draft->road().getStaStart() != m_road.stations().distanceToInternal(0)
        && std::ranges::any_of(allSources, hasStations))
        return CLoadStr(text::RoadKeepsStations);
    if (hasElevations())
        return {};
    return CLoadStr(m_choices.source == ElevationSource::Surface ? text::RoadNeedsSurface : text::RoadNeedsChoice);
}

// Storing, and the editors

bool CAlignSettings::apply()
{
    if (!isUsable())
        return false;
    if (m_draft->isChanged() && !succeeds(m_roads.store(m_road, *m_draft)))
        return false;
    const bool isChosen = succeeds(m_roads.choose(m_road, m_choices)); // also stores choices that were only proposed
    LoadAlignment();
    return isChosen;
}

void CAlignSettings::editCentreLine()
{
    if (!apply())
        return;
    if (!crds_xyDefined(m_start) && !m_road.ElementAt(0))
        return tell(CLoadStr(text::RoadNeedsStart));
    CAlignEditor(m_bench, m_roads, m_road).OpenAlignment();
    LoadAlignment();
}

std::optional<bool> CAlignSettings::chooseEditOrNew(ElevationSource source, int newCaption)
{
    if (!apply())
        return std::nullopt;
    const QString chosen = m_choices.name(source);
    if (!m_roads.namesFor(m_road, source).contains(chosen))
        return false;
    const int entry = chooseEntry({CLoadStr(text::RoadEditNamed).arg(chosen), CLoadStr(newCaption)});
    return entry < 0 ? std::nullopt : std::optional(entry == 0);
}

void CAlignSettings::editProfile()
{
    const auto isEdit = chooseEditOrNew(ElevationSource::Profile, text::RoadNewProfile);
    if (!isEdit)
        return;
    const QStringList names = namesOf(m_road.namedProfiles());
    const auto isTaken = [&](const QString &name) { return names.contains(name); };
    const auto name = *isEdit ? m_choices.profile
                              : askForName(CLoadStr(text::RoadNewProfile), CLoadStr(text::RoadAskProfileName),
                                  freeName(text::RoadProposedProfile, int(names.size()) + 1, isTaken),
                                  refusing(isTaken, text::RoadProfileNameTaken));
    if (!name
        || !CProfileEditor(m_bench, m_roads, m_road).SetProfile(*isEdit ? m_road.currentProfile() : nullptr, *name))
        return;
    m_choices.profile = *name;
    succeeds(m_roads.choose(m_road, m_choices));
    LoadAlignment();
    if (m_choices.source == ElevationSource::CrossSections || m_choices.source == ElevationSource::Surface)
        PassingNotice::showText(
            CLoadStr(text::RoadProfileUnused).arg(sourceText(m_choices.source)), PassingNotice::Caution);
}

void CAlignSettings::editTemplate()
{
    const auto isEdit = chooseEditOrNew(ElevationSource::Template, text::RoadNewTemplate);
    if (!isEdit)
        return;
    const auto isTaken = [this](const QString &name) {
        const GradeModel *model = m_roads.design().gradeModels().first();
        return (model && model->gradeSurfaces().find(name)) || namesOf(m_roads.templatesOf(m_road)).contains(name);
    };
    const auto name = *isEdit
        ? m_choices.roadTemplate
        : askForName(CLoadStr(text::RoadNewTemplate), CLoadStr(text::RoadAskTemplateName),
            freeName(text::RoadProposedTemplate, 1, isTaken), refusing(isTaken, text::RoadTemplateNameTaken));
    if (!name
        || !CTemplateTool(m_bench, m_roads, m_road).Open(*isEdit ? m_roads.currentTemplate(m_road) : nullptr, *name))
        return;
    m_choices.roadTemplate = *name;
    m_choices.source = ElevationSource::Template;
    succeeds(m_roads.choose(m_road, m_choices));
    LoadAlignment();
}

void CAlignSettings::showSurfaces()
{
    const QString before = surfacesOf(m_bench)->selected();
    ShowSurfaceManager(m_bench);
    if (surfacesOf(m_bench)->selected() != before)
        proposeSurface();
    refresh();
}

void CAlignSettings::OnOK()
{
    if (apply())
        EndDialog(Ok);
}

void CAlignSettings::OnCommand(int command)
{
    if (apply() && canStake())
        EndDialog(command);
}
