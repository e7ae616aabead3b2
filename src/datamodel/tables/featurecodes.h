#pragma once

#include "foundation/failure.h"

#include <QString>

#include <array>
#include <list>
#include <optional>

/// A feature code: how points with this code are drawn, joined and exported. Texts that have no meaning in this program
/// belong to other programs that use the same library; they are kept.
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
    short symbolNumber = 0; // picture shown in lists of feature codes
    QString secondText;
    QString thirdText;
    QChar connect = 'n'; // y: points with this code are joined into lines
    QString lineLayer; // layer in exported CAD drawings; an empty text means "DEFAULT"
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
    bool staysOutOfSurfaces = false; // surfaces leave out points with this code, unless a point's own setting differs

    // Not stored in the file
    short lineFlag = 0;
    quint32 styleSegment = 0; // key of a scene segment

    bool isConnected() const { return connect == 'y' || connect == 'Y'; }
};

/// The feature codes of a project, stored in an .FCF file. The first one is the default feature. Pointers to features
/// stay valid until the feature is deleted or another library is loaded.
class FeatureLibrary {
public:
    /// Replaces the library by that in the file. If the file cannot be read completely, returns the reason and keeps
    /// the old library.
    [[nodiscard]] std::optional<Failure> fcf_load(const QString &path);
    [[nodiscard]] std::optional<Failure> fcf_writefcf(const QString &path) const;
    void fcf_done();
    /// Returns the path of the file that was loaded last.
    const QString &path() const { return m_path; }

    int fcf_numFeats() const { return static_cast<int>(m_features.size()); }
    /// Returns the default feature, or nullptr if the library is empty.
    FEATURE_CONTROL *fcf_getFirstFeat();
    /// Returns the first feature with this code in any letter case, or nullptr if there is none. An empty code gives
    /// the default feature.
    FEATURE_CONTROL *fcf_findFeatNotDefault(const QString &code);
    /// Returns the first feature with this code in any letter case, or the default feature for an unknown code.
    FEATURE_CONTROL *fcf_findFeat(const QString &code);

    /// Inserts a feature with the code NEW behind `after`, whose look it takes over except for the size of symbols. If
    /// `after` is nullptr, inserts it at the head of the list.
    FEATURE_CONTROL *fcf_insertFeat(const FEATURE_CONTROL *after);
    /// Inserts `feature` behind `after`, or at the head of the list if `after` is not in the library.
    FEATURE_CONTROL *fcf_insertFeat(const FEATURE_CONTROL *after, FEATURE_CONTROL feature);
    /// Deletes the feature. Returns the one behind it, or else the last one; nullptr if none is left or `feature` is
    /// unknown.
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
