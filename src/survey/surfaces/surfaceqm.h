#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"
#include "survey/surfaces/surfacepicture.h"

#include <QDeadlineTimer>
#include <QSet>
#include <QStringList>

#include <memory>
#include <optional>
#include <vector>

class CQuillmarkDoc;
class CSurfaceXmlLogic;
class Definition;
class JobQuestions;
class NDCModel;
class ProjectCoding;
class SurfaceModule;
class CgPointQM;
struct Path;
struct figure_rec;

/// What a project's surfaces are made from and drawn into. All of it must outlive them.
struct SurfaceSources {
    CQuillmarkDoc &project;
    ProjectCoding &coding;
    NDCModel &model;
    JobQuestions &questions;
    SurfaceModule &module;
};

/// Returns the vertices of a line, with its arcs as chords. `piecesOfSpan` is the number of pieces for each span of a
/// smooth curve.
std::vector<PntXYZ> figureVertices(const SurfaceSources &sources, const Path &line, int piecesOfSpan);

/// A surface of the project. While any display is on, it passes its points and lines to the surface module and draws
/// the result. It is registered with the module as long as it exists.
class SurfaceQM {
public:
    enum Source { LandXml = 0, SurfaceFile = 1, PointDatabase = 2 };
    enum Display { Edges = 0x0200, Shaded = 0x1000, Contours = 0x2000, AllDisplays = Edges | Shaded | Contours };
    /// Where a LandXML surface is in the design. It becomes invalid when the design changes.
    struct DesignPlace {
        std::size_t set;
        std::size_t surface;
    };

    /// `name` must be unique in the project, ignoring case.
    SurfaceQM(const SurfaceSources &sources, const QString &name, Source source, DesignPlace place = {});
    ~SurfaceQM();
    SurfaceQM(const SurfaceQM &) = delete;
    SurfaceQM &operator=(const SurfaceQM &) = delete;

    const QString &name() const { return m_name; }
    Source source() const { return m_source; }
    int display() const { return m_display; }
    void setDisplay(int display) { m_display = display; }
    bool isBuilt() const { return m_isBuilt; }
    /// Lets the surface count as built before it is. The caller must build it before it answers anything.
    void markAsBuilt(int display)
    {
        m_display = display;
        m_isBuilt = m_display != 0;
    }

    /// Returns whether the surface can give elevations. If it is switched off, builds it for that, because points may
    /// still be staked to it. `state` must differ after every change to what the surface is made of.
    bool isReady(quint64 state);

    /// Updates the module and the map to the display options. If that fails or is cancelled (a Failure without a text),
    /// the surface is switched off.
    [[nodiscard]] std::optional<Failure> Build(bool force);

    // The surface of the points can be collected in portions and built in another thread. collect() works until the
    // deadline and returns true when it has everything. Nothing may change between these calls.
    struct PartialGround {
        Ground found = {};
        std::size_t points = 0, lines = 0; // how many have been examined
        QSet<QString> keptOut = {}; // points that are excluded themselves, not by their codes
    };
    bool collect(PartialGround &ground, QDeadlineTimer until = QDeadlineTimer::Forever) const;
    SurfacePicture::Look look() const;
    void take(BuiltSurface built);

    /// Returns what was left out or changed when the surface was built, one sentence each.
    QStringList remarks() const;
    /// Returns what the surface was made from, so that others can judge its results: the codes, origins and dates of
    /// its points, or its file.
    QString originText() const;
    /// Returns an empty text unless the surface is built.
    QString GetInfoText() const;

private:
    [[nodiscard]] std::optional<Failure> feed();
    void BuildFromPoints();
    std::vector<const CgPointQM *> points() const;
    QString ofPoints() const;
    QString ofFile() const;
    void AddFigureBreakLines(PartialGround &ground, const figure_rec &figure) const;
    [[nodiscard]] std::optional<Failure> BuildFromDefinition(bool preservesTin);
    const Definition *definition() const;
    void keepStoredFaces(CSurfaceXmlLogic &logic, const std::vector<PntXYZ> &points);
    void RefreshGraphics(SurfacePicture picture);
    bool staysDrawn() const;

    const SurfaceSources &m_sources;
    QString m_name;
    Source m_source;
    DesignPlace m_place;
    int m_display = 0;
    bool m_isBuilt = false;
    std::optional<quint64> m_readyState = {}; // the state from which it was last built while switched off
    bool m_isReady = false; // whether that succeeded
    bool m_lacksStoredFaces = false;
    bool m_mayKeepManyEdges = false; // the surveyor agreed to keep many stored edges
    int m_facesWithoutPoints = 0;
    scene::Key m_segment = 0, m_contours = 0;
    SurfacePicture::Look m_drawn; // how the surface is drawn now
};

/// The surfaces of the project's points, of one set of the design, or of one surface file.
struct SurfacesQM {
    QString name;
    SurfaceQM::Source source;
    QString file = {};
    std::vector<std::unique_ptr<SurfaceQM>> surfaces = {};
};
