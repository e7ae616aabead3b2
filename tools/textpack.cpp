// Makes the headers of text names and the base text library from the text tables:
//   textpack OUTPUT_FOLDER TABLE.tsv...
// A table line holds number, name and wording, parted by tabs; lines that begin with # are remarks.
// \n stands for a line break. A number or name that occurs twice, anywhere, ends the build.
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <sstream>
#include <string>

namespace {

struct Text {
    std::string name;
    std::string wording;
};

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

// An unchanged file keeps its time, so that nothing is built again.
void writeIfChanged(const std::filesystem::path &path, const std::string &content)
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

} // namespace

int main(int argc, char **argv)
{
    if (argc < 3)
        fail("textpack", "usage: textpack OUTPUT_FOLDER TABLE.tsv...");
    const std::filesystem::path folder = argv[1];
    std::map<int, Text> texts;
    std::map<std::string, std::string> names;

    for (int i = 2; i < argc; ++i) {
        const std::filesystem::path table = argv[i];
        std::ifstream file(table);
        if (!file)
            fail(table.string(), "cannot be read");
        std::string header = "// Made from " + table.filename().string()
            + ".\n#pragma once\n\n#include \"text.h\"\n\nnamespace text {\n\n";
        std::string line;
        for (int number = 1; std::getline(file, line); ++number) {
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
            if (const auto [at, isNew] = names.emplace(name, place); !isNew)
                fail(place, "the name " + name + " is taken at " + at->second);
            if (const auto [at, isNew] = texts.emplace(id, Text{name, line.substr(second + 1)}); !isNew)
                fail(place, "the number " + std::to_string(id) + " is taken by " + at->second.name);
            header += "inline constexpr int " + name + " = " + std::to_string(id) + ";\n";
        }
        writeIfChanged(folder / ("text_" + table.stem().string() + ".h"), header + "\n} // namespace text\n");
    }

    std::string library = "#include \"text.h\"\n\nconst BaseText baseTexts[] = {\n";
    for (const auto &[id, text] : texts)
        library += "    {" + std::to_string(id) + ", " + quoted(text.wording) + "},\n";
    library += "};\nconst int baseTextCount = " + std::to_string(texts.size()) + ";\n";
    writeIfChanged(folder / "base_texts.cpp", library);
}
