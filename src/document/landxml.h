#pragma once

#include "document/lxdocqm.h"
#include "foundation/progress.h"

#include <QIODevice>

/// Reads LandXML files of versions 1.0 to 2.0, and the points of HexagonLandXML files. Each file is read into a
/// document of its own. A broken file only gives a failure, which names the line.
class LandXML {
public:
    explicit LandXML(PercentCallback progress = {}) : m_progress(std::move(progress)) { }

    /// Reads the file and, if that succeeds, merges its content into the document, in the document's units. `units`
    /// receives those of the file.
    [[nodiscard]] std::optional<Failure> Load(const QString &path, LXDocQM &document, Units *units = nullptr);

    // To ask the surveyor before anything is merged: parse the file, look at document(), and then pass it to
    // LXDocQM::take() or drop it.
    [[nodiscard]] std::optional<Failure> ParseFile(const QString &path);
    [[nodiscard]] std::optional<Failure> Parse(QIODevice &file, const QString &name);
    LXDocQM *document() const { return m_document.get(); }
    std::unique_ptr<LXDocQM> takeDocument() { return std::move(m_document); }

private:
    PercentCallback m_progress;
    std::unique_ptr<LXDocQM> m_document;
};
