#pragma once

#include "foundation/geometry/cogorecords.h"

#include <optional>
#include <span>
#include <variant>

/// Results of a prompt. The values are the result codes of a drawing program's command line.
enum HostResult { HostSilent = 0, HostNoInput = 5000, HostNormal = 5100, HostError = -5001, HostCancelled = -5002 };

struct HostAnswer {
    int result = HostSilent;
    QString text = {};
};

/// Shows the messages of the surface module and answers its prompts. This base class shows nothing, answers no prompt
/// and never cancels.
class SurfaceHost {
public:
    virtual ~SurfaceHost() = default;
    virtual void cad_printf(const QString &) { }
    /// Shows a message that the user must see.
    virtual void cad_alert(const QString &) { }
    virtual HostAnswer cad_getstring(const QString & /* prompt */) { return {}; }
    /// Returns true to cancel long work. `done` is the share of the work that is finished, from 0 to 1.
    virtual bool cad_usrbrk(double /* done */) { return false; }
};

/// Replaces the functions of a drawing program that have no purpose here: shows the name of the function in a message
/// and returns true. Returns false for any other name.
bool callIdleFunction(SurfaceHost &host, const QString &name);

/// Returns the direction in plan in radians, counter-clockwise from the x axis, from 0 to 2 pi.
double cad_angle(const PntXYZ &from, const PntXYZ &to);
double cad_distance(const PntXYZ &from, const PntXYZ &to);
/// Returns the point where the lines p1-p2 and p3-p4 meet in space; nullopt if there is no single point. If
/// `isSegmentsOnly`, the point must lie on both segments.
std::optional<PntXYZ> cad_inters(
    const PntXYZ &p1, const PntXYZ &p2, const PntXYZ &p3, const PntXYZ &p4, bool isSegmentsOnly);
/// Looks for a support file in the module's folder. Returns HostNormal if it exists, HostError if not, and HostSilent
/// if `name` is no support file. Never finds ahc2d.ncf.
int qm_findfile(SurfaceHost &host, const QString &folder, const QString &name);

/// A value with its type code, or with its group code in an entity.
struct ResultBuffer {
    int restype = 0;
    std::variant<int, double, PntXYZ, QString> value;
};
const ResultBuffer *nv_rb_find(std::span<const ResultBuffer> list, int code);
/// Prints a warning that a value has this type instead of the `wanted` one.
void nv_rb_type_check(SurfaceHost &host, int type, const QString &wanted);
std::optional<QString> nv_rb_get_string(SurfaceHost &host, const ResultBuffer *buffer);
/// Returns the message for a prompt that was cancelled or failed; an empty text for any other result.
QString nv_input_error(int result);
/// Asks a question. Returns whether the answer, or the default answer after empty input, is "Yes"; nullopt if the
/// prompt was cancelled or failed.
std::optional<bool> nv_get_yes_no(SurfaceHost &host, const QString &question, const QString &defaultAnswer = {});
