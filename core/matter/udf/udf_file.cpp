// The parameter file of a shader instance: which shader it uses, and its values.

#include "core/matter/udf.h"

#include <charconv>
#include <memory>
#include <stdlib.h>
#include <string>
#include <string_view>
#include <unistd.h>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/shader.h"
#include "core/system/fileheader.h"
#include "core/system/line_reader.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"

// Saves an instance as a header, a _FILETYPE block with one keyword per line and the values as
// text, and reads this back. VN_udfWrite builds the file through NewFile and clears the dirty mark
// only once the file is kept. vn_udfReadFile lets readEntries hand each line of the block to a
// reader for its keyword, and then takes the data section unparsed. DATABASE has to stand before
// NAME, because the shader is searched in the database known at that moment. Internal instances
// are neither written nor read.
static constexpr std::string_view delimiters = ", \t";

// A line end inside a text would begin a new entry of the file.
static std::string oneLine(const char *text)
{
    std::string line = text;
    for (char &c : line)
        if (c == '\n' || c == '\r')
            c = ' ';
    return line;
}

// A null text leaves the whole entry out, so that the reader keeps its default for it.
static void writeEntry(FILE *file, const char *keyword, const char *text)
{
    if (text)
        fprintf(file, "%s\t\"%s\"\n", keyword, oneLine(text).c_str());
}

static void writeHeaderBlock(FILE *file, const __VN_UDF *instance)
{
    // A stored header text is written as it is and takes the place of all the entries below,
    // including the order and the shader's name.
    if (instance->headerText) {
        fprintf(file, "%s\n\n", instance->headerText);
        return;
    }

    fprintf(file, "\n_FILETYPE\nORDER %d\n", instance->order);
    // Stays in front of NAME: readShaderName searches in the database that this entry has set.
    writeEntry(file, "DATABASE", instance->database);
    writeEntry(file, "NAME", instance->shader ? instance->shader->name : nullptr);
    writeEntry(file, "DESCRIPTION", instance->description);
    // Is written without quotes, unlike the other texts. Reading only traces this entry and
    // doesn't store it.
    if (instance->version)
        fprintf(file, "VERSION\t%s\n", oneLine(instance->version).c_str());
    fputs("_END\n\n", file);
}

// Returns 1 only if the file was kept. The chapter supplies the tag for the header, so one without
// chapter info can't be written.
int VN_udfWrite(__VN_UDF *instance, const char *path, int chapter, float version)
{
    if (!instance || !path || instance->internal)
        return 0;
    const VN_ChapInfo *info = VN_chapInfoFromChapId(chapter);
    NewFile target(path);
    if (!info || !target.file())
        return 0;

    // Corrects the instance itself, not just the file, as orders count from 1.
    if (instance->order < 1)
        instance->order = 1;
    VN_dbfileWriteAscHeader(target.file(), version, int(info->tag));
    writeHeaderBlock(target.file(), instance);

    // A text that was made only for the file is freed, since the lists may change before the next save.
    const bool hadText = instance->valuesText != nullptr;
    // If no text can be made, the file is still kept, with only its header and block.
    if (vn_udfValuesToText(instance))
        fputs(instance->valuesText, target.file());
    if (!hadText)
        VN_strSet(&instance->valuesText, nullptr);

    if (!target.keep())
        return 0;
    // Is done last: after a failed save the instance keeps its dirty mark, so the changes still
    // count as unsaved.
    vn_udfSetDirty(instance, /*dirty=*/0);
    return 1;
}

// ---- Reading

static std::string_view skipDelimiters(std::string_view text)
{
    // substr throws if the start lies behind the end, so for a text of delimiters only npos is
    // limited to the size, which gives an empty view.
    return text.substr(std::min(text.find_first_not_of(delimiters), text.size()));
}

static std::string_view firstWord(std::string_view text)
{
    text = skipDelimiters(text);
    return text.substr(0, text.find_first_of(delimiters));
}

// The quoted text, else the first word; "" if there are only blanks.
static std::string quotedName(std::string_view text)
{
    text = skipDelimiters(text);
    // All leading quotes are skipped, so "" gives an empty name. Without a quote in front the name
    // ends at the first blank, tab or comma.
    if (text.starts_with('"'))
        text.remove_prefix(std::min(text.find_first_not_of('"'), text.size()));
    else
        text = firstWord(text);
    // A quoted name may hold blanks. If the closing quote is missing, it runs to the end of the
    // line.
    text = text.substr(0, text.find('"'));

    // A name made only of blanks, tabs and commas counts as none.
    return skipDelimiters(text).empty() ? "" : std::string(text);
}

// True for an empty text, and for one that begins a comment.
static bool isMissing(std::string_view text)
{
    // Only a bare '#' begins a comment; a quoted name such as "#1" begins with its quote and is
    // accepted.
    const std::string_view word = firstWord(text);
    return word.empty() || word[0] == '#';
}

static void readDatabase(__VN_UDF *instance, std::string_view text)
{
    vn_cusTrace("\t\tDATABASE token found\n");
    // Returning here keeps the default database that vn_udfReadFile has set.
    if (isMissing(text)) {
        vn_cusTrace("\tShader Database moniker not given!\n");
        return;
    }
    const std::string name = quotedName(text);
    if (name.empty()) {
        vn_cusTrace("\tShader Database moniker invalid (white spaces-only)!\n");
        return;
    }

    vn_cusTrace("\tName of the Shader Database Moniker [%s]\n", name.c_str());
    VN_strSet(&instance->database, name.c_str());

    // The search only serves the trace. The name is stored already and stays, even if no such
    // shader library is registered.
    VN_DbInfo *db = nullptr;
    int count = 0;
    if (VN_dbDirSearchDatabaseFromName(&VN_dbdir, name.c_str(), &db, &count) != VN_DBT_FOUND || !db)
        vn_cusTrace("\tShader Database moniker not found in registry!\n");
    else if (db->type != VN_DB_SHADER_LIBRARY)
        vn_cusTrace("\tShader Database moniker found, but not a shaderlib!\n");
}

static void readShaderName(__VN_UDF *instance, std::string_view text, VN_ShaderChapInfo *info)
{
    vn_cusTrace("\t\tNAME token found\n");
    const std::string name = isMissing(text) ? "" : quotedName(text);
    VN_CustomShader *shader = nullptr;
    if (!name.empty()) {
        vn_cusTrace("\tName of the Shader Descriptor File [%s]\n", name.c_str());
        shader = vn_udfFindShader(name.c_str(), instance->database, info);
    }
    // If no shader is found, the instance keeps the one that it had, and reading goes on.
    if (shader)
        vn_udfSetShader(instance, shader);
    else
        vn_cusTrace("\tShader Descriptor File not given!\n");
}

static void readOrder(__VN_UDF *instance, std::string_view text)
{
    vn_cusTrace("\t\tORDER token found\n");

    const std::string_view word = firstWord(text);
    int order = 0;
    // The order stays 0 if there is no number or if it is too large for an int, so these cases end
    // up as 1, like 0 and negative numbers.
    std::from_chars(word.data(), word.data() + word.size(), order);
    if (order < 1) {
        vn_cusTrace("\tInvalid order! Assumed unused\n");
        order = 1;
    }
    instance->order = order;
    vn_cusTrace("\t\t .. value: %d\n", order);
}

static void readDescription(__VN_UDF *instance, std::string_view text)
{
    vn_cusTrace("\t\tDESCRIPTION token found\n");

    // A description may contain quotes, so it ends at the last quote of the line.
    text = skipDelimiters(text);
    if (text.starts_with('"')) {
        text.remove_prefix(1);
        // From "a "b" c" this takes a "b" c. If there is no closing quote, rfind gives npos and
        // the whole rest is kept.
        text = text.substr(0, text.rfind('"'));
    } else {
        // Without quotes only the first word counts: old oak gives old.
        text = firstWord(text);
        if (text.empty()) {
            vn_cusTrace("\tError: No description !\n");
            VN_strSet(&instance->description, nullptr);
            return;
        }
    }
    VN_strSet(&instance->description, std::string(text).c_str());
    vn_cusTrace("\t\t ... value[%s]\n", instance->description);
}

// Stops right behind _END, so that the caller can read the data section from the same file. It
// returns false, and sets vn_fileWasCut, if the file ends before the block does.
static bool readEntries(__VN_UDF *instance, LineReader &lines, VN_ShaderChapInfo *info)
{
    std::string_view line;
    do {
        if (!lines.next(&line)) {
            vn_cusTrace("\tError: EOF reached without _FILETYPE\n");
            vn_fileWasCut = true;
            return false;
        }
    } while (!line.starts_with("_FILETYPE"));

    while (lines.next(&line)) {
        vn_cusTrace("\tParsing [%.*s]\n", int(line.size()), line.data());
        if (line.starts_with("_END"))
            return true;
        // The number given to substr is the length of the keyword. No keyword here begins with
        // another one, so the order of the tests doesn't matter; a new keyword has to keep to
        // this. Unknown lines are skipped.
        if (line.starts_with("DATABASE"))
            readDatabase(instance, line.substr(8));
        else if (line.starts_with("NAME"))
            readShaderName(instance, line.substr(4), info);
        else if (line.starts_with("ORDER"))
            readOrder(instance, line.substr(5));
        else if (line.starts_with("DESCRIPTION"))
            readDescription(instance, line.substr(11));
        else if (line.starts_with("VERSION"))
            vn_cusTrace("\t\tVERSION token found\n");
    }

    vn_cusTrace("\tError: EOF reached without _END\n");
    vn_fileWasCut = true;
    return false;
}

// If the block is incomplete, the entries read so far stay in the instance, but its values and
// their text aren't touched.
bool vn_udfReadFile(__VN_UDF *instance, const char *path, VN_ShaderChapInfo *info)
{
    if (!instance || instance->internal || !path || !*path || !info)
        return false;
    if (access(path, R_OK) != 0) {
        const std::string message = "Shader Load Error: Cannot access [" + std::string(path) + "].";
        VN_displayStatusError(message.c_str());
        vn_cusTrace("%s\n", message.c_str());
        return false;
    }
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(path), fclose);
    if (!file) {
        vn_cusTrace("\tError: Cannot open the parameter file for reading.\n");
        return false;
    }

    float version;
    VN_dbfileReadAscHeader(file.get(), &version, /*unused=*/0);
    // These defaults come before the entries are read, so that a file without DESCRIPTION or
    // DATABASE doesn't keep those of an earlier file.
    VN_strSet(&instance->description, nullptr);
    VN_strSet(&instance->database, VN_cusShaderDbRoot_name);
    LineReader lines(file.get());
    if (!readEntries(instance, lines, info))
        return false;

    vn_udfDropValues(instance); // they are made from the text when they are first used
    free(instance->valuesText);
    // The instance owns this text from now on, which is why the old one was freed.
    instance->valuesText = VN_cusReadDataSection(file.get());
    vn_udfSetDirty(instance, /*dirty=*/0);
    return true;
}
