#include "sceneapi/relation_dictionary.h"
#include "core/database/elemdict.h"

#include <algorithm>

#include "core/database/reldict.h"
#include "core/system/errors.h"

namespace
{
struct Attributes {
    int srcChapter, dstChapter, srcGroup, dstGroup, rank, fanout;
};
} // namespace

// Rules below 1 count as the first. False: no such type or rule, and *attributes stays as it was
static bool getAttributes(int relation, int rule, Attributes *attributes)
{
    return VN_reldictGetRelAttributes(&VN_RD, relation, std::max(rule, 1), /*unused=*/0,
                                      &attributes->srcChapter, &attributes->dstChapter, &attributes->srcGroup,
                                      &attributes->dstGroup, &attributes->rank, &attributes->fanout) != 0;
}

int QLN_reldctRelSource(int relation, int *chapter, int *group)
{
    Attributes attributes = {-1, -1, 0, 0, 0, -1}; // the result for an unknown type: chapter -1, group 0
    const bool known = getAttributes(relation, /*rule=*/1, &attributes);
    if (chapter)
        *chapter = attributes.srcChapter;
    if (group)
        *group = attributes.srcGroup;
    return known ? 0 : VN_error(VN_ERR_RELATION_ID, "QLN_reldctRelSource()", relation);
}

int QLN_reldctRelDest(int relation, int rule, int *chapter, int *group)
{
    Attributes attributes;
    if (!getAttributes(relation, rule, &attributes))
        return VN_error(VN_ERR_RELATION_ID, "QLN_reldctRelDest()", relation);
    if (chapter)
        *chapter = attributes.dstChapter;
    if (group)
        *group = attributes.dstGroup;
    return 0;
}

int QLN_reldctRelRank(int relation)
{
    return VN_reldictGetRelRank(&VN_RD, relation);
}

int QLN_reldctRelMaxArg(int relation, int rule)
{
    Attributes attributes;
    if (getAttributes(relation, rule, &attributes))
        return attributes.fanout;
    VN_error(VN_ERR_RELATION_ID, "QLN_reldctRelMaxArg()", relation);
    return -1;
}

const char *QLN_reldctRelName(int relation)
{
    return VN_reldictGetRelName(&VN_RD, relation);
}

void QLN_reldctDump()
{
    VN_reldictDump(&VN_RD);
}

int QLN_relationdictLoad(const char *rsrc_path)
{
    if (!rsrc_path)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_relationdictLoad(): rsrc_path:");
    return VN_reldictReadRelations(vn_currentDict(), &VN_RD, rsrc_path)
               ? 0
               : VN_error(VN_ERR_OPEN_RESOURCE, "Cannot read the relations file from the path", rsrc_path);
}

int QLN_relationdictReset()
{
    VN_reldictDispose(&VN_RD);
    return 0;
}

int QLN_reldctRead(const char *path)
{
    return QLN_relationdictLoad(path);
}

void QLN_reldctReset()
{
    QLN_relationdictReset();
}
