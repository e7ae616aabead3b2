#pragma once

#include <QString>
#include <functional>

/// A widget that paints its texts itself and can tell which of them does not fit its place.
class PaintsText {
public:
    virtual ~PaintsText() = default;
    /// The first text that is cut; empty when all fit.
    virtual QString cutText() const = 0;
    /// Puts each wording through a function; tests try longer languages with it.
    virtual void mapTexts(const std::function<QString(const QString &)> &) { }
};
