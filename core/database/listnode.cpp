/*
 * Takes the names of database elements apart and joins them again in the form
 * "prefix-name.major-minor". A node owns heap copies of its parts, and its full name is built from
 * them: VN_dbFormatFullName cleans prefix and name through VN_dbfilenameSetPrefix and
 * VN_dbnameCheckValidity, then adds the version. Code that changes a part has to call it and store
 * the result in the node. It also reports the node's slot as changed, as does freeing a node.
 */
#include "core/database/listnode.h"

#include <charconv>
#include <new>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <string_view>
#include <time.h>

#include "core/database/elemdict.h"
#include "core/database/elemdict/record_store.h"
#include "core/database/settings.h"

char VN_dBWorkFname[1024], VN_dBWorkFnameExt[1024];

static const size_t bufferSize = 1024; // size of name and path buffers that callers pass

// Copies before it frees, so `given` may point into the old text. Null leaves the field null.
static void replaceText(char *&text, const char *given)
{
    char *copy = given ? strdup(given) : nullptr;
    free(text);
    text = copy;
}

static bool hasText(const char *text)
{
    return text && *text;
}

static void copyOut(char *out, std::string_view text)
{
    // string_view::copy writes no terminator, so one byte is kept free for it and longer text is
    // cut to 1023 characters.
    const size_t length = text.copy(out, bufferSize - 1);
    out[length] = 0;
}

static RecordStore nodeStore(sizeof(VN_DbListNode));

VN_DbListNode *VN_dbListNodeAllocate()
{
    void *record = nodeStore.allocate();
    if (!record)
        return nullptr;

    // The parentheses set all fields to zero first. replaceText and VN_dbListNodeFree rely on
    // this, because they free whatever the text pointers hold.
    auto *node = new (record) VN_DbListNode();
    node->subdir = strdup("");
    node->vers = strdup("1");
    node->prec = strdup("0");
    node->time = time(nullptr);
    node->slot = -1;

    return node;
}

void vn_dbListNodeSetName(VN_DbListNode *node, const char *name)
{
    if (!node)
        return;

    replaceText(node->name, name);
    // The old full name is freed inside the call, so the assignment loses nothing.
    node->fullName = VN_dbFormatFullName(node);
}

VN_DbListNode *vn_dbListNodeNamed(const char *prefix, const char *name)
{
    VN_DbListNode *node = VN_dbListNodeAllocate();
    // The prefix has to be there before the name is set, since that step cleans both and builds
    // the full name from them.
    if (node && hasText(prefix))
        node->prefix = strdup(prefix);
    vn_dbListNodeSetName(node, name);

    return node;
}

void VN_dbListNodeFree(VN_DbListNode *node)
{
    if (!node)
        return;

    // The element may get another node with another name.
    VN_elemlistNoteChange(node->slot);

    // `origin` is absent because the node doesn't own it.
    for (char *text : {node->listedName, node->subdir, node->extra, node->prefix, node->name, node->vers,
                       node->prec, node->fullName})
        free(text);
    nodeStore.release(node);
}

// Missing subdir and version texts become the defaults, but a missing extra, prefix or name leaves
// the node's own: a node with prefix "car" keeps it if the source has none.
void VN_dbListNodeCopyInfo(VN_DbListNode *source, VN_DbListNode *node)
{
    if (!source || !node || source == node)
        return;

    replaceText(node->subdir, source->subdir ? source->subdir : "");
    replaceText(node->vers, source->vers ? source->vers : "1");
    replaceText(node->prec, source->prec ? source->prec : "0");
    if (source->extra)
        replaceText(node->extra, source->extra);
    if (source->prefix)
        replaceText(node->prefix, source->prefix);
    if (source->name)
        replaceText(node->name, source->name);
    node->time = source->time;
    node->mode = source->mode;
    node->fullName = VN_dbFormatFullName(node);
}

VN_DbListNode *VN_dbScnGetListNode(const char *file, const char *extra, int cutSuffix)
{
    VN_DbListNode *node = VN_dbListNodeAllocate();
    if (!node || !file)
        return node;

    char prefix[bufferSize], name[bufferSize], vers[bufferSize], prec[bufferSize], suffix[bufferSize];
    dbfilenameExpand(file, prefix, name, vers, prec, suffix);
    replaceText(node->extra, hasText(extra) ? extra : nullptr);
    replaceText(node->prefix, prefix);
    replaceText(node->name, name);
    replaceText(node->vers, vers);
    replaceText(node->prec, prec);

    // The last dot begins a suffix, unless it begins the version, which contains a "-".
    const char *dot = strrchr(file, '.');
    // "car-wheel.3-0.hrc" becomes "car-wheel.3-0", while "car-wheel.3-0" stays whole. A file whose
    // only dot comes first isn't cut either.
    const bool hasSuffix = cutSuffix && dot && dot != file && !strchr(dot, '-');
    // Taken from the file as written instead of being formatted, so no character is replaced and
    // no default version is added: "wheel" stays "wheel", though the node's version is 1-0.
    node->fullName = hasSuffix ? strndup(file, dot - file) : strdup(file);

    return node;
}

int VN_dbCheckVersionString(const char *text, int *major, int *minor)
{
    if (!text)
        return 0;

    const char *end = text + strlen(text);
    int first, second;
    const auto [dash, firstError] = std::from_chars(text, end, first);
    if (firstError != std::errc() || *dash != '-')
        return 0;
    const auto [rest, secondError] = std::from_chars(dash + 1, end, second);
    if (secondError != std::errc() || rest != end)
        return 0;

    // Accepts only the form that printing gives: no leading zeros.
    if (std::to_string(first) + '-' + std::to_string(second) != text)
        return 0;

    // Written only on success; dbfilenameExpand relies on this to keep its defaults 1 and 0.
    if (major)
        *major = first;
    if (minor)
        *minor = second;
    return 1;
}

void dbfilenameExpand(const char *file, char *prefix, char *name, char *vers, char *prec, char *suffix)
{
    if (!file)
        return;

    std::string rest = file;
    int major = 1, minor = 0;
    std::string ending;

    // Cuts off the text after the last dot and returns it; empty without a dot.
    auto cutLast = [&rest]() {
        std::string last;
        if (const size_t dot = rest.rfind('.'); dot != rest.npos) {
            last = rest.substr(dot + 1);
            rest.resize(dot);
        }
        return last;
    };

    // Only a text after the version is a suffix.
    const std::string last = cutLast();
    // For "car-wheel.3-0.hrc" the first cut gives "hrc", the second "3-0", and "hrc" becomes the
    // suffix. If the first cut is a version already, the second isn't made, so a dot within the
    // name survives.
    if (!VN_dbCheckVersionString(last.c_str(), &major, &minor) &&
        VN_dbCheckVersionString(cutLast().c_str(), &major, &minor))
        ending = last;

    // The first dash separates: "car-wheel-big" gives "car" and "wheel-big". A dash at the start
    // or right after a dot doesn't count and stays in the name.
    const size_t dash = rest.find('-');
    const bool hasPrefix = dash != rest.npos && dash > 0 && rest[dash - 1] != '.';
    copyOut(prefix, hasPrefix ? rest.substr(0, dash) : "");
    copyOut(name, hasPrefix ? rest.substr(dash + 1) : rest);
    copyOut(vers, std::to_string(major));
    copyOut(prec, std::to_string(minor));
    copyOut(suffix, ending);
}

char *VN_dbFormatFullName(VN_DbListNode *node)
{
    if (!node)
        return nullptr;

    char base[bufferSize];
    VN_dbfilenameSetPrefix(base, node);
    free(node->fullName);
    // Keeps the field from pointing to freed memory until the caller assigns the result.
    node->fullName = nullptr;
    VN_elemlistNoteChange(node->slot);

    const std::string full =
        std::string(base) + '.' + (node->vers ? node->vers : "") + '-' + (node->prec ? node->prec : "");
    return strdup(full.c_str());
}

int VN_dbfilenameChangePrecision(__VN_Elem *elem, int down)
{
    if (!elem || !elem->listNode || (down && elem->minorVersion <= 0))
        return 0;

    elem->minorVersion += down ? -1 : 1;
    // The number in the element is the source and the node's text follows it, so both stay equal.
    replaceText(elem->listNode->prec, std::to_string(elem->minorVersion).c_str());
    elem->listNode->fullName = VN_dbFormatFullName(elem->listNode);

    return 1;
}

// While a scene is loaded, names must stay as they were written, or their files wouldn't be found. So only blanks and
// slashes are unsafe then.
static bool isUnsafe(const char *name, size_t i, bool isPrefix)
{
    // Bytes from 128 up, as in UTF-8 text, lie outside all the ranges below and are kept.
    const unsigned char c = name[i];
    if (c == '/' || c == ' ' || (c >= '\t' && c <= '\r'))
        return true;
    if (VN_glbSchem.loading)
        return false;

    // Matches how dbfilenameExpand splits: a prefix with a dash, or with a dot at its end, would
    // be split elsewhere when read back.
    if (c == '-')
        return isPrefix || name[0] == '-';
    if (c == '.')
        return isPrefix && !name[i + 1];
    // All other ASCII punctuation, except "_"
    return (c >= 33 && c <= 44) || (c >= 58 && c <= 64) || (c >= 91 && c <= 94) || c == 96 ||
           (c >= 123 && c <= 126);
}

// Backwards, "-a-b" becomes "_a_b"; forwards, the first dash would be gone before the second is
// checked, giving "_a-b".
char *VN_dbnameCheckValidity(char *name, int isPrefix)
{
    if (!hasText(name)) {
        free(name);
        return nullptr;
    }

    // Cut before checking, since a dot in a prefix may become its last character only by the cut.
    if (strlen(name) > vn_dbNameLimit)
        name[vn_dbNameLimit] = 0;

    // Backwards, since a dash is only unsafe if the first character is a dash, too.
    for (size_t i = strlen(name); i-- > 0;)
        if (isUnsafe(name, i, isPrefix))
            name[i] = '_';

    return name;
}

void VN_dbFormatPrefixName(char *out, const char *prefix, const char *name)
{
    if (hasText(prefix))
        snprintf(out, bufferSize, "%s-%s", prefix, name ? name : "");
    else
        snprintf(out, bufferSize, "%s", name ? name : "");
}

void VN_dbfilenameSetPrefix(char *out, VN_DbListNode *node)
{
    // The results must be stored, because an empty text has been freed and is now null.
    node->prefix = VN_dbnameCheckValidity(node->prefix, /*isPrefix=*/1);
    node->name = VN_dbnameCheckValidity(node->name, /*isPrefix=*/0);
    VN_dbFormatPrefixName(out, node->prefix, node->name);
}

void VN_dbfilenameSetPrjName(char *out, VN_DbListNode *node)
{
    const char *name = node->name ? node->name : "";
    if (node->prefix)
        snprintf(out, bufferSize, "%s-%s", node->prefix, name);
    else
        snprintf(out, bufferSize, "%s", name);
}

char *VN_dbfilenameAddSuffix(const char *name, const char *suffix)
{
    if (!name)
        return nullptr;
    if (!suffix)
        return strdup(name);

    const size_t length = strlen(name);
    // Only the last four characters are compared, without the dot: "wheel.iges" with "iges" is
    // returned as a copy, but "wheel.hrc" with "hrc" becomes "wheel.hrc.hrc".
    if (length >= 4 && strlen(suffix) >= 4 && strncmp(name + length - 4, suffix, 4) == 0)
        return strdup(name);

    return strdup((std::string(name) + '.' + suffix).c_str());
}
