/*
 * Finds an element's folder below its chapter, and copies the name parts of a list node so that
 * they can be put back later. Null texts become empty strings.
 */
#include "core/database/file_name.h"

#include "core/database/listnode.h"
#include "core/system/text.h"

static std::string textOf(const char *text)
{
    return text ? text : "";
}

std::string vn_folderInChapter(const VN_DbListNode *node)
{
    const std::string folder = textOf(node->subdir);
    // The slashes put around the folder let one search find ".." at its ends too: ".." becomes
    // "/../", while "a..b" doesn't match.
    const bool isOutside = folder.empty() || std::string("/~$").find(folder[0]) != std::string::npos ||
                           ("/" + folder + "/").find("/../") != std::string::npos;
    return isOutside ? "" : folder + (folder.ends_with('/') ? "" : "/");
}

vn_FileName::vn_FileName(const VN_DbListNode *node)
{
    if (!node)
        return;
    prefix = textOf(node->prefix);
    name = textOf(node->name);
    version = textOf(node->vers);
    precision = textOf(node->prec);
    directory = textOf(node->subdir);
}

bool vn_FileName::hasName(const VN_DbListNode *node) const
{
    return textOf(node->name) == name;
}

void vn_FileName::giveBack(VN_DbListNode *node) const
{
    VN_strSet(&node->prefix, prefix.c_str());
    VN_strSet(&node->vers, version.c_str());
    VN_strSet(&node->prec, precision.c_str());
    VN_strSet(&node->subdir, directory.c_str());
    // Comes last, because it works on the node with its parts restored.
    node->fullName = VN_dbFormatFullName(node);
}
