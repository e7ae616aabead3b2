#include "surface/records/surfacecommand.h"

#include "foundation/text.h"
#include "surface/records/surfacecalculator.h"
#include "surface/records/surfacewords.h"
#include "text_surface.h"

namespace {

using enum SurfaceOperation;
enum Operands { NoSurface, OneSurface, TwoSurfaces, SurfaceOrConstant, Constant };

struct Keyword {
    const char *word;
    SurfaceOperation operation;
    Operands operands;
    const char *description = "";
};

constexpr Keyword keywords[] = {{"+", Add, TwoSurfaces, "+"}, {"-", Subtract, SurfaceOrConstant, "-"},
    {"*", Multiply, TwoSurfaces, "*"}, {"/", Divide, TwoSurfaces, "/"}, {"%", Remainder, TwoSurfaces, "%"},
    {"MIn", Minimum, TwoSurfaces, "Min"}, {"MAx", Maximum, TwoSurfaces, "Max"},
    {"ABs", Absolute, OneSurface, "Absolute value"}, {"SQrt", SquareRoot, OneSurface, "Square root"},
    {"EXP", Exponential, OneSurface, "Exponential"}, {"LN", Logarithm, OneSurface, "Logarithm"},
    {"LOG", Log10, OneSurface, "Log 10"}, {"POW10", PowerOf10, OneSurface, "Power of 10"},
    {"SIn", Sine, OneSurface, "Sine"}, {"COS", Cosine, OneSurface, "Cosine"},
    {"ATan", Arctangent, SurfaceOrConstant, "Arctangent"}, {"Floor", Floor, OneSurface, "Floor"},
    {"RECip", Reciprocal, OneSurface, "Reciprocal"}, {"ASLope", AbsoluteSlope, OneSurface, "Absolute slope"},
    {"DSLope", DegreeSlope, OneSurface, "Degree slope"}, {"XSLope", SlopeInX, OneSurface, "Slope in X"},
    {"YSLope", SlopeInY, OneSurface, "Slope in Y"}, {"DELete", Delete, OneSurface}, {"CLear", Clear, OneSurface},
    {"WRite", Write, OneSurface}, {"REAd", Read, NoSurface}, {"WIndow", Window, OneSurface},
    {"CSize", CellSize, OneSurface}, {"CCount", CellCount, OneSurface}, {"CFactor", CellFactor, OneSurface},
    {"COPy", Copy, OneSurface}, {"MOve", Move, OneSurface}, {"REName", Rename, OneSurface}, {"LOad", Load, OneSurface},
    {"SAve", Save, OneSurface}, {"SEt", Set, TwoSurfaces, "Set"}, {"DESc", Describe, OneSurface},
    {"LAyer", Layer, OneSurface}, {"LIst", List, NoSurface}, {"RESidual", Residual, OneSurface, "Residual"},
    {"Trend", Trend, OneSurface, "Trend"}, {"MErge", Merge, TwoSurfaces, "Merge"},
    {"SPlice", Splice, TwoSurfaces, "Splice"}, {"Zrot", RotateZ, Constant, "Z rotation"},
    {"XTrans", TranslateX, Constant, "Translate X"}, {"YTrans", TranslateY, Constant, "Translate Y"},
    {"XSCale", ScaleX, Constant, "Scale X"}, {"YSCale", ScaleY, Constant, "Scale Y"}, {"Offset", Offset, OneSurface},
    {"?", Keywords, NoSurface}};

const QString currentName = QStringLiteral(".");

class Command {
public:
    Command(SurfaceStore &store, const Keyword &keyword, const std::optional<QString> &secondText, double constant)
        : m_store(store),
          m_keyword(keyword),
          m_secondText(secondText),
          m_constant(constant)
    {
    }

    void run(const QString &givenName, bool prompts)
    {
        const QString name = givenName.isEmpty() ? currentName : givenName;
        switch (m_keyword.operation) {
        case Keywords:
            return printKeywords();
        case List:
            return m_store.nv_surface_list();
        case Read:
            return print(m_store.nv_nvb_read_file(givenName, prompts));
        case Write:
            if (const auto path = secondText(QStringLiteral("Write NVB File")))
                print(m_store.nv_nvb_write_file(name, *path, false));
            return;
        case Save:
            copy(m_store.current(), givenName);
            return;
        default:
            if (m_keyword.operation == Clear && name == u"*")
                m_store.nv_surface_clear_all();
            else if (nv_surface *surface = m_store.nv_surface_find(name))
                runOn(*surface);
        }
    }

private:
    struct Operand {
        nv_surface *surface = nullptr;
        double constant = 0;
    };

    void runOn(nv_surface &surface)
    {
        switch (m_keyword.operation) {
        case Delete:
            return m_store.remove(surface);
        case Clear:
            return clear(surface);
        case Rename:
            return rename(surface);
        case Copy:
        case Move:
            return copyOrMove(surface);
        case Load:
            copy(surface, currentName);
            return;
        case Describe:
            return m_store.nv_surface_set_description(surface, m_secondText);
        case Layer:
            return m_store.nv_surface_set_layer(surface, m_secondText);
        case Residual:
        case Trend:
            if (auto result = nv_surface_residual(surface, m_keyword.operation, m_store.settings()))
                m_store.put(std::move(*result));
            return;
        default:
            calculate(surface);
        }
    }

    void print(const QString &text) { m_store.host().cad_printf(u'\n' + text); }
    void print(const std::optional<Failure> &failure)
    {
        if (failure)
            print(failure->text);
    }

    std::optional<QString> ask(const QString &prompt)
    {
        const HostAnswer answer = m_store.host().cad_getstring(prompt);
        return answer.result == HostNormal ? std::optional(answer.text) : std::nullopt;
    }
    std::optional<QString> secondText(const QString &prompt) { return m_secondText ? m_secondText : ask(prompt); }

    void printKeywords()
    {
        constexpr int maxLineLength = 64, minLineLength = 60;
        QStringList words;
        for (const Keyword &keyword : keywords)
            words << QLatin1String(keyword.word);
        QString rest = words.join(u' ');
        while (rest.size() > maxLineLength && rest.indexOf(u' ', minLineLength) > 0) {
            const qsizetype cut = rest.indexOf(u' ', minLineLength);
            print(rest.left(cut));
            rest.remove(0, cut + 1);
        }
        print(rest);
    }

    bool isGoodTarget(const nv_surface &source, const QString &target)
    {
        if (const auto reason = nv_check_surface_name(target); reason && target != currentName) {
            m_store.host().cad_alert(CLoadStr(text::SurfaceNameRefused).arg(*reason));
            return false;
        }
        if (target == source.shownName())
            print(QStringLiteral("Different surface name required"));
        return target != source.shownName();
    }

    bool copy(const nv_surface &source, const QString &target)
    {
        if (!isGoodTarget(source, target.toUpper()))
            return false;
        nv_surface made = nv_surface_copy(source, target.toUpper());
        if (nv_surface *old = m_store.nv_surface_find(target))
            m_store.remove(*old);
        m_store.put(std::move(made));
        return true;
    }

    void copyOrMove(nv_surface &source)
    {
        const bool isCurrent = source.name.isEmpty();
        const auto target = secondText(isCurrent ? QStringLiteral("\nTo:") : QStringLiteral("\nTo: <.>"));
        if (target && target->isEmpty() && isCurrent)
            print(QStringLiteral("Surface name required"));
        else if (target && copy(source, target->isEmpty() ? currentName : *target) && m_keyword.operation == Move)
            m_store.remove(source);
    }

    void rename(nv_surface &surface)
    {
        const auto target = surface.name.isEmpty() ? currentName : secondText(QStringLiteral("\nTo:"));
        if (target == currentName)
            return print(QStringLiteral("Can not rename current surface"));
        if (!target || !isGoodTarget(surface, target->toUpper()))
            return;
        if (m_store.nv_surface_find(*target))
            return print(QStringLiteral("Different surface name required"));
        surface.name = target->toUpper();
    }

    std::optional<QString> askForParts(const nv_surface &surface)
    {
        QString choices = QStringLiteral("(A) All");
        if (!surface.points.empty())
            choices += surface.break_vertices.empty() ? u"/(P) Points" : u"/(P) Points-Breaks";
        choices += surface.tin() ? u"/(T) Tin" : u"";
        choices += surface.derivatives.empty() ? u"" : u"/(D) Derivatives";
        choices += surface.grid ? u"/(G) Grid" : u"";
        choices += surface.tgrid ? u"/(R) tgRid" : u"";
        print(choices + u' ');
        const HostAnswer answer = m_store.host().cad_getstring(QStringLiteral("<A>: "));
        return answer.result == HostNormal || answer.result == HostNoInput ? std::optional(answer.text) : std::nullopt;
    }

    void clear(nv_surface &surface)
    {
        constexpr std::pair<char16_t, int> letters[] = {{u'A', ~0}, {u'P', PointsPart}, {u'T', TinPart},
            {u'D', DerivativesPart}, {u'G', GridPart}, {u'R', TgridPart}};
        const auto chosen = m_secondText ? m_secondText : askForParts(surface);
        if (!chosen)
            return;
        for (const auto &[letter, parts] : letters) {
            if (chosen->isEmpty() || chosen->contains(QChar(letter), Qt::CaseInsensitive))
                nv_surface_clear_parts(surface, parts);
        }
        if (!surface.name.isEmpty() && surface.points.empty() && !surface.grid && !surface.tgrid)
            m_store.remove(surface);
    }

    std::optional<Operand> secondOperand()
    {
        const Operands form = m_keyword.operands;
        if (form == OneSurface || (m_secondText && m_secondText->isEmpty() && m_constant != 0))
            return Operand{nullptr, m_constant};
        std::optional<QString> text = m_secondText;
        if (!text || text->isEmpty()) {
            print(QStringLiteral("Second surface or constant"));
            text = ask(form == SurfaceOrConstant ? QStringLiteral("<none>: ") : QStringLiteral(": "));
        }
        if (!text || text->isEmpty())
            return text ? std::optional(Operand{nullptr, 1}) : std::nullopt;
        if (nv_surface *surface = m_store.nv_surface_find(*text))
            return Operand{form == Constant ? nullptr : surface, m_constant};
        bool isNumber = false;
        if (const double number = text->toDouble(&isNumber); isNumber && nv_starts_number(*text))
            return Operand{nullptr, number};
        print(CLoadStr(text::SurfaceNotFound));
        return std::nullopt;
    }

    void calculate(const nv_surface &first)
    {
        const std::optional<Operand> operand = secondOperand();
        if (!operand)
            return;
        const nv_surface *second = operand->surface;
        if (m_keyword.operands == TwoSurfaces && !second)
            return print(QStringLiteral("Second surface required"));
        const SurfaceSettings &settings = m_store.settings();
        nv_surface result = nv_surface_calc(
            m_keyword.operation, first, second ? std::optional(*second) : std::nullopt, operand->constant, settings);
        const QString word = QLatin1String(m_keyword.description);
        const QString other = second ? second->shownName() : nv_format_real(operand->constant);
        if (m_keyword.operands == OneSurface)
            result.description = QStringLiteral("%1 %2").arg(word, first.shownName()).trimmed();
        else
            result.description = QStringLiteral("%1 %2 %3").arg(first.shownName(), word, other);

        // Build for the result the kinds of model that its operands have.
        const nv_surface &also = second && m_keyword.operation >= Merge ? *second : first;
        if (first.tgrid || also.tgrid)
            nv_tgrid_build_current(result, settings);
        if ((first.grid || also.grid) && !result.grid)
            nv_grid_build(result, GridMethod::Standard, settings);
        if (first.tin() || also.tin())
            nv_tin_build(result, settings);
        m_store.put(std::move(result));
        m_store.SelectSurface(currentName);
    }

    SurfaceStore &m_store;
    const Keyword &m_keyword;
    std::optional<QString> m_secondText;
    double m_constant;
};

} // namespace

std::optional<int> surfaceKeywordRow(const QString &keyword)
{
    for (int row = 0; row < int(std::size(keywords)); ++row) {
        const QString word = QLatin1String(keywords[row].word);
        const auto capitals = std::ranges::count_if(word, [](QChar letter) { return !letter.isLower(); });
        if (keyword.size() >= capitals && word.startsWith(keyword, Qt::CaseInsensitive))
            return row;
    }
    return std::nullopt;
}

void nv_surface_command(SurfaceStore &store, int row, const QString &name, bool prompts,
    const std::optional<QString> &secondText, double constant)
{
    if (row >= 0 && row < int(std::size(keywords)))
        Command(store, keywords[row], secondText, constant).run(name, prompts);
}
