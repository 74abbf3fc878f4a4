// Corrects states of a dictionary that are valid in memory, but not on disk or after a load.

#include "core/database/sceneelem.h"
#include "core/database/sceneelem/repair.h"

#include <string.h>

#include <unordered_set>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/channel/channel.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elemdict/passed_relations.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile/stand_ins.h"
#include "core/kinematics/particle.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/text.h"

static void removeElement(VN_ElemDict *dict, VN_ChapKind kind, int index)
{
    VN_elemdictSetDeleteElem(dict, VN_cid.id[kind], vn_chapterOfKind(dict, kind).elems[index], index);
}

static char dummyObject[] = " ";

// Gives an element the scene's name, and a dummy object, since writers skip elements without an object.
static void nameAfterScene(VN_DbListNode *scene, __VN_Elem *elem)
{
    VN_strSet(&elem->listNode->prefix, scene->prefix); // copies empty prefixes, too
    VN_dbListNodeCopyInfo(scene, elem->listNode);
    if (!elem->data)
        elem->data = dummyObject;
}

static __VN_Elem *addFile(VN_ElemDict *dict, VN_ChapKind kind)
{
    const int index = VN_elemdictAddElem(dict, VN_cid.id[kind], VN_dbListNodeAllocate());
    return VN_elemdictGetElem(dict, VN_cid.id[kind], index);
}

// Deletes the element of the unreadable expression file once none of its expressions is left. Otherwise a later load
// would give the file's expressions to other elements with the same names
static void forgetUnneededFormulas(VN_ElemDict *dict)
{
    const VN_ElemList &expressions = dict->chapters[chapters::expressions];
    for (int i = 0; i < expressions.nbElems; ++i)
        if (const __VN_Elem *elem = expressions.elems[i];
            elem->deleteState != VN_ELEM_FREE && elem->hierLevel > 0 && !elem->data)
            return;
    for (__VN_Elem *elem : vn_liveElements(expressions))
        if (elem->standIn)
            // Undo may restore it, so its slot isn't freed
            VN_elemdictElementSetDeleteFlag(dict, elem, chapters::expressions, elem->index, /*del=*/1);
}

// All expressions are in one file, whose element is a root. Expressions that can't be read here belong to another file.
static __VN_Elem *fileOfExpressions(VN_ElemDict *dict, const std::unordered_set<const __VN_Elem *> &unread)
{
    const VN_ElemList &expressions = dict->chapters[chapters::expressions];
    bool hasAny = false;
    for (__VN_Elem *elem : vn_liveElements(expressions)) {
        if (elem->hierLevel == 0 && !unread.contains(elem))
            return elem;
        hasAny |= elem->hierLevel > 0 && elem->data;
    }
    return hasAny ? addFile(dict, VN_CHAP_EXPRESSIONS) : nullptr;
}

void VN_elemdictCheckSetupElem(VN_ElemDict *dict)
{
    vn_nameSetups(dict, nullptr);
}

void vn_nameSetups(VN_ElemDict *dict, const VN_DbInfo *db)
{
    const __VN_Elem *sceneElem = dict ? VN_elemdictGetElemFromScene(dict, nullptr) : nullptr;
    if (!sceneElem || !sceneElem->listNode)
        return;
    VN_DbListNode *scene = sceneElem->listNode;

    forgetUnneededFormulas(dict);
    const std::unordered_set<const __VN_Elem *> unread = vn_untouchedStandIns(dict, db);
    const auto checkSetup = [&](VN_ChapKind kind) {
        if (vn_chapterOfKind(dict, kind).nbElems == 0)
            addFile(dict, kind);
        __VN_Elem *elem = VN_elemdictGetElem(dict, VN_cid.id[kind], /*index=*/0);
        if (elem && !unread.contains(elem))
            nameAfterScene(scene, elem);
    };
    checkSetup(VN_CHAP_SETUP_VANT);

    // Programs without an editor have no devices, but keep the setups that were loaded with the scene. Empty setups are
    // written, too, since the next load would otherwise read the former ones.
    const bool hasDevices = !VN_standaloneRenderer || VN_emergencySaving();
    const auto hasSetup = [=](VN_ChapKind kind) {
        return VN_elemlistCountValidElems(&vn_chapterOfKind(dict, kind)) > 0;
    };
    if (hasSetup(VN_CHAP_SETUP_CHANNELS) || (hasDevices && !VN_chnSetupDefault()))
        checkSetup(VN_CHAP_SETUP_CHANNELS);
    if (hasSetup(VN_CHAP_SETUP_FLOCK) || (hasDevices && !VN_particleSetupDefault()))
        checkSetup(VN_CHAP_SETUP_FLOCK);

    if (__VN_Elem *elem = fileOfExpressions(dict, unread))
        nameAfterScene(scene, elem);
}

static bool isAnimated(VN_ElemDict *dict, __VN_Elem *camera)
{
    const int relation = VN_relGetAnimFRelFromChapter(chapters::cameras);
    return VN_elemdictRelationsCount(dict, camera, VN_FORWARD, VN_RELGR_PARAM, /*otherGroup=*/-1, relation,
                                     chapters::animation) > 0 ||
           VN_elemdictSerialRelCount(dict, camera, VN_REL_EXPRESSION_LINK, nullptr, nullptr) > 0;
}

// entered: removes those that the current load has added, else all others
static void removeCameras(VN_ElemDict *dict, bool entered)
{
    const int32_t noRefresh = vn_schematicNoRefreshFlag;
    VN_schematicNoRefresh(1);
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::cameras])) {
        if ((elem->isNew == VN_ELEM_LOADING) != entered)
            continue;
        if (isAnimated(dict, elem))
            VN_edRemoveElemAnim(dict, chapters::cameras, elem, elem->index, /*remove=*/1);
        removeElement(dict, VN_CHAP_CAMERAS, elem->index);
    }
    VN_schematicNoRefresh(noRefresh);
}

void vn_elemdictRemoveExtraCam(VN_ElemDict *dict)
{
    if (!dict || VN_elemlistCountValidElems(&dict->chapters[chapters::cameras]) <= 2)
        return;

    const VN_ElemList &cameras = dict->chapters[chapters::cameras];
    bool anyLoaded = false, anyInMemory = false;
    for (__VN_Elem *elem : vn_liveElements(cameras))
        if (isAnimated(dict, elem))
            (elem->isNew == VN_ELEM_LOADING ? anyLoaded : anyInMemory) = true;

    // The loaded camera stays, unless only that of the open scene is animated.
    removeCameras(dict, /*entered=*/!anyLoaded && anyInMemory);
}

void vn_elemdictKeepCameras(VN_ElemDict *dict)
{
    const VN_ElemList &cameras = dict->chapters[chapters::cameras];
    const auto isCamera = [=](__VN_Elem *elem) {
        return VN_elemdictRelationCheck(dict, elem, VN_FORWARD, VN_REL_CAMERA_PAIR, chapters::cameras) != 0;
    };
    const auto findFormer = [&](bool wantsCamera) -> __VN_Elem * { // else the interest
        for (__VN_Elem *elem : vn_liveElements(cameras))
            if (elem->isNew != VN_ELEM_LOADING && isCamera(elem) == wantsCamera)
                return elem;
        return nullptr;
    };
    __VN_Elem *const kept[] = {findFormer(false), findFormer(true)};
    if (!kept[0] || !kept[1])
        return vn_elemdictRemoveExtraCam(dict);

    for (__VN_Elem *elem : vn_liveElements(cameras))
        if (elem->isNew == VN_ELEM_LOADING)
            vn_relRedirect(dict, chapters::cameras, elem, kept[isCamera(elem)]);
    removeCameras(dict, /*entered=*/true);
}

int VN_edCheckStructureKey(VN_ElemDict *dict)
{
    int readFiles = 1;
    for (__VN_Elem *elem : vn_liveElements(vn_elemdictChapter(dict, chapters::structKeys))) {
        if (elem->isNew != VN_ELEM_LOADING || elem->hierLevel != 0)
            continue;
        const int twin = VN_elemdictCheckDuplElemName(dict, chapters::structKeys, elem);
        if (twin < 0)
            continue;

        if (__VN_Elem *other = VN_elemdictGetElem(dict, chapters::structKeys, twin); other && other->data) {
            readFiles = 0;
            other->isNew = VN_ELEM_LOADING;
        }
        removeElement(dict, VN_CHAP_STRUCT_KEYS, elem->index);
    }
    return readFiles;
}

// Moves the geometry of a node into the model with the same name in the old hierarchy.
static void substituteNode(VN_ElemDict *dict, int root, __VN_Model *node, bool down)
{
    const int index = VN_elemdictFindElemByNameOnly(dict, chapters::models, /*skip=*/nullptr, node->name,
                                                    root, /*loadedOnly=*/0);
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::models, index);
    if (!elem)
        return;

    if (index != root) {
        vn_elementSaveHistoryName(elem, chapters::models);
        VN_dbfilenameChangePrecision(elem, down);
    }
    VN_modelSaveHistoryGeometry(elem->grafNode, VN_GEOTARGET_WITH_CLUSTERS);
    if (!VN_modelSubstituteGeometry(vn_modelOf(elem), node, /*recurse=*/0))
        VN_statusDisplayMessage("Subst. model is not valid.", VN_SEVERITY_ERROR);
}

void vn_elemdictSubstituteElement(__VN_Model *old, __VN_Model *model, int chapter, int down)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !old || !model || chapter != chapters::models)
        return;

    if (const __VN_Elem *elem = vn_elementOf(old)) {
        const int root = elem->index;
        substituteNode(dict, root, model, down);
        for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
            substituteNode(dict, root, son, down);
    }

    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}
