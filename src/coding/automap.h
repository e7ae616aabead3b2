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

/// How the map shows a feature code: its line in the project's code list, and the segment from which its points take
/// their look. Fields that this program does not know are kept.
///
/// The functions from SetMarkerSize() on are changes by the surveyor. They save the list at once. If that fails, they
/// return the reason, but the look on the map has changed all the same. Values out of range change nothing.
class AutomapObjectQM {
public:
    /// The fields of a line, numbered from 1.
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
    /// Returns the look of a symbol, such as "(*)". Numbers out of range have the look of number 10.
    static const char *symbolText(int number);

    AutomapObjectQM(AutomapCollectionQM &list, FEATURE_CONTROL &feature) : m_list(list), m_feature(&feature) { }

    QString getName() const { return m_name; }
    void setName(const QString &code) { m_name = code; }
    FEATURE_CONTROL &feature() const { return *m_feature; }
    /// Returns the segment from which points and figures of this code take their look.
    scene::Key styleSegment() const;

    // The line
    void SetLine(const QString &line);
    QString line() const { return m_fields.join(QLatin1Char(',')); }
    int FieldCount() const { return static_cast<int>(m_fields.size()); }
    /// Returns a field without quotes and surrounding blanks, or an empty text if the line does not have it.
    QString field(int number) const;
    /// Returns whether the line asks for smooth curves where points are joined. Lists written by this program leave the
    /// field empty, which means straight lines.
    bool hasSmoothLines() const;
    void SetField(int number, const QString &text);
    void SetFieldInt(int number, int value) { SetField(number, QString::number(value)); }
    void SetFieldFloat(int number, double value) { SetField(number, QString::number(value, 'f', 6)); }
    /// Writes the values of the feature record into the line.
    void LoadFromCode();

    void CreateStyleSegment(const QString &code);
    /// Sets the colours again after the map has become black or white.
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
    FEATURE_CONTROL *m_feature; // owned by the library, which outlives the list
    QString m_name;
    QStringList m_fields; // as written in the file
};

/// The project's feature codes in the order of their list file. The file is always rewritten as a whole.
class AutomapCollectionQM {
public:
    /// Borrows both arguments, which must outlive this object.
    AutomapCollectionQM(CEdFcfDoc &codes, NDCModel &model) : m_codes(codes), m_model(model) { }

    /// Emits CEdFcfDoc::codesChanged(), because a code has got another meaning.
    void emitCodesChanged();
    auto begin() const { return m_objects.begin(); }
    auto end() const { return m_objects.end(); }
    int size() const { return static_cast<int>(m_objects.size()); }
    /// Returns the entry of a code in any letter case, the first if there are several, or nullptr.
    AutomapObjectQM *find(const QString &code) const { return m_byCode.value(codeKey(code)); }

    /// Adds a code. Returns nullptr if the code is not allowed or is there already. The caller must then call
    /// LoadFromCode() and SaveCodeList().
    AutomapObjectQM *AddCode(const QString &code);
    /// Removes all lines of the code and their feature records. The caller must save the list.
    void RemoveCode(const QString &code);
    [[nodiscard]] std::optional<Failure> SaveCodeList(const QString &path = {});
    void RemoveAll();

    /// When another list replaces the project's, the codes that it lacks stay for the points that have them.
    /// addMissingCodes() appends them to `list` and returns them; removeUnused() then removes those that no point has.
    static QStringList addMissingCodes(QString &list, const QString &former);
    [[nodiscard]] std::optional<Failure> removeUnused(const QStringList &codes, const QSet<QString> &used);

    /// Returns the first line of a new list, with its line break.
    static QByteArray standardHeader();

    // For the reader of the list file
    void SetListText(const QString &header) { m_header = header; }
    void setPath(const QString &path) { m_path = path; }
    const QString &path() const { return m_path; }
    AutomapObjectQM &append(FEATURE_CONTROL &feature, const QString &line);

    NDCModel &model() const { return m_model; }
    bool isWhiteMap() const;
    /// Returns a colour of the map's palette, or the foreground colour if it would be invisible on the background.
    scene::Colour visible(int index) const;

private:
    CEdFcfDoc &m_codes;
    NDCModel &m_model;
    QString m_path;
    QString m_header; // first line of the file, with its line break
    std::vector<std::unique_ptr<AutomapObjectQM>> m_objects;
    QHash<QString, AutomapObjectQM *> m_byCode;
};
