#pragma once

#include "coordsys/gpsposition.h"
#include "foundation/instrumentkind.h"
#include "instrument/ui/observationtoolbar.h"

#include <functional>

class Instrument;

/// A kind of instrument that the program can drive: its entry in the choice of instruments, the actions on its
/// profiles, and its part of the measuring bar and the read-out. Functions that a kind does not have are left out.
struct InstrumentKindEntry {
    InstrumentKind type = InstrumentKind::None;
    QString caption = {};
    QString icon = {};
    Instrument *instrument = nullptr; // borrowed

    // In the choice of instruments
    std::function<void()> chosen = [] {}; // called when this kind was chosen
    std::function<ChoiceList()> profiles = {}; // returns the profiles, with the one in use selected
    std::function<void(int profile)> select = {};
    std::function<void(const QString &name)> add = {};
    std::function<void(int profile)> remove = {};
    std::function<void()> edit = {};
    std::function<void()> chooseDevice = {}; // asks for the manufacturer and the connection of a new profile
    std::function<bool()> connect = [] { return true; }; // tells the surveyor itself about a failure
    std::function<void()> disconnect = [] {};
    std::function<bool()> isConnected = [] { return false; };
    /// Returns the line for the raw data file: "Instrument Selected: Type=..,Profile=..,Model=..".
    std::function<QString()> selectionNote = {};
    /// Called when another project was opened while the instrument stayed connected. Does what connecting would have
    /// done there. In a new project the surveyor has just been asked for the coordinate system.
    std::function<void(bool isNewProject)> projectOpened = [](bool) {};

    // On the measuring bar
    /// Creates the cells at the top, which update themselves and belong to the bar.
    std::function<QWidget *()> makeCells = {};
    std::function<void()> showTasks = [] {};
    QString modesTitle = {}; ///< title of the list of modes; the default title if empty
    QString modesHelpPage = {};

    /// Returns the current pages of the read-out. Called after the instrument's liveChanged() and measured().
    std::function<std::vector<CObservationToolbar::Page>()> readout = {};
    /// Returns the page that the read-out shows first.
    std::function<int()> firstPage = [] { return 0; };
};
