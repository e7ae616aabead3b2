#pragma once

#include "foundation/failure.h"

#include <QString>

#include <array>
#include <list>
#include <optional>

/// One feature code: how the points that carry it are drawn, joined and exported. Texts without a meaning here belong
/// to other programs that use the same library; they are kept.
struct FEATURE_CONTROL {
    QString number;
    QString code; // up to 50 characters
    QString description; // up to 51 characters
    QString firstText;
    float firstScale = 0;
    std::array<short, 2> firstPair = {};
    std::array<float, 2> firstOffsets = {};
    QString symbolText;
    float symbolSize = 0; // of the points' markers
    short symbolColour = 0;
    short symbolNumber = 0; // picture in lists of features
    QString secondText;
    QString thirdText;
    QChar connect = 'n'; // y: points with this code are joined into lines
    QString lineLayer; // in drawings for CAD; "DEFAULT" when empty
    short lineColour = 0;
    short lineValue = 0;
    QString lineText;
    QString fourthText;
    float fourthScale = 0;
    std::array<short, 2> fourthPair = {};
    QString fifthText;
    QString sixthText;
    std::array<float, 3> values = {};
    QString closingText;

    int zoneNumber = 0; // given to points with this code unless 0
    bool showLabels = true;
    bool staysOutOfSurfaces = false; // points with this code, unless they say otherwise

    // While the program runs
    short lineFlag = 0;
    quint32 styleSegment = 0; // a scene key

    bool isConnected() const { return connect == 'y' || connect == 'Y'; }
};

/// A project's feature codes, kept in a .FCF file. The first one is the default feature. Records stay at their place
/// in memory until they are deleted or another library is loaded.
class FeatureLibrary {
public:
    /// Replaces the library when the whole file could be read; else the old one stays.
    [[nodiscard]] std::optional<Failure> fcf_load(const QString &path);
    [[nodiscard]] std::optional<Failure> fcf_writefcf(const QString &path) const;
    void fcf_done();
    /// The file loaded last.
    const QString &path() const { return m_path; }

    int fcf_numFeats() const { return static_cast<int>(m_features.size()); }
    /// None when the library is empty.
    FEATURE_CONTROL *fcf_getFirstFeat();
    /// The first record of that code in any letter case; for an empty code the default feature; else none.
    FEATURE_CONTROL *fcf_findFeatNotDefault(const QString &code);
    /// The first record of that code, the default feature for an unknown one.
    FEATURE_CONTROL *fcf_findFeat(const QString &code);

    /// A new feature NEW behind the given one, as a copy of it; without one at the head of the list.
    FEATURE_CONTROL *fcf_insertFeat(const FEATURE_CONTROL *after);
    /// Inserts a record that is ready.
    FEATURE_CONTROL *fcf_insertFeat(const FEATURE_CONTROL *after, FEATURE_CONTROL feature);
    /// Answers with the record behind the deleted one, else the one before it.
    FEATURE_CONTROL *fcf_delFeat(const FEATURE_CONTROL *feature);

    auto begin() { return m_features.begin(); }
    auto end() { return m_features.end(); }
    auto begin() const { return m_features.begin(); }
    auto end() const { return m_features.end(); }

private:
    std::list<FEATURE_CONTROL>::iterator find(const FEATURE_CONTROL *feature);

    std::list<FEATURE_CONTROL> m_features;
    QString m_path;
};
