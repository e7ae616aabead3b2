#pragma once

#include <QString>
#include <functional>

/// The interface of a widget that paints its own texts and can report which of them does not fit.
class PaintsText {
public:
    virtual ~PaintsText() = default;
    /// Returns the first text that is cut; empty if all texts fit.
    virtual QString cutText() const = 0;
    /// Replaces each text by the result of `change`. Tests use it to try longer languages.
    virtual void mapTexts(const std::function<QString(const QString &)> &) { }
};
