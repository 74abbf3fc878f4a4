// The names of element files

#include <string.h>

#include <string>

#include "core/database/listnode.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/text.h"
#include "sceneapi/database.h"
#include "sceneapi/element_files.h"

namespace
{
// Takes the names of element files apart and puts them together again, in the form
// prefix-name.version.suffix. Public functions pass the text to splitFileName, which lets
// cutVersion take the version off the end and returns the parts in a FileName. The parts then go
// into the caller's buffers, into a list node through setParts, or into a new, normalised name.
// Nothing is shared between calls.
struct FileName {
    std::string prefix, name, suffix;
    int vers = 1, prec = 0;
};
} // namespace

// Gives an empty text both for a text without a dot and for one that ends with a dot.
static std::string behindLastDot(const std::string &text)
{
    const size_t dot = text.rfind('.');
    return dot == text.npos ? "" : text.substr(dot + 1);
}

// If the text ends with a version, moves it into `parts` and cuts it off; else the text stays as
// it was.
static bool cutVersion(std::string &text, FileName &parts)
{
    const std::string last = behindLastDot(text);
    if (!VN_dbCheckVersionString(last.c_str(), &parts.vers, &parts.prec))
        return false;

    // The extra 1 is the dot: "crate.2-1" has 9 characters, and 9 - 3 - 1 leaves "crate".
    text.resize(text.size() - last.size() - 1);

    return true;
}

// alwaysSuffix: what follows the last dot is a suffix unless it is a version. Else a suffix has to follow a version.
static FileName splitFileName(const char *file, bool alwaysSuffix)
{
    FileName parts;
    std::string rest = VN_latinFromUtf8(file);
    // Tries the end first, then the place before the last dot. "old-crate.2-3.hrc" doesn't end
    // with a version, but "old-crate.2-3" does.
    if (!cutVersion(rest, parts) && rest.find('.') != rest.npos) {
        std::string shorter = rest.substr(0, rest.rfind('.'));
        const std::string suffix = behindLastDot(rest);
        const bool hasVersion = cutVersion(shorter, parts);
        if (hasVersion)
            parts.suffix = suffix;
        // "crate.hrc" has no version: with alwaysSuffix the name becomes "crate", without it the
        // name stays "crate.hrc". The suffix itself is kept in `parts` just after a version.
        if (hasVersion || alwaysSuffix)
            rest = shorter;
    }

    // Runs after the version is cut off, so the dash in "2-3" can't be taken for the end of a
    // prefix. The first dash counts: "a-b-c" gives prefix "a" and name "b-c".
    const size_t dash = rest.find('-');
    if (dash != rest.npos)
        parts.prefix = rest.substr(0, dash);
    parts.name = dash == rest.npos ? rest : rest.substr(dash + 1);

    return parts;
}

void QLN_dbfilenameExpand(const char *file, char *prefix, char *name, char *vers, char *prec, char *suffix)
{
    if (!file)
        return;

    const FileName parts = splitFileName(file, /*alwaysSuffix=*/false);
    strcpy(prefix, parts.prefix.c_str());
    strcpy(name, parts.name.c_str());
    strcpy(vers, std::to_string(parts.vers).c_str());
    strcpy(prec, std::to_string(parts.prec).c_str());
    strcpy(suffix, parts.suffix.c_str());
}

// The suffix isn't stored, and fullName isn't rebuilt here.
static void setParts(VN_DbListNode *node, const FileName &parts)
{
    VN_strSet(&node->prefix, parts.prefix.c_str());
    VN_strSet(&node->name, parts.name.c_str());
    VN_strSet(&node->vers, std::to_string(parts.vers).c_str());
    VN_strSet(&node->prec, std::to_string(parts.prec).c_str());
}

void qln_setFileName(VN_DbListNode *node, const char *file)
{
    setParts(node, splitFileName(file, /*alwaysSuffix=*/false));
}

int QLN_filenameExpand(const char *file, VN_DbListNode *node)
{
    if (!file)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_filenameExpand():fname:");
    if (!node)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_filenameExpand():dbnode:");

    setParts(node, splitFileName(file, /*alwaysSuffix=*/true));

    return 0;
}

// A text that is no version isn't an error: the result is 0 with *found 0, and vers and prec stay
// untouched. Otherwise both get new texts, which the caller frees.
int QLN_filenameCheckVersionString(const char *text, char **vers, char **prec, int *found)
{
    if (!text)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_filenameCheckVersionString:str:");
    if (!found)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_filenameCheckVersionString:found:");
    if (!vers)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_filenameCheckVersionString:vers:");
    if (!prec)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_filenameCheckVersionString:prec:");

    int major, minor;
    *found = VN_dbCheckVersionString(text, &major, &minor);
    if (*found) {
        *vers = strdup(std::to_string(major).c_str());
        *prec = strdup(std::to_string(minor).c_str());
    }
    return 0;
}

static std::string withoutSeparators(std::string text)
{
    for (char &c : text)
        if (c == '.' || c == '-')
            c = '_';
    return text;
}

// Returns a new text that the caller frees, or null if there is no usable name. "a-b.c.2-1.hrc"
// becomes "a-b_c.2-1.hrc".
char *QLN_dbFilenameVerify(const char *file)
{
    if (!file || !*file)
        return nullptr;

    const FileName parts = splitFileName(file, /*alwaysSuffix=*/false);
    if (parts.name.empty())
        return nullptr;

    // Dots and dashes inside the parts would be read as separators the next time the name is
    // split.
    std::string valid = withoutSeparators(parts.name);
    if (!parts.prefix.empty())
        valid = withoutSeparators(parts.prefix) + '-' + valid;
    valid += '.' + std::to_string(parts.vers) + '-' + std::to_string(parts.prec);
    if (!parts.suffix.empty())
        valid += '.' + parts.suffix;

    // File systems take names of 255 bytes at most.
    return valid.size() <= 255 ? strdup(valid.c_str()) : nullptr;
}
