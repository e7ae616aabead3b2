#pragma once

#include "surface/engine/tin.h"

#include <optional>

/// A constrained Delaunay triangulation under construction. Outside each edge of the convex hull lies a ghost triangle
/// whose third corner is at infinity, so that a point outside the hull is inserted like any other.
class DelaunayMesh {
public:
    /// `vertices` must be distinct in plan and sorted along a Hilbert curve.
    explicit DelaunayMesh(std::vector<PntXYZ> vertices) : m_vertices(std::move(vertices)) { }

    /// Triangulates all vertices. Returns false if cancelled. Makes no triangles if all vertices lie in one line.
    bool connect(const KeepGoing &keepGoing);
    bool isEmpty() const { return m_corners.empty(); }
    const PntXYZ &vertex(TinIndex number) const { return m_vertices[number]; }

    /// Makes the line between two vertices a chain of fixed edges. Where it crosses an edge that was fixed earlier,
    /// both are joined at a vertex; a new vertex gets the elevation of the earlier edge. Returns false if the line
    /// could not be completed because the rounded crossings kept producing new ones.
    bool fixLine(TinIndex from, TinIndex to);
    int crossings() const { return m_crossings; }

    /// Makes the triangles independent of rounding. Points on one circle, such as those of an arc or of a regular grid,
    /// have several equally good triangulations, and the last decimal would choose one. This function chooses by the
    /// position of the points instead.
    void resolveCocircularTies();

    /// Hides all triangles except those within `faces`, which must be counter-clockwise. Their sides must have been
    /// fixed.
    void showOnly(const std::vector<TinFace> &faces);
    Tin finish() &&;

private:
    struct Place {
        enum Kind { InTriangle, OnEdge, AtStart } kind;
        TinIndex edge;
    };
    struct Line {
        TinIndex from, to;
    };
    static constexpr TinIndex ghost = noTinIndex;
    static constexpr TinIndex fixedBit = 0x80000000; // marks a fixed edge in m_twins

    TinIndex twin(TinIndex edge) const { return m_twins[edge] & ~fixedBit; }
    bool isFixed(TinIndex edge) const { return m_twins[edge] & fixedBit; }
    TinIndex startOf(TinIndex edge) const { return m_corners[edge]; }
    TinIndex endOf(TinIndex edge) const { return m_corners[nextEdge(edge)]; }
    TinIndex apexOf(TinIndex edge) const { return m_corners[previousEdge(edge)]; }
    bool isGhost(TinIndex edge) const;
    double side(TinIndex from, TinIndex to, TinIndex point) const;
    void link(TinIndex edge, TinIndex twinEntry);
    void setFixed(TinIndex edge, bool isFixed);
    void noteEdgesOf(TinIndex edge);

    std::optional<TinIndex> makeFirstTriangle();
    Place locate(const PntXYZ &point);
    void insert(TinIndex number, Place place);
    TinIndex splitTriangle(TinIndex edge, TinIndex number);
    void flip(TinIndex edge);
    bool mustFlip(TinIndex edge) const;
    bool mustFlipOnCircle(TinIndex edge) const;

    TinIndex findEdge(Line line) const;
    TinIndex edgeTowards(Line line) const;
    void fixFirstPiece(Line line, std::vector<Line> &waiting);
    void clearCrossedEdges(Line line, const std::vector<Line> &crossed);
    void resolveCrossing(Line line, TinIndex fixedEdge, std::vector<Line> &waiting);
    TinIndex vertexAt(const PntXYZ &point, TinIndex nearEdge);
    void restoreDelaunay();

    std::vector<PntXYZ> m_vertices;
    std::vector<TinIndex> m_corners;
    std::vector<TinIndex> m_twins;
    std::vector<TinIndex> m_leaving; // an edge that starts at each vertex; empty until a line is fixed
    std::vector<TinIndex> m_suspects; // edges that may need flipping
    std::vector<std::uint8_t> m_hidden;
    TinIndex m_lastEdge = 0;
    std::uint32_t m_randomState = 1;
    int m_crossings = 0;
};
