/*
 * Enters a record into the current scene and names what comes of it: picks free names, adds the
 * node, finds the element that belongs to it, renames that and fills the caller's handle.
 * Dictionary and node list are the current ones, while the handle takes its dictionary index from
 * `scene`, so the caller must have made that scene current first.
 */
#include "sceneapi/new_element.h"

#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "sceneapi/scene.h"

static void rename(__VN_Elem *elem, int chapter, const std::string &name)
{
    const char *prefix = elem->listNode ? elem->listNode->prefix : nullptr;
    VN_elemdictChangeName(vn_currentDict(), chapter, elem, prefix, name.c_str());
}

int qln_addToScene(const QLN_Scene *scene, void *record, VN_GrafType type, const char *base,
                   QLN_Elem *element)
{
    // The name is chosen before the element exists, since the element gets a first name at once, which would take the
    // number.
    VN_ElemDict *dict = vn_currentDict();
    const int chapter = VN_cid.id[vn_kindOfNode(type)];
    // The second name builds on the whole first one, number included, so "spot1" leads to
    // "spot1_int" and that to "spot1_int1". It goes unused unless the record has two elements.
    const std::string name = VN_elemdictGetNewName(dict, chapter, base),
                      interestName = VN_elemdictGetNewName(dict, chapter, (name + "_int").c_str());

    __VN_GrafNode *node = VN_graflistAddData(vn_currentGrafList(), record, type, VN_ADD_UNSELECTED);
    int chapterIndex, index;
    __VN_Elem *elem = node ? VN_elemdictFindElemFromGrafNode(node, &chapterIndex, &index) : nullptr;
    if (!elem)
        return VN_error(VN_ERR_INTERNAL, "build/element", __LINE__);

    // A spot's node leads to its interest, from which the light's own index is looked up. For
    // other types both indices are equal, which skips the second rename.
    const int mainIndex = type == VN_GRAF_SPOT ? VN_edGetLigFromLigInt(index) : index;
    __VN_Elem *mainElem = dict->chapters[chapter].elems[mainIndex];
    rename(mainElem, chapter, name);
    VN_edVantElemChangeName(mainElem, chapter, name.c_str());
    if (mainIndex != index)
        rename(elem, chapter, interestName);
    QLN_elemInit(element, scene->dictIndex, chapter, index, /*groupid=*/-1);

    return 0;
}
