#pragma once

#include "foundation/geometry/cogorecords.h"

#include <optional>
#include <span>
#include <variant>

/// The result codes of a drawing program's command line, which the store, the file and the command are written against.
enum HostResult { HostSilent = 0, HostNoInput = 5000, HostNormal = 5100, HostError = -5001, HostCancelled = -5002 };

struct HostAnswer {
    int result = HostSilent;
    QString text = {};
};

/// Whom the surface module talks to. By itself it is a host without a command line: it shows nothing, never answers and
/// never stops the work.
class SurfaceHost {
public:
    virtual ~SurfaceHost() = default;
    virtual void cad_printf(const QString &) { }
    /// A message that the user must see.
    virtual void cad_alert(const QString &) { }
    virtual HostAnswer cad_getstring(const QString & /* prompt */) { return {}; }
    /// Whether to stop long work, of which this share is done.
    virtual bool cad_usrbrk(double /* done */) { return false; }
};

/// Stands in for the functions of a drawing program that have no meaning here: it names the function in a message and
/// returns true. False for any other name.
bool callIdleFunction(SurfaceHost &host, const QString &name);

/// Counter-clockwise from the x axis, 0 to 2 pi.
double cad_angle(const PntXYZ &from, const PntXYZ &to);
double cad_distance(const PntXYZ &from, const PntXYZ &to);
/// Where the lines p1-p2 and p3-p4 meet in space.
std::optional<PntXYZ> cad_inters(
    const PntXYZ &p1, const PntXYZ &p2, const PntXYZ &p3, const PntXYZ &p4, bool isSegmentsOnly);
/// Whether a support file is in the module's folder: HostNormal or HostError; HostSilent for a name that is none.
int qm_findfile(SurfaceHost &host, const QString &folder, const QString &name);

/// A value with its type code, or with its group code in an entity.
struct ResultBuffer {
    int restype = 0;
    std::variant<int, double, PntXYZ, QString> value;
};
const ResultBuffer *nv_rb_find(std::span<const ResultBuffer> list, int code);
/// Warns that a value of this type is not what was wanted.
void nv_rb_type_check(SurfaceHost &host, int type, const QString &wanted);
std::optional<QString> nv_rb_get_string(SurfaceHost &host, const ResultBuffer *buffer);
/// The status text for a prompt that ended with this result; empty when it did not fail.
QString nv_input_error(int result);
/// nullopt when the host gives no answer.
std::optional<bool> nv_get_yes_no(SurfaceHost &host, const QString &question, const QString &defaultAnswer = {});
