// Packs the text tables of one language.
//   textpack VERSION OUTPUT_FOLDER TABLE.tsv...            English: the headers of text names and the base text library
//   textpack VERSION OUTPUT.lang TABLE.tsv... -- EN.tsv... another language: the library that is loaded at start
// A table line holds number, name and wording, parted by tabs; lines that begin with # are remarks.
// \n stands for a line break. A number or name that occurs twice, anywhere, ends the build, and so does a
// translation whose number and name are not a line of the English tables.
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

namespace {

namespace fs = std::filesystem;

struct Text {
    std::string name;
    std::string wording;
    fs::path table;
};
using Texts = std::map<int, Text>;

[[noreturn]] void fail(const std::string &place, const std::string &reason)
{
    std::cerr << place << ": error: " << reason << '\n';
    std::exit(1);
}

bool isName(const std::string &name)
{
    if (name.empty() || !std::isalpha(static_cast<unsigned char>(name[0])))
        return false;
    for (const unsigned char c : name)
        if (!std::isalnum(c) && c != '_')
            return false;
    return true;
}

void readTable(const fs::path &table, Texts &texts, std::set<std::string> &names)
{
    std::ifstream file(table);
    if (!file)
        fail(table.string(), "cannot be read");
    std::string line;
    for (int number = 1; std::getline(file, line); ++number) {
        if (!line.empty() && line.back() == '\r')
            line.pop_back();
        if (line.empty() || line[0] == '#')
            continue;
        const std::string place = table.string() + ':' + std::to_string(number);
        const auto first = line.find('\t');
        const auto second = first == std::string::npos ? first : line.find('\t', first + 1);
        if (second == std::string::npos)
            fail(place, "a line holds number, name and wording, parted by tabs");
        const int id = std::atoi(line.substr(0, first).c_str());
        const std::string name = line.substr(first + 1, second - first - 1);
        if (id <= 0 || !isName(name))
            fail(place, "not a number and a name");
        if (!names.insert(name).second)
            fail(place, "the name " + name + " is taken");
        if (const auto [at, isNew] = texts.emplace(id, Text{name, line.substr(second + 1), table}); !isNew)
            fail(place,
                "the number " + std::to_string(id) + " is taken by " + at->second.name + " in "
                    + at->second.table.string());
    }
}

Texts readTables(const std::vector<fs::path> &tables)
{
    Texts texts;
    std::set<std::string> names;
    for (const fs::path &table : tables)
        readTable(table, texts, names);
    return texts;
}

std::string quoted(const std::string &wording)
{
    std::string literal = "\"";
    for (std::size_t i = 0; i < wording.size(); ++i) {
        const char c = wording[i];
        if (c == '\\' && i + 1 < wording.size() && wording[i + 1] == 'n') {
            literal += "\\n";
            ++i;
        } else if (c == '"' || c == '\\') {
            literal += '\\';
            literal += c;
        } else {
            literal += c;
        }
    }
    return literal + '"';
}

// An unchanged file keeps its time, so that nothing that depends on it is built again.
void writeIfChanged(const fs::path &path, const std::string &content)
{
    std::ifstream old(path, std::ios::binary);
    std::stringstream present;
    present << old.rdbuf();
    if (old && present.str() == content)
        return;
    std::ofstream file(path, std::ios::binary);
    file << content;
    if (!file.flush())
        fail(path.string(), "cannot be written");
}

void packEnglish(const std::string &version, const fs::path &folder, const std::vector<fs::path> &tables)
{
    const Texts texts = readTables(tables);
    std::map<fs::path, std::string> headers;
    for (const fs::path &table : tables)
        headers[table] = "// Made from " + table.filename().string()
            + ".\n#pragma once\n\n#include \"foundation/text.h\"\n\nnamespace text {\n\n";
    std::string library = "#include \"foundation/text.h\"\n\nconst char baseTextVersion[] = " + quoted(version)
        + ";\nconst BaseText baseTexts[] = {\n";
    for (const auto &[id, text] : texts) {
        headers[text.table] += "inline constexpr int " + text.name + " = " + std::to_string(id) + ";\n";
        library += "    {" + std::to_string(id) + ", " + quoted(text.wording) + "},\n";
    }
    for (const auto &[table, header] : headers)
        writeIfChanged(folder / ("text_" + table.stem().string() + ".h"), header + "\n} // namespace text\n");
    library += "};\nconst int baseTextCount = " + std::to_string(texts.size()) + ";\n";
    writeIfChanged(folder / "base_texts.cpp", library);
}

void packLanguage(const std::string &version, const fs::path &output, const std::vector<fs::path> &tables,
    const std::vector<fs::path> &englishTables)
{
    const Texts english = readTables(englishTables);
    std::string library = "Quillmark texts " + version + '\n';
    for (const auto &[id, text] : readTables(tables)) {
        const auto original = english.find(id);
        if (original == english.end() || original->second.name != text.name)
            fail(text.table.string(), std::to_string(id) + ' ' + text.name + " is no English text");
        library += std::to_string(id) + '\t' + text.wording + '\n';
    }
    writeIfChanged(output, library);
}

} // namespace

int main(int argc, char **argv)
{
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments.size() < 3)
        fail("textpack", "usage: textpack VERSION OUTPUT TABLE.tsv... [-- ENGLISH_TABLE.tsv...]");
    std::vector<fs::path> tables;
    std::vector<fs::path> englishTables;
    bool isEnglish = false;
    for (std::size_t i = 2; i < arguments.size(); ++i) {
        if (arguments[i] == "--")
            isEnglish = true;
        else
            (isEnglish ? englishTables : tables).push_back(arguments[i]);
    }
    if (isEnglish)
        packLanguage(arguments[0], arguments[1], tables, englishTables);
    else
        packEnglish(arguments[0], arguments[1], tables);
}
