#pragma once

#include "coding/automap.h"
#include "datamodel/tables/featurecodes.h"
#include "document/points/cgpointqm.h"

#include <QObject>

/// The open project's feature codes with their look on the map, read from its code list (PROJECT_automap.csv) or from a
/// feature-code file (.FCF). The first feature is the one for points without a known code; its code is empty.
class CEdFcfDoc : public QObject, public PointRules {
    Q_OBJECT

public:
    /// Borrowed; what stands in it must not be emptied while codes are open.
    explicit CEdFcfDoc(NDCModel &model);
    ~CEdFcfDoc() override;

    /// Replaces the codes. With a failure there is only the feature without code, and points can be stored all the
    /// same.
    [[nodiscard]] std::optional<Failure> OnOpenDocument(const QString &path);
    /// Why a file that is there cannot serve as a code list, and what to do.
    [[nodiscard]] static std::optional<Failure> checkCodeList(const QString &path);
    /// Writes a feature-code file. A code list is saved by its collection with each change.
    [[nodiscard]] std::optional<Failure> OnSaveDocument(const QString &path);
    void close();
    bool isFeatureFile() const { return m_isFeatureFile; }
    bool IsModified() const { return m_isModified; }

    FeatureLibrary &library() { return m_library; }
    AutomapCollectionQM &automap() { return m_automap; }
    /// The feature of that code in any letter case, else the one without code.
    const FEATURE_CONTROL &featureOf(const QString &code) const;
    /// As the list writes it; one that is not there stays.
    QString listedSpelling(const QString &code) const { return hasFeature(code) ? featureOf(code).code : code; }
    /// As windows show it, also where there is none.
    QString shownCode(const QString &code) const;

    /// A code that the surveyor typed goes into the project's list, and into its file. With a failure it is in neither.
    [[nodiscard]] std::optional<Failure> addToList(const QString &code);
    /// A new feature that looks like points without code; not in the list yet.
    FEATURE_CONTROL *AddFeatureCode(const QString &code);
    /// False for the last ones: some feature there must be.
    bool DeleteFeatureCode(const FEATURE_CONTROL *feature);
    /// As long as codes may be.
    static QString TruncateCode(const QString &code) { return code.left(32); }
    static QString FilterCode(const QString &code) { return code; }

    /// "KERB,Kerb stone" for each feature, the one without code first, the others by their code.
    QStringList codes() const;
    /// By the features' numbers in place of their codes, when they came from a feature-code file.
    QStringList numericCodes() const;

    /// Takes over isWhiteMap.
    void ApplyMapColours();

    // PointRules
    bool hasFeature(const QString &code) const override;
    scene::Key styleOf(const QString &code) const override;
    bool staysOutOfSurfaces(const QString &code) const override { return featureOf(code).staysOutOfSurfaces; }
    bool showsLabel(const QString &code) const override { return featureOf(code).showLabels; }

signals:
    /// A code is new or gone. Points that carry it look different now.
    void codesChanged();

private:
    [[nodiscard]] std::optional<Failure> readCodeList(const QString &path);
    [[nodiscard]] std::optional<Failure> setAside(const QString &path, const Failure &reason);
    void insertFeatureWithoutCode();

    NDCModel &m_model;
    // Looking up is not const there, as it hands out records to change.
    mutable FeatureLibrary m_library;
    AutomapCollectionQM m_automap{*this, m_model};
    mutable QHash<QString, const FEATURE_CONTROL *> m_found; // by the code as it was asked for
    bool m_isFeatureFile = false;
    bool m_isModified = false;
};
