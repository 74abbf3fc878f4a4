/*
 * Recognises model files by their suffix in any letter case, adds or removes that suffix, and
 * reads the text with line feeds as line ends.
 */
#include "core/database/foreign_model/model_file.h"

#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <iterator>

#include "core/system/latin.h"
#include "core/system/read_file.h"

// Indexed by VN_ModelFile, so the order has to be that of the enum.
static const char *const suffixes[] = {"", ".obj", ".pol", ".mov"};

static bool endsWith(const std::string &path, const std::string &suffix)
{
    // A path needs something before the suffix: ".obj" alone doesn't count.
    return path.size() > suffix.size() &&
           strcasecmp(path.c_str() + path.size() - suffix.size(), suffix.c_str()) == 0;
}

VN_ModelFile vn_modelFileKind(const std::string &path)
{
    for (int kind = VN_MODEL_FILE_WAVEFRONT; kind < int(std::size(suffixes)); ++kind)
        if (endsWith(path, suffixes[kind]))
            return VN_ModelFile(kind);

    return VN_MODEL_FILE_NONE;
}

std::string vn_withoutModelSuffix(const std::string &path, VN_ModelFile kind)
{
    const std::string suffix = suffixes[kind];
    return endsWith(path, suffix) ? path.substr(0, path.size() - suffix.size()) : path;
}

std::string vn_withModelSuffix(const std::string &path, VN_ModelFile kind)
{
    return endsWith(path, suffixes[kind]) ? path : path + suffixes[kind];
}

bool vn_readLines(const std::string &path, std::string *text)
{
    if (!vn_readFile(path, text))
        return false;
    // A text with any line feed stays as it is; otherwise each "\r\n" would turn into two line
    // ends.
    if (text->find('\n') == text->npos)
        std::ranges::replace(*text, '\r', '\n');
    return true;
}

bool vn_readModelFile(const std::string &path, VN_ModelFile kind, std::string *text)
{
    const std::string file = VN_diskPath(vn_withModelSuffix(path, kind));
    if (access(file.c_str(), F_OK) == 0)
        return vn_readLines(file, text);

    // The second try is in capitals, for file systems that tell case apart: "car" is looked for as
    // car.obj, then as car.OBJ.
    std::string capitals = suffixes[kind];
    for (char &letter : capitals)
        letter = char(toupper(letter));

    return vn_readLines(VN_diskPath(vn_withoutModelSuffix(path, kind) + capitals), text);
}
