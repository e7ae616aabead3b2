#pragma once

#include "foundation/failure.h"

#include <QStringList>

class CSvPnts;
struct Pnt;

/// The code that all these points have; none when they differ.
std::optional<QString> sharedCode(const CSvPnts &points, const QStringList &names);

/// CODE:note, as files and instruments have it in one text. The point's own note outranks that.
void splitDescription(Pnt &point);
/// The surveyor may type both, too. His note joins the one that the point has.
void setTypedCode(Pnt &point, const QString &typed);

/// Why a text cannot be a code: some characters end it in files.
[[nodiscard]] std::optional<Failure> checkCode(const QString &code);

/// Gives the points another code, as one step; all else about them stays. A zone of 0 stays, too.
[[nodiscard]] std::optional<Failure> changeCodes(
    CSvPnts &points, const QStringList &names, const QString &code, int zone = 0);
