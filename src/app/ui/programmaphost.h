#pragma once

#include "documentmap.h"

#include <functional>

/// The map of the program: it knows which instrument is in use and how the project's system is oriented.
class ProgramMapHost : public DocumentMapHost {
public:
    int instrumentKind = NoInstrument;
    std::function<bool()> isSouthOriented = [] { return false; };

    int GetInstrumentKind() const override { return instrumentKind; }
    bool SouthOriented() const override { return isSouthOriented(); }
};
