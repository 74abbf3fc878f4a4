#include <stdlib.h>

#include <string>
#include <unordered_set>

#include "core/database/dbdir.h"
#include "core/database/dbdir/file_versions.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/listnode.h"
#include "core/database/scenefile.h"
#include "core/system/errors.h"
#include "core/system/status.h"

static bool isCandidate(const __VN_Elem *elem)
{
    return elem->isNew == VN_ELEM_LOADING && elem->hierLevel == 0 && elem->listNode;
}

// The latest versions of chains may have another pose. `updated`: indexes of their roots
static void dropGoals(const VN_ElemList &list, const std::unordered_set<int> &updated)
{
    for (__VN_Elem *elem : vn_liveElements(list))
        if (elem->hasSrt == vn_srtIsGoal && updated.contains(elem->hierRoot))
            elem->hasSrt = 0;
}

static int updateChapter(VN_DbInfo *db, const VN_ElemList &list)
{
    VN_dbSetChapter(db, list.name);
    VN_dbfilepathBuild(db);
    const LatestVersions latest(db);

    std::unordered_set<int> updated;
    for (const __VN_Elem *elem : vn_liveElements(list)) {
        if (!isCandidate(elem))
            continue;
        VN_DbListNode *node = elem->listNode;
        const int formerVersion = node->vers ? atoi(node->vers) : 0;
        const std::string name = node->fullName;
        const int latestVersion = latest.update(node);
        if (latestVersion < 0 || latestVersion == formerVersion)
            continue;
        vn_printMessage(VN_SEVERITY_WARNING, "[%s] updated with version (%d)", name.c_str(), latestVersion);
        updated.insert(elem->index);
    }
    dropGoals(list, updated);
    return int(updated.size());
}

int VN_elemdictGetLatestVersions(VN_DbInfo *db, VN_ElemDict *dict, int chapter)
{
    vn_elemdictUpdateHierarchies(dict); // a new description only tells which elements are roots
    int changed = 0;
    for (int i = 0; i < dict->nbChapters; ++i)
        if ((chapter == -1 || chapter == i) && dict->chapters[i].kind == VN_STORED_IN_DATABASE)
            changed += updateChapter(db, dict->chapters[i]);

    if (changed == 0)
        VN_statusDisplayMessage("Latest versions already used for all elements", VN_SEVERITY_WARNING);
    else
        vn_printMessage(VN_SEVERITY_WARNING, "Changed %d elements for latest version", changed);
    return changed;
}
