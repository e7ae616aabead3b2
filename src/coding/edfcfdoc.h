#pragma once

#include "coding/automap.h"
#include "datamodel/tables/featurecodes.h"
#include "document/points/cgpointqm.h"

#include <QObject>

/// The open project's feature codes with their look on the map, read from its code list (PROJECT_automap.csv) or from a
/// feature-code file (.FCF). The first feature is for points without a known code; its own code is empty.
class CEdFcfDoc : public QObject, public PointRules {
    Q_OBJECT

public:
    /// Borrows `model`. Its content must not be cleared while codes are open.
    explicit CEdFcfDoc(NDCModel &model);
    ~CEdFcfDoc() override;

    /// Replaces the codes by those of a file. If that fails, only the feature without a code is left, and points can
    /// still be stored.
    [[nodiscard]] std::optional<Failure> OnOpenDocument(const QString &path);
    /// Returns why an existing file cannot be used as a code list and what to do, or nullopt if it can be used.
    [[nodiscard]] static std::optional<Failure> checkCodeList(const QString &path);
    /// Saves a feature-code file. A code list is saved by AutomapCollectionQM with each change.
    [[nodiscard]] std::optional<Failure> OnSaveDocument(const QString &path);
    void close();
    bool isFeatureFile() const { return m_isFeatureFile; }
    bool IsModified() const { return m_isModified; }

    FeatureLibrary &library() { return m_library; }
    AutomapCollectionQM &automap() { return m_automap; }
    /// Returns the feature of this code in any letter case, or else the feature without a code.
    const FEATURE_CONTROL &featureOf(const QString &code) const;
    /// Returns the code in the spelling of the list, or unchanged if the list does not have it.
    QString listedSpelling(const QString &code) const { return hasFeature(code) ? featureOf(code).code : code; }
    /// Returns the code as windows show it. For an empty one, that is a text which says that there is none.
    QString shownCode(const QString &code) const;

    /// Adds a typed code to the project's list and saves the list. If that fails, the list does not have the code.
    [[nodiscard]] std::optional<Failure> addToList(const QString &code);
    /// Adds a feature to the library that looks like points without a code. The code list does not have it yet.
    FEATURE_CONTROL *AddFeatureCode(const QString &code);
    /// Returns false if the feature is unknown or the last one, because the library needs at least one.
    bool DeleteFeatureCode(const FEATURE_CONTROL *feature);
    /// Returns the code, cut to the length that codes may have.
    static QString TruncateCode(const QString &code) { return code.left(32); }
    static QString FilterCode(const QString &code) { return code; }

    /// Returns a text such as "KERB,Kerb stone" for each feature: first the one without a code, then the others sorted
    /// by code.
    QStringList codes() const;
    /// Returns the same with the features' numbers instead of their codes. It is empty unless they came from a
    /// feature-code file.
    QStringList numericCodes() const;

    /// Updates the look of all codes after `isWhiteMap` has changed.
    void ApplyMapColours();

    // PointRules
    bool hasFeature(const QString &code) const override;
    scene::Key styleOf(const QString &code) const override;
    bool staysOutOfSurfaces(const QString &code) const override { return featureOf(code).staysOutOfSurfaces; }
    bool showsLabel(const QString &code) const override { return featureOf(code).showLabels; }

signals:
    /// Codes were added, removed or changed, so points that have them look different.
    void codesChanged();

private:
    [[nodiscard]] std::optional<Failure> readCodeList(const QString &path);
    [[nodiscard]] std::optional<Failure> setAside(const QString &path, const Failure &reason);
    void insertFeatureWithoutCode();

    NDCModel &m_model;
    // Mutable, because the search functions of the library are not const: they return features that may be changed.
    mutable FeatureLibrary m_library;
    AutomapCollectionQM m_automap{*this, m_model};
    // results of featureOf(), by the code in the spelling that was asked for
    mutable QHash<QString, const FEATURE_CONTROL *> m_found;
    bool m_isFeatureFile = false;
    bool m_isModified = false;
};
