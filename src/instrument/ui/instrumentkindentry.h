#pragma once

#include "coordsys/gpsposition.h"
#include "foundation/instrumentkind.h"
#include "instrument/ui/observationtoolbar.h"

#include <functional>

class Instrument;

/// One kind of instrument that the program can drive: what its owner shows of it, and does with its profiles. A kind
/// leaves out what it does not have.
struct InstrumentKindEntry {
    InstrumentKind type = InstrumentKind::None;
    QString caption = {};
    QString icon = {};
    Instrument *instrument = nullptr; // borrowed

    // In the choice of instruments
    std::function<void()> chosen = [] {}; // it has become the kind in use
    std::function<ChoiceList()> profiles = {}; // the selected one becomes the working profile
    std::function<void(int profile)> select = {};
    std::function<void(const QString &name)> add = {};
    std::function<void(int profile)> remove = {};
    std::function<void()> edit = {};
    std::function<void()> chooseDevice = {}; // of a new profile: the maker, and where it is connected
    std::function<bool()> connect = [] { return true; }; // the surveyor was told when it failed
    std::function<void()> disconnect = [] {};
    std::function<bool()> isConnected = [] { return false; };
    /// For the raw data file: "Instrument Selected: Type=..,Profile=..,Model=..".
    std::function<QString()> selectionNote = {};
    /// It has stayed connected while another project was opened, and does there what connecting would have done. In a
    /// new one the surveyor has just been asked for the coordinate system.
    std::function<void(bool isNewProject)> projectOpened = [](bool) {};

    // On the measuring bar
    /// Makes the cells at the top, which keep themselves up to date; the bar owns them.
    std::function<QWidget *()> makeCells = {};
    std::function<void()> showTasks = [] {};
    QString modesTitle = {}; ///< where it is not the usual one
    QString modesHelpPage = {};

    /// The pages of the read-out as they are now. It is asked after the instrument's liveChanged() and measured().
    std::function<std::vector<CObservationToolbar::Page>()> readout = {};
    /// The page that it begins with.
    std::function<int()> firstPage = [] { return 0; };
};
