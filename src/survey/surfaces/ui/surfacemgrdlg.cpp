#include "survey/surfaces/ui/surfacemgrdlg.h"

#include "foundation/text.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "surface/records/nvbfile.h"
#include "surface/records/surfacewords.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacesettingdlg.h"
#include "survey/surfaces/ui/surfacevolumedlg.h"
#include "text_exchange.h"
#include "text_surface.h"
#include "text_survey_surfaces.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QComboBox>
#include <QDir>
#include <QFileInfo>
#include <QScrollBar>
#include <QVBoxLayout>

namespace {

constexpr int switchColumn = 1;
const QString filePattern = QStringLiteral("*.nvb");
const QString optionIndent(3, QChar(0x2003));

constexpr std::pair<int, int> options[] = {{SurfaceQM::Contours, text::SurfaceShowContours},
    {SurfaceQM::Edges, text::SurfaceShowEdges}, {SurfaceQM::Shaded, text::SurfaceShowShaded}};

QString iconOf(int display)
{
    return QLatin1String(display == 0           ? "eye-slash"
            : display == SurfaceQM::AllDisplays ? "layers-fill"
                                                : "layers-half");
}

/// Other programs that use these files would take what follows the blank for an option.
bool hasBlankAndHyphen(const QString &name) { return name.contains(u" -"); }

} // namespace

CSurfaceMgrDlg::CSurfaceMgrDlg(Workbench &bench, ProjectSurfaces &surfaces)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_surfaces(surfaces),
      m_halves(new QBoxLayout(QBoxLayout::TopToBottom))
{
    SetTitle(CLoadStr(text::SurfacesTitle));
    SetHelpPage(QStringLiteral("surface_sets.htm"));
    SetHeaderStyle(CancelOnly);
    SetDoneButton();

    auto *content = new QWidget;
    m_list = new GridView(&m_rows, content);
    m_list->setHeadingsShown(false);
    m_ground = new CStaticEx({}, 16, 400, Tone::Soft, content);
    m_ground->setWordWrap(true);
    m_ground->setAlignment(Qt::AlignTop);
    m_ground->setContentsMargins(8, 0, 8, 0);
    auto *actions = new ButtonGrid(3, content);
    actions->setLowScreenColumns(6);
    const auto addAction = [&](int caption, const char *icon, void (CSurfaceMgrDlg::*action)()) {
        CBtn *button = actions->add(CLoadStr(caption), icon);
        connect(button, &CBtn::clicked, this, action);
        return button;
    };
    addAction(text::SurfaceSettingsButton, "gear", &CSurfaceMgrDlg::editSettings);
    m_volume = addAction(text::SurfaceVolumeButton, "box", &CSurfaceMgrDlg::computeVolume);
    addAction(text::SurfaceInfoButton, "info-circle", &CSurfaceMgrDlg::showInfo);
    addAction(text::SurfaceOpenButton, "folder2-open", &CSurfaceMgrDlg::openFile);
    m_remove = addAction(text::SurfaceRemoveButton, "trash", &CSurfaceMgrDlg::removeSet);
    addAction(text::SurfaceSaveButton, "save", &CSurfaceMgrDlg::saveSurface);
    auto *layout = new QVBoxLayout(content);
    layout->setContentsMargins({});
    layout->setSpacing(Theme::gap);
    m_halves->addWidget(m_list, 1);
    m_halves->addWidget(m_ground);
    layout->addLayout(m_halves, 1);
    layout->addWidget(actions);
    setContent(content);

    // Queued, because switching opens prompts and refills the list, which must have handled the tap before.
    connect(&m_rows, &RowModel::dataChanged, this, [this](const QModelIndex &cell) {
        QMetaObject::invokeMethod(
            this, [this, row = cell.row()] { switchItem(row); }, Qt::QueuedConnection);
    });
    connect(m_list, &GridView::rowSelected, this, &CSurfaceMgrDlg::describeSelected);
    connect(
        m_list, &GridView::clicked, this,
        [this](const QModelIndex &cell) {
            const Item item = m_items.value(cell.row());
            const SurfaceQM *surface = cell.column() == switchColumn ? nullptr : m_surfaces.find(item.surface);
            if (surface && item.display == 0 && surface->display() == 0)
                switchItem(cell.row());
        },
        Qt::QueuedConnection);
    FillTree();
}

/// On a low screen, the description stands beside the list, which needs the height.
void CSurfaceMgrDlg::arrange()
{
    const bool isLow = Theme::current().screen() == Theme::Landscape;
    m_halves->setDirection(isLow ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    m_halves->setStretch(1, isLow ? 1 : 0);
    CXGDialog::arrange();
}

void CSurfaceMgrDlg::FillSurfaceCombo(QComboBox &combo, const QStringList &names, const QString &preferred)
{
    const QSignalBlocker quiet(combo);
    combo.clear();
    combo.addItems(names);
    combo.setCurrentIndex(std::max(0, int(names.indexOf(preferred))));
    combo.setEnabled(!names.isEmpty());
}

void CSurfaceMgrDlg::FillTree()
{
    const int selected = m_list->selectedRow();
    const int scrolled = m_list->verticalScrollBar()->value();
    QList<RowModel::Row> rows;
    m_items.clear();
    for (const SurfacesQM &set : m_surfaces.sets()) {
        m_items.append({.file = set.file});
        rows.append({.texts = {set.name}, .icon = QLatin1String(set.file.isEmpty() ? "collection" : "file-earmark")});
        for (const auto &surface : set.surfaces) {
            const int display = surface->display();
            m_items.append({.surface = surface->name()});
            rows.append(
                {.texts = {surface->name()}, .icon = iconOf(display), .checks = {{switchColumn, display != 0}}});
            for (const auto &[bit, caption] : options) {
                m_items.append({.surface = surface->name(), .display = bit});
                rows.append({.texts = {optionIndent + CLoadStr(caption)}, .checks = {{switchColumn, display & bit}}});
            }
        }
    }
    m_rows.setRows(rows);
    m_volume->setEnabled(!m_surfaces.names().isEmpty());
    if (selected >= 0 && selected < rows.size())
        m_list->selectRow(selected);
    m_list->verticalScrollBar()->setValue(scrolled);
    describeSelected();
}

void CSurfaceMgrDlg::describeSelected()
{
    m_remove->setEnabled(!selectedItem().file.isEmpty());
    const int row = std::max(0, m_list->selectedRow());
    // The first surface of a set is in the row below the name of the set.
    const SurfaceQM *surface = m_surfaces.find(m_items.value(row + int(m_items.value(row).surface.isEmpty())).surface);
    QStringList notes;
    if (m_surfaces.names().isEmpty())
        notes << CLoadStr(text::SurfaceNoneIsOn);
    if (surface)
        notes << surface->originText();
    if (surface == &m_surfaces.ofPoints())
        notes << CLoadStr(text::SurfaceHowToLeaveOut);
    m_ground->setText(notes.join(u'\n'));
}

CSurfaceMgrDlg::Item CSurfaceMgrDlg::selectedItem() const { return m_items.value(m_list->selectedRow()); }

void CSurfaceMgrDlg::tell(int text) { CPrompt(title()).ShowMessage(CLoadStr(text)); }

QString CSurfaceMgrDlg::builtSurface()
{
    QString name = selectedItem().surface;
    if (name.isEmpty() && m_surfaces.names().size() == 1)
        name = m_surfaces.names().first();
    if (m_surfaces.names().contains(name))
        return name;
    tell(name.isEmpty() ? text::SurfaceNoneChosen : text::SurfaceNotSwitchedOn);
    return {};
}

void CSurfaceMgrDlg::switchItem(int row)
{
    const Item item = m_items.value(row);
    const SurfaceQM *surface = m_surfaces.find(item.surface);
    if (surface && item.display != 0)
        m_surfaces.setDisplay(item.surface, surface->display() ^ item.display);
    else if (surface)
        m_surfaces.toggle(item.surface);
    FillTree();
}

void CSurfaceMgrDlg::editSettings()
{
    CSurfaceSettingDlg dialog(m_bench);
    if (dialog.DoModal() == Ok)
        m_surfaces.applySettings(dialog.settings());
    FillTree();
}

void CSurfaceMgrDlg::computeVolume()
{
    CSurfaceVolumeDlg(m_bench, m_surfaces).DoModal();
    FillTree();
}

void CSurfaceMgrDlg::showInfo()
{
    const QString name = builtSurface();
    if (const QString info = name.isEmpty() ? QString() : m_surfaces.infoText(name); !info.isEmpty())
        showSurfaceText(CLoadStr(text::SurfaceInfoTitle), info, helpPage());
}

void CSurfaceMgrDlg::openFile()
{
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(text::SurfaceOpenTitle));
    browser.SetOptions(CFileBrowse::Open);
    browser.SetPattern(filePattern);
    const QString &own = m_bench.project.place().folder;
    if (QDir(own).entryList({filePattern}, QDir::Files).isEmpty())
        browser.SetExchangeFolder(own);
    else
        browser.SetStartFolder(own);
    if (browser.DoModal() != Ok)
        return;
    if (hasBlankAndHyphen(browser.GetChosenName()))
        return tell(text::SurfaceOpenNameRefused);
    if (const auto failure = m_surfaces.AddSurfaceSet(browser.GetPathName()))
        return CPrompt(CLoadStr(text::SurfaceOpenTitle)).ShowMessage(failure->text);
    for (const auto &opened : m_surfaces.sets().back().surfaces)
        if (opened->display() == 0)
            m_surfaces.toggle(opened->name());
    FillTree();
    m_list->scrollToBottom();
    const bool tellsUnit = lengthUnitInNvb(browser.GetPathName()) != 0;
    if (const Units *units = tellsUnit ? nullptr : m_bench.project.design().units().first())
        PassingNotice::showText(
            CLoadStr(text::SurfaceFileUnit).arg(units->getLinearLongDesc()), PassingNotice::Caution);
}

/// Asks for a name that surface files can hold. Returns an empty text if the surveyor cancels.
QString CSurfaceMgrDlg::askForName(const QString &surface)
{
    const QString question = CLoadStr(text::SurfaceFileIsOwn) + u' ' + CLoadStr(text::ExchangeSurfacesAreIn) + "\n\n"
        + CLoadStr(text::SurfaceNewName).arg(surface);
    for (QString name;;) {
        CPrompt prompt(CLoadStr(text::SurfaceSaveTitle));
        prompt.SetOkButton(CLoadStr(text::SaveFile));
        if (!prompt.PromptInput(question, name, maxSurfaceNameLength))
            return {};
        name = prompt.input().trimmed();
        if (name.isEmpty())
            return acceptableSurfaceName(surface);
        if (hasBlankAndHyphen(name))
            tell(text::SurfaceNewNameRefused);
        else if (const auto reason = nv_check_surface_name(name.toUpper()))
            CPrompt(title()).ShowMessage(CLoadStr(text::SurfaceNameRefused).arg(*reason));
        else
            return name;
    }
}

void CSurfaceMgrDlg::saveSurface()
{
    const QString surface = builtSurface();
    const QString newName = surface.isEmpty() ? QString() : askForName(surface);
    if (newName.isEmpty())
        return;
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(text::SurfaceSaveTitle));
    browser.SetOptions(CFileBrowse::Save | CFileBrowse::MayReplace);
    browser.SetPattern(filePattern);
    browser.SetStartFolder(m_bench.project.place().folder); // openFile() starts there, too
    browser.SetFileName(newName + filePattern.mid(1));
    while (browser.DoModal() == Ok) {
        if (hasBlankAndHyphen(browser.GetChosenName())) {
            tell(text::SurfaceSaveNameRefused);
            continue;
        }
        const auto failure = m_surfaces.write(surface, browser.GetPathName(), newName);
        FillTree();
        if (!failure)
            browser.ShowFileWritten();
        else if (!failure->text.isEmpty())
            CPrompt(CLoadStr(text::SurfaceSaveTitle)).ShowMessage(failure->text);
        return;
    }
}

void CSurfaceMgrDlg::removeSet()
{
    m_surfaces.RemoveSurfaceSet(selectedItem().file);
    m_list->clearSelection();
    FillTree();
}
