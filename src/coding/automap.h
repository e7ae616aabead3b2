#pragma once

#include "datamodel/samecode.h"
#include "foundation/failure.h"
#include "kit/scene/scene.h"

#include <QHash>
#include <QSet>
#include <QStringList>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

struct FEATURE_CONTROL;
class AutomapCollectionQM;
class CEdFcfDoc;
class NDCModel;

/// How the map shows a feature code: its line of the project's code list, and the segment that its points take their
/// look from. Fields that this program does not know are kept.
///
/// The Set operations are the surveyor's changes. They are in the file on return; a failure says why not, and the look
/// on the map has changed all the same. Values out of range change nothing.
class AutomapObjectQM {
public:
    /// Numbered from 1.
    enum Field {
        Code = 1,
        Description = 2,
        Connect = 12,
        LineLayer = 13,
        LineColour = 15,
        Lines = 17,
        MarkerSymbol = 21,
        MarkerSize = 22,
        MarkerColour = 23,
        OutOfSurface = 24,
        Zone = 32
    };
    static constexpr int markerSymbols = 27;
    /// The look of a symbol number: "(*)"; that of number 10 for numbers out of range.
    static const char *symbolText(int number);

    AutomapObjectQM(AutomapCollectionQM &list, FEATURE_CONTROL &feature) : m_list(list), m_feature(&feature) { }

    QString getName() const { return m_name; }
    void setName(const QString &code) { m_name = code; }
    FEATURE_CONTROL &feature() const { return *m_feature; }
    /// Points and figures of this code take their look from here.
    scene::Key styleSegment() const;

    // The line
    void SetLine(const QString &line);
    QString line() const { return m_fields.join(QLatin1Char(',')); }
    int FieldCount() const { return static_cast<int>(m_fields.size()); }
    /// Without quotes and blanks around it; empty when the line has no such field.
    QString field(int number) const;
    void SetField(int number, const QString &text);
    void SetFieldInt(int number, int value) { SetField(number, QString::number(value)); }
    void SetFieldFloat(int number, double value) { SetField(number, QString::number(value, 'f', 6)); }
    /// Writes what the feature record says into the line.
    void LoadFromCode();

    void CreateStyleSegment(const QString &code);
    /// After the map turned black or white.
    void ApplyColours();

    [[nodiscard]] std::optional<Failure> SetMarkerSize(double size);
    [[nodiscard]] std::optional<Failure> SetMarkerSymbol(int number);
    [[nodiscard]] std::optional<Failure> SetMarkerColour(int index);
    [[nodiscard]] std::optional<Failure> SetLineColour(int index);
    [[nodiscard]] std::optional<Failure> SetConnect(bool isConnected);
    [[nodiscard]] std::optional<Failure> SetExcludeFromSurface(bool isExcluded);
    [[nodiscard]] std::optional<Failure> SetLineLayer(const QString &layer);
    [[nodiscard]] std::optional<Failure> SetDescText(const QString &description);

private:
    void ApplyMarkerSymbol(int number);
    bool ApplyMarkerSize(double size);
    bool ApplyMarkerColour(int index);
    bool ApplyLineColour(int index);
    [[nodiscard]] std::optional<Failure> save(int field, const QString &text);

    AutomapCollectionQM &m_list;
    FEATURE_CONTROL *m_feature; // of the library, which outlives the list
    QString m_name;
    QStringList m_fields; // as they stand in the file
};

/// The project's feature codes in the order of their list file. Each change rewrites the file as a whole.
class AutomapCollectionQM {
public:
    /// Both borrowed.
    AutomapCollectionQM(CEdFcfDoc &codes, NDCModel &model) : m_codes(codes), m_model(model) { }

    /// Tells those who follow the codes that one of them means something else now.
    void emitCodesChanged();
    auto begin() const { return m_objects.begin(); }
    auto end() const { return m_objects.end(); }
    int size() const { return static_cast<int>(m_objects.size()); }
    /// By its code in any letter case; the first of several.
    AutomapObjectQM *find(const QString &code) const { return m_byCode.value(codeKey(code)); }

    /// Null for a code that cannot be in the list or is there already. To be followed by LoadFromCode and SaveCodeList.
    AutomapObjectQM *AddCode(const QString &code);
    /// Takes the code and its feature record away; the caller saves.
    void RemoveCode(const QString &code);
    [[nodiscard]] std::optional<Failure> SaveCodeList(const QString &path = {});
    void RemoveAll();

    /// When another list takes the place of the project's, the codes that it lacks stay for the points that have them.
    /// The first of the two puts them behind those of the list, and answers them.
    static QStringList addMissingCodes(QString &list, const QString &former);
    [[nodiscard]] std::optional<Failure> removeUnused(const QStringList &codes, const QSet<QString> &used);

    /// The first line of a list that is made here, with its line break.
    static QByteArray standardHeader();

    // For the reader of the list file
    void SetListText(const QString &header) { m_header = header; }
    void setPath(const QString &path) { m_path = path; }
    const QString &path() const { return m_path; }
    AutomapObjectQM &append(FEATURE_CONTROL &feature, const QString &line);

    NDCModel &model() const { return m_model; }
    bool isWhiteMap() const;
    /// Where a colour of the map's table would not be seen, it becomes the foreground.
    scene::Colour visible(int index) const;

private:
    CEdFcfDoc &m_codes;
    NDCModel &m_model;
    QString m_path;
    QString m_header; // with its line break
    std::vector<std::unique_ptr<AutomapObjectQM>> m_objects;
    QHash<QString, AutomapObjectQM *> m_byCode;
};
