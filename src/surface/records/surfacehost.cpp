#include "surface/records/surfacehost.h"

#include "foundation/text.h"
#include "text_surface.h"

#include <Eigen/Core>
#include <QDir>

#include <numbers>

namespace {

constexpr const char *idleFunctions[] = {"cad_relrb", "cad_entmake", "cad_buildlist", "cad_getargs", "cad_tblsearch",
    "cad_polar", "cad_strfree", "cad_xload", "cad_invoke", "cad_entget", "cad_entnext", "cad_entdel", "cad_ssfree",
    "cad_ssname", "cad_sslength", "cad_ssget", "cad_getinput", "cad_entsel", "cad_getdist", "cad_entcheck",
    "cad_entlast", "cad_rtos", "cad_flxclose", "cad_gethandle", "cad_fgetenv", "cad_getfiled", "cad_alert",
    "cad_retint", "cad_retpoint", "cad_redraw", "cad_getpoint", "cad_ssadd", "cad_getkword", "cad_grdraw",
    "cad_getcorner", "cad_retval", "cad_retnil", "cad_retvoid", "cad_getint", "cad_getreal", "cad_grread",
    "cad_retlist", "cad_retreal", "cad_retstr", "cad_ssdel", "cad_cmd", "cad_entupd", "cad_entmod", "cad_getangle",
    "cad_loaded", "cad_regapp", "cad_entgetx", "cad_tblmod", "cad_putsym", "cad_getsym", "cad_tblmake"};

constexpr int firstTypeCode = 5000;
constexpr int stringTypeCode = 5005;
constexpr const char *typeNames[] = {"NONE", "REAL", "2D POINT", "SHORT", "ANGLE", "STRING", "ENAME", "PICKS", "ORINT",
    "3D POINT", "LONG", "", "", "", "VOID", "", "LIST BEGIN", "LIST END", "DOTTED PAIR", "NIL"};

Eigen::Vector3d between(const PntXYZ &from, const PntXYZ &to) { return {to.x - from.x, to.y - from.y, to.z - from.z}; }

} // namespace

bool callIdleFunction(SurfaceHost &host, const QString &name)
{
    if (std::ranges::none_of(idleFunctions, [&](const char *idle) { return name == QLatin1String(idle); }))
        return false;
    host.cad_alert(QStringLiteral("NV-QMRK, ") + name);
    return true;
}

double cad_angle(const PntXYZ &from, const PntXYZ &to)
{
    const double angle = std::atan2(to.y - from.y, to.x - from.x);
    return angle < 0 ? angle + 2 * std::numbers::pi : angle;
}

double cad_distance(const PntXYZ &from, const PntXYZ &to) { return between(from, to).norm(); }

std::optional<PntXYZ> cad_inters(
    const PntXYZ &p1, const PntXYZ &p2, const PntXYZ &p3, const PntXYZ &p4, bool isSegmentsOnly)
{
    constexpr double negligible = 1e-10, maxGap = 1e-5;
    const Eigen::Vector3d first = between(p1, p2), second = between(p3, p4), offset = between(p3, p1);
    const double a = first.dot(first), b = first.dot(second), c = second.dot(second);
    const double d = first.dot(offset), e = second.dot(offset), denominator = a * c - b * b;
    if (first.isZero(negligible) || second.isZero(negligible) || !(std::abs(denominator) >= negligible))
        return std::nullopt;
    const double s = (b * e - c * d) / denominator, t = (a * e - b * d) / denominator;
    if ((offset + s * first - t * second).norm() > maxGap || (isSegmentsOnly && (s < 0 || s > 1 || t < 0 || t > 1)))
        return std::nullopt;
    return PntXYZ{p1.x + s * first.x(), p1.y + s * first.y(), p1.z + s * first.z()};
}

int qm_findfile(SurfaceHost &host, const QString &folder, const QString &name)
{
    const QString file = name.toLower(), path = QDir(folder).filePath(file);
    if (file == u"ahc2d.ncf")
        return HostError;
    if (file != u"msgfile.nlb" && file != u"stdnv.cls" && file != u"nv.ncf")
        return HostSilent;
    if (QFileInfo::exists(path))
        return HostNormal;
    if (file == u"stdnv.cls")
        host.cad_alert(CLoadStr(text::SurfaceSupportFileMissing).arg(path));
    return HostError;
}

const ResultBuffer *nv_rb_find(std::span<const ResultBuffer> list, int code)
{
    const auto found = std::ranges::find(list, code, &ResultBuffer::restype);
    return found == list.end() ? nullptr : &*found;
}

void nv_rb_type_check(SurfaceHost &host, int type, const QString &wanted)
{
    const auto row = std::size_t(type - firstTypeCode);
    host.cad_printf(QStringLiteral("\nWARNING: Data type %1 does not match requested data type of %2")
                        .arg(QLatin1String(row < std::size(typeNames) ? typeNames[row] : ""), wanted));
}

std::optional<QString> nv_rb_get_string(SurfaceHost &host, const ResultBuffer *buffer)
{
    if (!buffer)
        return std::nullopt;
    if (const auto text = std::get_if<QString>(&buffer->value); text && buffer->restype == stringTypeCode)
        return *text;
    nv_rb_type_check(host, buffer->restype, QStringLiteral("string"));
    return std::nullopt;
}

QString nv_input_error(int result)
{
    return QLatin1String(result == HostCancelled ? "Function Cancelled"
            : result == HostError                ? "ADS Function Error"
                                                 : "");
}

std::optional<bool> nv_get_yes_no(SurfaceHost &host, const QString &question, const QString &defaultAnswer)
{
    const HostAnswer answer
        = host.cad_getstring(defaultAnswer.isEmpty() ? QStringLiteral("\n%1: ").arg(question)
                                                     : QStringLiteral("\n%1 <%2>: ").arg(question, defaultAnswer));
    if (answer.result != HostNormal && answer.result != HostNoInput)
        return std::nullopt;
    return (answer.result == HostNormal ? answer.text : defaultAnswer) == u"Yes";
}
