// Replaces selected hierarchies by their files of the next precision.

#include <set>

#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/load_steps.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"

static void replace(VN_ElemDict *dict, __VN_GrafNode *root, bool down)
{
    int chapter = -1, index = -1;
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(root, &chapter, &index);
    // Roots without an element or list node are skipped silently.
    if (!elem || !elem->listNode)
        return;

    vn_elementSaveHistoryName(elem, chapter);
    __VN_Model *other = VN_elemdictReplacePrecision(VN_pDbiin, dict, elem, chapter, index, down);
    // The substitution comes only after this check, so a missing file leaves the old hierarchy in
    // the scene.
    if (!other) {
        vn_printMessage(VN_SEVERITY_ERROR, "Cannot get substitute element for [%s] in read database [%s]",
                        elem->listNode->fullName, VN_pDbiin->name);
        return;
    }
    // `root` is passed on once more after the substitution, so this relies on the node outliving
    // it.
    vn_elemdictSubstituteElement(vn_modelOf(root), other, chapter, down);
    VN_adjustGnFunc(root);
    vn_printMessage(VN_SEVERITY_MESSAGE, "Done.");
}

void VN_edReplacePrecision(int down)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !VN_pDbiin)
        return;

    std::set<__VN_GrafNode *> roots; // several selected members may belong to one hierarchy
    const TemporaryValue noElements(VN_addInDictionary, 0); // only the geometry of the new models is used
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        // One selected member is enough to replace its whole hierarchy.
        if (!vn_graftypeIsModel(node->type) || !node->selected)
            continue;
        __VN_GrafNode *root = VN_graflistFindRoot(node);
        // `second` is false if the root was already handled. Without this test, a hierarchy with
        // three selected members would be passed to replace() three times instead of once.
        if (root && roots.insert(root).second)
            replace(dict, root, down);
    }
    // Runs once after all replacements, and also if nothing was selected or a file was missing.
    vn_checkScene();
}
