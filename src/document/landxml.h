#pragma once

#include "document/lxdocqm.h"

#include <QIODevice>

#include <functional>

/// Reads LandXML files, of editions 1.0 to 2.0, and the points of HexagonLandXML files. A file is read into a document
/// of its own; a broken one gives a failure that names the line, and nothing else.
class LandXML {
public:
    /// Hears how far reading is, from 0 to 100; false stops it.
    using Progress = std::function<bool(int percent)>;

    explicit LandXML(Progress progress = {}) : m_progress(std::move(progress)) { }

    /// Reads the file and, when all of it is sound, puts its content into the document, in that document's units.
    /// `units` gets those of the file.
    [[nodiscard]] std::optional<Failure> Load(const QString &path, LXDocQM &document, Units *units = nullptr);

    // In steps, for asking the surveyor in between: document() can be looked at, then handed to LXDocQM::take, or
    // dropped.
    [[nodiscard]] std::optional<Failure> ParseFile(const QString &path);
    [[nodiscard]] std::optional<Failure> Parse(QIODevice &file, const QString &name);
    LXDocQM *document() const { return m_document.get(); }
    std::unique_ptr<LXDocQM> takeDocument() { return std::move(m_document); }

private:
    Progress m_progress;
    std::unique_ptr<LXDocQM> m_document;
};
