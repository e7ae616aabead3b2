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

/// What a project's surfaces are made from and drawn into. All of it outlives them.
struct SurfaceSources {
    CQuillmarkDoc &project;
    ProjectCoding &coding;
    NDCModel &model;
    JobQuestions &questions;
    SurfaceModule &module;
};

/// A path as a line of vertices, its arcs in chords, and each span of a smooth curve in so many pieces.
std::vector<PntXYZ> figureVertices(const SurfaceSources &sources, const Path &line, int piecesOfSpan);

/// One surface of the project. It hands its points and lines to the surface module while any display option is on, and
/// draws what the module makes of them. It is registered there for as long as it lives.
class SurfaceQM {
public:
    enum Source { LandXml = 0, SurfaceFile = 1, PointDatabase = 2 };
    enum Display { Edges = 0x0200, Shaded = 0x1000, Contours = 0x2000, AllDisplays = Edges | Shaded | Contours };
    /// Where a LandXML surface stands in the design, as long as that does not change.
    struct DesignPlace {
        std::size_t set;
        std::size_t surface;
    };

    /// The name is unique in the project, whatever the case.
    SurfaceQM(const SurfaceSources &sources, const QString &name, Source source, DesignPlace place = {});
    ~SurfaceQM();
    SurfaceQM(const SurfaceQM &) = delete;
    SurfaceQM &operator=(const SurfaceQM &) = delete;

    const QString &name() const { return m_name; }
    Source source() const { return m_source; }
    int display() const { return m_display; }
    void setDisplay(int display) { m_display = display; }
    bool isBuilt() const { return m_isBuilt; }
    /// It counts as built, and will be before anybody is answered.
    void markAsBuilt(int display)
    {
        m_display = display;
        m_isBuilt = m_display != 0;
    }

    /// Whoever has staked to it may ask for elevations while it is switched off. The state grows with every change to
    /// what it is made of.
    bool isReady(quint64 state);

    /// Brings the module and the map in line with the display options. When that fails or is cancelled (a Failure
    /// without a text), the surface is switched off.
    [[nodiscard]] std::optional<Failure> Build(bool force);

    // The points' surface may be built in portions, and away from the window's thread: collect() goes on until then,
    // and is true when it has all of the ground. In between nothing may have changed.
    struct PartialGround {
        Ground found = {};
        std::size_t points = 0, lines = 0; // looked at
        QSet<QString> keptOut = {}; // names of points, themselves and not by their codes
    };
    bool collect(PartialGround &ground, QDeadlineTimer until = QDeadlineTimer::Forever) const;
    SurfacePicture::Look look() const;
    void take(BuiltSurface built);

    /// What did not go into the surface as it was given, a sentence each.
    QStringList remarks() const;
    /// For whoever judges a result by it: its points with their codes, how and when they came to be, or its file.
    QString originText() const;
    /// Empty unless it is built.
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
    std::optional<quint64> m_readyState = {}; // while it is switched off
    bool m_isReady = false; // then
    bool m_lacksStoredFaces = false;
    bool m_mayKeepManyEdges = false; // the surveyor has said so
    int m_facesWithoutPoints = 0;
    scene::Key m_segment = 0, m_contours = 0;
    SurfacePicture::Look m_drawn; // like this
};

/// The surfaces of the project's points, of one set of the design, or of one surface file.
struct SurfacesQM {
    QString name;
    SurfaceQM::Source source;
    QString file = {};
    std::vector<std::unique_ptr<SurfaceQM>> surfaces = {};
};
