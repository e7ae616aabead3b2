#pragma once

#include "foundation/failure.h"

#include <QStringList>

class CSvPnts;
struct Pnt;

/// Returns the code that all of these points have, which may be empty, or nullopt if they differ.
std::optional<QString> sharedCode(const CSvPnts &points, const QStringList &names);

/// Sets the code as typed, which may also have the form CODE:note. The typed note is added to the point's own, unless
/// that has the same words.
void setTypedCode(Pnt &point, const QString &typed);

/// Returns why a text cannot be a code, or nullopt: some characters would end it in files.
[[nodiscard]] std::optional<Failure> checkCode(const QString &code);

/// Gives the points another code, typed as for setTypedCode(), as one step. Everything else about them stays, and so
/// does their zone if `zone` is 0.
[[nodiscard]] std::optional<Failure> changeCodes(
    CSvPnts &points, const QStringList &names, const QString &code, int zone = 0);
