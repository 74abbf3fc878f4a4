// The file that describes a shader. It consists of sections, each between a line with its keyword and one with _END;
// text between the sections is ignored.

#include <unistd.h>

#include <memory>
#include <utility>

#include "core/database/dbdir.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/shader.h"
#include "core/matter/shader/shader_files.h"
#include "core/system/fileheader.h"
#include "core/system/line_reader.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"

namespace
{

using Words = std::vector<std::string>;

// Reads the lines of a section as words, without comments
class Section
{
  public:
    explicit Section(FILE *file) : lines(file) {}

    // Gets the words of the next line, at least one. False: the section has ended
    bool next(Words *words)
    {
        // Returns false both at the end mark and at the end of the file; isClosed tells which it
        // was. Don't call it again after false, as it would go on with the lines behind the
        // section.
        std::string_view line;
        while (lines.next(&line)) {
            vn_cusTrace("\tParsing [%.*s]\n", int(line.size()), line.data());
            *words = split(line);
            // Blank lines and whole comment lines are skipped here. A comment behind other words
            // stays in the list, and wordAt hides it.
            if (words->empty() || words->front().starts_with('#'))
                continue;
            closed = words->front().starts_with("_END");
            return !closed;
        }
        vn_cusTrace("\tError: EOF reached without _END\n");
        return false;
    }

    bool isClosed() const { return closed; }

  private:
    static Words split(std::string_view line)
    {
        constexpr std::string_view separators = ", \t";
        Words words;
        while (true) {
            // Skips a whole run of separators, so "scalar  size, 0.5" gives three words and no
            // empty ones. At the end find_first_not_of returns npos, which min turns into the rest
            // of the line.
            line.remove_prefix(std::min(line.find_first_not_of(separators), line.size()));
            if (line.empty())
                return words;
            words.emplace_back(line.substr(0, line.find_first_of(separators)));
            line.remove_prefix(words.back().size());
        }
    }

    LineReader lines;
    // Stays false if the file ends first. The readers return it, and readSections then gives up
    // the whole file.
    bool closed = false;
};

// The word at an index, or "" if there is none or a comment begins
std::string wordAt(const Words &words, size_t index)
{
    return index < words.size() && !words[index].starts_with('#') ? words[index] : "";
}

bool readHeader(FILE *file, VN_CustomShader *shader)
{
    Section section(file);
    Words words;
    while (section.next(&words)) {
        // Everything but OFF turns the standard parameters on, also a line without a second word
        // or with a comment in its place.
        if (words[0].starts_with("DEFAULT"))
            shader->useDefault = !wordAt(words, /*index=*/1).starts_with("OFF");
        else if (words[0].starts_with("DEBUG"))
            vn_cusDebug = 1;
    }
    return section.isClosed();
}

bool readDescription(FILE *file, VN_CustomShader *shader)
{
    // Drops the text of an earlier read, so a description that can't be read now doesn't leave the
    // old one behind.
    VN_strSet(&shader->description, nullptr);
    return vn_cusReadDescription(file, &shader->description);
}

// Whether the next line that isn't blank begins a data block. The file position stays before that line.
bool dataFollows(FILE *file)
{
    LineReader lines(file);
    std::string_view line;
    // The position is taken before each line is read, so `start` is where the line just examined
    // begins.
    for (long start = ftell(file); lines.next(&line); start = ftell(file)) {
        const size_t first = line.find_first_not_of(" \t");
        if (first == line.npos)
            continue;
        line.remove_prefix(first);
        // Goes back in both cases. A data block is then read from its first line, and any other
        // line, such as the keyword of the next section, is left for readSections.
        fseek(file, start, SEEK_SET);
        return line.starts_with("_DATA") || line.starts_with("_ANIMATION");
    }
    return false;
}

bool readDialog(FILE *file, VN_CustomShader *shader)
{
    // A file can be read more than once, and a second dialog section also comes here. The former
    // dialog and values have to go before their pointers are overwritten.
    vn_shaderDropDialog(shader);
    vn_cusDialogRead(file, &shader->dialog);
    shader->dialog.kind = VN_SHADER_DIALOG;
    char *text = dataFollows(file) ? VN_cusReadDataSection(file) : nullptr;
    // The values are parsed against the dialog, so the dialog has to be read first. Without a data
    // block defaultValues stays null, as vn_shaderDropDialog left it.
    if (text)
        shader->defaultValues = VN_cusParseDataString(&shader->dialog, text, /*constants=*/1);
    free(text);
    return true;
}

bool readPreviewer(FILE *file, VN_CustomShader *shader)
{
    std::string text;
    LineReader lines(file);
    std::string_view line;
    while (lines.next(&line)) {
        const size_t start = line.find_first_not_of(", \t");
        // Only the search for the end mark ignores leading separators. Blank lines, comments and
        // indentation are kept as they are.
        if (start != line.npos && line.substr(start).starts_with("_END")) {
            // An empty section clears the previewer. If the end mark is missing, the former text
            // stays and the file is refused.
            VN_strSet(&shader->previewer, text.empty() ? nullptr : text.c_str());
            return true;
        }
        text += std::string(line) + "\n";
    }
    vn_cusTrace("\tError: EOF reached without _END\n");
    return false;
}

struct Keyword {
    std::string_view word;
    int32_t value;
};

// The first keyword with which the word begins, or null
template <size_t count>
const Keyword *findKeyword(const Keyword (&keywords)[count], std::string_view word)
{
    // Only the beginning is compared, so "NORMALS" is found as "NORMAL". If one keyword begins
    // another, the longer one has to come first in its table. Case matters.
    for (const Keyword &keyword : keywords)
        if (word.starts_with(keyword.word))
            return &keyword;
    vn_cusTrace("\tError: Cannot recognize token [%.*s]\n", int(word.size()), word.data());
    return nullptr;
}

bool readOptions(FILE *file, VN_CustomShader *shader)
{
    static constexpr Keyword options[] = {{"NORMAL", VN_SHADEROUT_NORMALS},
                                          {"DEPTH", VN_SHADEROUT_DEPTH},
                                          {"RGBA16", VN_SHADEROUT_RGBA16},
                                          {"RGBAFP", VN_SHADEROUT_RGBA_FLOAT},
                                          {"LABEL", VN_SHADEROUT_TAGS}};
    Section section(file);
    Words words;
    while (section.next(&words)) {
        const Keyword *option = findKeyword(options, words[0]);
        const std::string state = wordAt(words, /*index=*/1);
        // Options that the section doesn't name keep their state. From 0, "DEPTH ON" gives 1,
        // "LABEL ON" then gives 3, and a later "DEPTH OFF" leaves 2.
        if (option && state.starts_with("ON"))
            shader->outputFlags |= option->value;
        else if (option && state.starts_with("OFF"))
            shader->outputFlags &= ~option->value;
        else if (option)
            vn_cusTrace("\t%s flag is neither ON nor OFF: [%s]\n", words[0].c_str(), state.c_str());
    }
    return section.isClosed();
}

bool readBuilds(FILE *file, VN_CustomShader *shader)
{
    static constexpr Keyword kinds[] = {{"CODE", VN_SHTOKEN_CODE},       {"LINK", VN_SHTOKEN_LINK},
                                        {"INCLUDE", VN_SHTOKEN_INCLUDE}, {"CFLAGS", VN_SHTOKEN_CFLAGS},
                                        {"LDFLAGS", VN_SHTOKEN_LDFLAGS}, {"CCOMP", VN_SHTOKEN_CCOMP}};
    Section section(file);
    Words words;
    // Takes one parameter from each line, so several flags need several lines. A line without a
    // parameter is stored with an empty text, which forEachBuild passes over.
    while (section.next(&words))
        if (const Keyword *kind = findKeyword(kinds, words[0]))
            shader->builds.push_back({kind->value, words.size() > 1 ? words[1] : ""});
    return section.isClosed();
}

// ---- Declarations

constexpr Keyword declarations[] = {{"declare", VN_SHTOKEN_DECLARE},
                                    {"scalar_texture", VN_SHTOKEN_SCALAR_TEXTURE}, // before "scalar"
                                    {"vector_texture", VN_SHTOKEN_VECTOR_TEXTURE},
                                    {"color_texture", VN_SHTOKEN_COLOR_TEXTURE},
                                    {"boolean", VN_SHTOKEN_BOOLEAN},
                                    {"integer", VN_SHTOKEN_INTEGER},
                                    {"scalar", VN_SHTOKEN_SCALAR},
                                    {"string", VN_SHTOKEN_STRING},
                                    {"color", VN_SHTOKEN_COLOR},
                                    {"vector", VN_SHTOKEN_VECTOR},
                                    {"transform", VN_SHTOKEN_TRANSFORM},
                                    {"light", VN_SHTOKEN_LIGHT},
                                    {"array", VN_SHTOKEN_ARRAY},
                                    {"STRUCT_BEGIN", VN_SHTOKEN_STRUCT_BEGIN},
                                    {"STRUCT_END", VN_SHTOKEN_STRUCT_END},
                                    {"ABSSTR_BEGIN", VN_SHTOKEN_ABSSTR_BEGIN},
                                    {"ABSSTR_END", VN_SHTOKEN_ABSSTR_END},
                                    {"DEFAULT_BEGIN", VN_SHTOKEN_DEFAULT_BEGIN},
                                    {"DEFAULT_END", VN_SHTOKEN_DEFAULT_END},
                                    {"IMAGE_MAP", VN_SHTOKEN_IMAGE_MAP},
                                    {"IMAGE_SEQ", VN_SHTOKEN_IMAGE_SEQ},
                                    {"model", VN_SHTOKEN_MODEL},
                                    {"rgba", VN_SHTOKEN_RGBA}};

// The token that ends the block begun by `kind`, 0 if it begins none
int endOf(int kind)
{
    return kind == VN_SHTOKEN_STRUCT_BEGIN    ? VN_SHTOKEN_STRUCT_END
           : kind == VN_SHTOKEN_ABSSTR_BEGIN  ? VN_SHTOKEN_ABSSTR_END
           : kind == VN_SHTOKEN_DEFAULT_BEGIN ? VN_SHTOKEN_DEFAULT_END
                                              : 0;
}

bool isEnd(int kind)
{
    return kind == VN_SHTOKEN_STRUCT_END || kind == VN_SHTOKEN_ABSSTR_END || kind == VN_SHTOKEN_DEFAULT_END;
}

// Whether a declaration can't stand inside a block
bool isForTopOnly(int kind)
{
    return kind == VN_SHTOKEN_DEFAULT_BEGIN || kind == VN_SHTOKEN_ABSSTR_BEGIN ||
           kind == VN_SHTOKEN_IMAGE_MAP || kind == VN_SHTOKEN_IMAGE_SEQ;
}

// The first line of a structure has the level of its members, the last line the level of what surrounds it.
bool readDeclarations(FILE *file, VN_CustomShader *shader)
{
    // A second section of declarations replaces the first one, while several sections of links add
    // up.
    shader->declarations.clear();
    // The blocks that are open now, the innermost last. Level counts only the structures among
    // them, so lines directly inside an abstract structure or a default block have level 0.
    std::vector<int> open;
    int level = 0;

    Section section(file);
    Words words;
    while (section.next(&words)) {
        const Keyword *keyword = findKeyword(declarations, words[0]);
        if (!keyword)
            continue;
        const int kind = keyword->value;
        // Outside all blocks there is nothing to end. Inside one, a default block, an abstract
        // structure or an image can't stand. Such a line is dropped, and reading goes on with the
        // next.
        if (open.empty() ? isEnd(kind) : isForTopOnly(kind)) {
            vn_cusTrace("\tError: [%s] has no place here\n", words[0].c_str());
            continue;
        }

        // Closing comes before the line is stored and so does opening. For "scalar a",
        // "STRUCT_BEGIN s", "scalar b", "STRUCT_END" the levels are 0, 1, 1, 0. findParameter
        // relies on this to pass over structures, and vn_shaderGenerateDeclare indents by it.
        if (!open.empty() && endOf(open.back()) == kind) {
            open.pop_back();
            level -= kind == VN_SHTOKEN_STRUCT_END;
        }
        if (endOf(kind)) {
            open.push_back(kind);
            level += kind == VN_SHTOKEN_STRUCT_BEGIN;
        }
        shader->declarations.push_back(
            {kind, words.size() > 1 ? words[1] : "", words.size() > 2 ? words[2] : "", level});
    }
    // Structures left open are only traced. The section still counts as read if it has its end
    // mark.
    if (level > 0)
        vn_cusTrace("\tParsing error: level at %d\n", level);
    return section.isClosed();
}

// ---- The file

constexpr struct {
    std::string_view keyword;
    bool (*read)(FILE *file, VN_CustomShader *shader);
} sections[] = {{"_FILETYPE", readHeader},        {"_DESCRIPTION", readDescription},
                {"_DIALOG_TEMPLATE", readDialog}, {"_SHADER_PREVIEWER", readPreviewer},
                {"_SHADER_LINKS", readBuilds},    {"_SHADER_DECLARE", readDeclarations},
                {"_SHADER_OPTIONS", readOptions}};

bool readSections(FILE *file, VN_CustomShader *shader)
{
    int count = 0;
    // This reader and those of the sections share one FILE. That works only as long as a reader
    // takes no more from the stream than the lines it returns, because each goes on where the
    // other stopped.
    LineReader lines(file);
    std::string_view line;
    while (lines.next(&line))
        for (const auto &section : sections)
            if (line.starts_with(section.keyword)) {
                vn_cusTrace("%.*s\n", int(line.size()), line.data());
                // A section that fails ends the reading at once, since without an end mark it has
                // used up the rest of the file. What earlier sections stored stays in the shader,
                // but `loaded` becomes 0.
                if (!section.read(file, shader))
                    return false;
                ++count;
                break;
            }
    // A file without a single known section counts as unreadable.
    return count > 0;
}

void refuse(const std::string &message)
{
    VN_displayStatusError(message.c_str());
    vn_cusTrace("%s\n", message.c_str());
}

} // namespace

std::string vn_shaderFolder(const char *library)
{
    if (!library)
        return VN_cusShaderDbRoot ? VN_cusShaderDbRoot : "";

    VN_DbInfo *db = nullptr;
    int count = 0;
    // A database of another type may have the same name, so finding the name isn't enough. The
    // type and the path have to fit too, else the result is empty as for an unknown library.
    const bool found = VN_dbDirSearchDatabaseFromName(&VN_dbdir, library, &db, &count) == VN_DBT_FOUND &&
                       db && db->type == VN_DB_SHADER_LIBRARY && db->path;
    return found ? db->path : "";
}

int vn_shaderReadFile(VN_CustomShader *shader)
{
    // The name is checked before a path is made from it, so a name that leads out of the library
    // is never opened.
    if (!shader->name || !shader->chapterInfo || !vn_isInsideLibrary(shader->name))
        return 0;
    const std::string folder = vn_shaderFolder(shader->library);
    if (folder.empty()) {
        // Each frame tries again, but the user is told only once.
        if (!std::exchange(shader->missesLibrary, true))
            refuse("The shader " + std::string(shader->name) +
                   " is left out: its library isn't listed here.");
        return 0;
    }

    const std::string path = folder + "/" + shader->name;
    // Unlike the missing library above, this is shown at every attempt, and each
    // VN_shaderGetDialog is one until the file can be read.
    if (access(path.c_str(), R_OK) != 0) {
        refuse("Shader Load Error: Cannot access [" + path + "].");
        return 0;
    }
    // The deleter closes the file on every return below. unique_ptr doesn't call it for null, so a
    // failed open needs no special case.
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(path.c_str()), fclose);
    if (!file) {
        refuse("Shader Load Error: Cannot open [" + path + "]. Check permissions.");
        return 0;
    }

    float version;
    VN_dbfileReadAscHeader(file.get(), &version, /*unused=*/0);
    // Reset for each file, so that a DEBUG line in the header of one description doesn't carry
    // over to the next.
    vn_cusDebug = 0;
    // readBuilds only appends, so a new attempt after a failed one would otherwise list the parts
    // twice.
    shader->builds.clear();
    shader->loaded = readSections(file.get(), shader);
    if (!shader->loaded)
        vn_cusTrace("\tError: EOF reached without sections\n");
    return shader->loaded;
}
