// Lets a scene load although files of its elements are missing. Elements get a default object if their type has one;
// all others are removed from the scene.

#include <errno.h>
#include <unistd.h>

#include <map>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/load_elements.h"
#include "core/database/scenefile/stand_ins.h"
#include "core/database/settings.h"
#include "core/geometry/digest.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/thread.h"

// Gives the new object the name of its element.
static void nameObject(__VN_Elem *elem, int chapter)
{
    // An element without a name gives its object an empty one.
    const std::string name = elem->listNode->name ? elem->listNode->name : "";
    VN_edVantElemChangeName(elem, chapter, name.c_str());
}

// The object must be in the element before the naming, since nameObject() gets nothing but the
// element.
static void setObject(__VN_Elem *elem, int chapter, void *object)
{
    elem->data = object;
    nameObject(elem, chapter);
}

// makeModel() and vn_isDefaultCube() share this mesh. If its size changes, cubes that were made
// with the old size are no longer recognized as default ones.
static VN_Mesh *makeCube()
{
    return VN_meshCube({0.5f, 0.5f, 0.5f}, {-0.5f, -0.5f, -0.5f});
}

// Null if the model can't be allocated. If just the mesh fails, the result is a model without
// geometry.
static __VN_Model *makeModel()
{
    __VN_Model *model = VN_modelAllocate(nullptr);
    if (VN_Mesh *mesh = model ? makeCube() : nullptr)
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
    return model;
}

// Compares the geometry with a newly made cube, which is disposed of again. The type and the
// number of definitions are tested before data[0] is cast to a mesh, so models of other types or
// without geometry give false.
bool vn_isDefaultCube(const __VN_Model *model)
{
    VN_Mesh *cube = makeCube();
    const bool isSame = cube && model->type == VN_MODELTYPE_MESH && model->nbdef == 1 &&
                        vn_isSameMesh(*static_cast<const VN_Mesh *>(model->data[0]), *cube);
    VN_meshDispose(&cube);
    return isSame;
}

static void replaceModel(VN_ElemDict *dict, int chapter, __VN_Elem *parent, __VN_Elem *elem)
{
    __VN_Model *model = makeModel();
    // The element stays without an object then, and its children become models without a parent.
    if (!model)
        return;
    elem->data = model;
    // The link needs the parent's object. That is why replaceModels() goes from the top down: a
    // missing parent has got its cube before its children are visited.
    if (parent && parent->data)
        VN_modelCreateParentship(vn_modelOf(parent), model);
    // Relations that deform the missing geometry don't fit the default cube.
    constexpr int formerDeformation = 240; // only old files contain it
    vn_savedState(dict).unread.takeOutRelations(
        dict, chapter, elem,
        {VN_REL_MODEL_PATH, VN_REL_IK_GOAL, VN_REL_IK_ORDER, VN_REL_SHAPE_ANIMATION, VN_REL_MODEL_CLUSTER,
         VN_REL_NODE_CURVE_FITTING, VN_REL_BRANCH_CURVE_FITTING, VN_REL_NODE_SURFACE_FITTING,
         VN_REL_BRANCH_SURFACE_FITTING, formerDeformation});
    nameObject(elem, chapter);
}

// An element that replaceModels() still has to visit, with the element from which it was reached;
// parent is null for the top one.
struct Member {
    __VN_Elem *parent, *elem;
};

// Replaces the missing models of a hierarchy, from the top down. A damaged description may contain a cycle of parents,
// so each element is visited only once.
static void replaceModels(VN_ElemDict *dict, int chapter, __VN_Elem *top)
{
    // One mark for each index of the chapter, not just for this hierarchy, as the indices of its
    // members can lie anywhere in the chapter.
    std::vector<char> visited(dict->chapters[chapter].nbElems);
    std::vector<Member> waiting = {{nullptr, top}};
    while (!waiting.empty()) {
        const auto [parent, elem] = waiting.back();
        waiting.pop_back();
        // Tests and marks in one step. An element that is reached on two ways is linked with the
        // parent of its first visit.
        if (visited[elem->index]++)
            continue;
        // A model that was read keeps its object, but the search goes on below it, because files
        // of its children may be missing too.
        if (!elem->data)
            replaceModel(dict, chapter, parent, elem);

        // In reverse, so that siblings keep their order.
        const VN_Relations &side = elem->backward;
        // The array of groups may end before this group, so its length is tested before the
        // access.
        const int count = side.nbGroups > VN_RELGR_TRANSFO ? side.groups[VN_RELGR_TRANSFO].nbRels : 0;
        // With the children A, B and C, the stack receives C, B, A. A is taken next, and
        // everything below A is done before B.
        for (int i = count - 1; i >= 0; --i) {
            const VN_ARelation *rel = side.groups[VN_RELGR_TRANSFO].rels[i];
            // An index counts within its own chapter, so a relation from another chapter would
            // lead to an unrelated element here.
            if (rel->id != VN_REL_PARENT_LINK || rel->chapter != chapter)
                continue;
            if (__VN_Elem *child = VN_elemdictGetElem(dict, chapter, rel->elem))
                waiting.push_back({elem, child});
        }
    }
}

// A spot light and its interest are two elements with the same light.
static void replaceLight(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int index)
{
    // For an interest this gives the index of its light; for any other light the index stays the
    // same and there is no second element to fill.
    const int lightIndex = VN_edGetLigFromLigInt(index);
    __VN_Elem *lightElem = lightIndex == index ? nullptr : VN_elemdictGetElem(dict, chapter, lightIndex);
    if (lightElem && lightElem->data) // its file was read, so it isn't the spot light of this interest
        lightElem = nullptr;
    // A spot light is made just for an interest whose light is missing too. In all other cases the
    // element gets a point light of its own.
    light *made = VN_newLight(lightElem ? VN_LIGHT_SPOT : VN_LIGHT_POINT);
    elem->data = made;
    // Both elements now hold the same object. When the spot light's own turn comes,
    // VN_elemdictReplaceMissingElement() finds it filled and returns.
    if (lightElem)
        lightElem->data = made;
    nameObject(lightElem ? lightElem : elem, chapter); // a spot light isn't named after its interest
}

// Uses the current camera for the missing one, since a scene has only one camera. False: the open scene keeps its own
static bool replaceCamera(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    VN_Camera *camera = VN_glbSchem.loading ? VN_procData->camera : nullptr;
    // If an element of the chapter holds the current camera already, this one can't have it as
    // well, and the caller removes it.
    if (!camera || VN_elemdictFindElemByData(dict, chapter, camera) >= 0)
        return false;
    elem->data = camera;
    // A camera consists of a pair of elements with one object, so the related element must get the
    // same pointer.
    if (__VN_Elem *companion = VN_elemdictFindRelatedElem(dict, elem, VN_BACKWARD, VN_RELGR_TRANSFO,
                                                          VN_REL_CAMERA_PAIR, chapter, nullptr, nullptr))
        companion->data = camera;
    return true;
}

// For example, the material "red" with the full name "red.1" in a chapter named "mat" gives "The
// material red (mat/red.1)". Kinds that aren't in the table are called "element". The element must
// have a list node.
std::string vn_elementInWords(const VN_ElemDict *dict, int chapter, const __VN_Elem *elem)
{
    static const std::map<VN_ChapKind, const char *> words = {
        {VN_CHAP_ANIMATION, "animation"},     {VN_CHAP_CAMERAS, "camera"},
        {VN_CHAP_CLUSTERS, "cluster"},        {VN_CHAP_EXPRESSIONS, "file of formulas"},
        {VN_CHAP_LATTICES, "lattice"},        {VN_CHAP_LIGHTS, "light"},
        {VN_CHAP_MATERIALS, "material"},      {VN_CHAP_MODELS, "model"},
        {VN_CHAP_SETUP_VANT, "setup"},        {VN_CHAP_SHAPES, "shape"},
        {VN_CHAP_TEXTURES2D, "texture"},      {VN_CHAP_WAVES, "wave"},
        {VN_CHAP_TEXTURES3D, "solid texture"}};
    const auto word = words.find(vn_chapterKind(chapter));
    const VN_DbListNode *node = elem->listNode;
    return std::string("The ") + (word == words.end() ? "element" : word->second) + " " +
           (node->name ? node->name : "") + " (" + dict->chapters[chapter].name + "/" + node->fullName + ")";
}

// Chapter numbers are looked up in VN_cid at run time, so they can't be the cases of a switch.
static bool isOneOf(int chapter, std::initializer_list<VN_ChapKind> kinds)
{
    for (const VN_ChapKind kind : kinds)
        if (VN_cid.id[kind] == chapter)
            return true;
    return false;
}

// First finds out why there is no object, then decides between removal and a default object,
// reports that, and carries it out. The report comes before the change because it needs the
// element's name and list node.
void VN_elemdictReplaceMissingElement(VN_DbInfo *db, VN_ElemDict *dict, int chapter, __VN_Elem *elem,
                                      int index)
{
    // This also skips elements that were filled along with another one: models below a replaced
    // model, the second element of a spot light or of a camera.
    if (!elem || elem->data || !elem->listNode)
        return;

    // VN_dBWorkFnameExt must still hold the path of this element's file. errno is read right after
    // access(), before another call can change it. A file that is readable but gave no object
    // counts as damaged.
    const bool isReadable = access(VN_dBWorkFnameExt, R_OK) == 0;
    const char *state = isReadable        ? "is damaged"
                        : errno == EACCES ? "can't be read (Permission denied)"
                                          : "is missing";
    // Done before the message, whose text depends on whether the current camera could be used.
    const bool isCamera = isOneOf(chapter, {VN_CHAP_CAMERAS}) && replaceCamera(dict, chapter, elem);
    // Cameras are in this list for the case that replaceCamera() has failed.
    const bool isRemoved =
        !isCamera && (vn_isShaderChapter(vn_chapterKind(chapter)) ||
                      isOneOf(chapter, {VN_CHAP_CAMERAS, VN_CHAP_LATTICES, VN_CHAP_SHAPES, VN_CHAP_WAVES,
                                        VN_CHAP_CLUSTERS, VN_CHAP_ANIMATION, VN_CHAP_SPREADSHEET_SETUP}));
    const bool isFile = vn_isFileOfScene(chapter); // the elements of such files have no object
    vn_printMessage(VN_SEVERITY_ERROR, "%s %s: %s", vn_elementInWords(dict, chapter, elem).c_str(), state,
                    isRemoved || isOneOf(chapter, {VN_CHAP_EXPRESSIONS}) ? "the scene goes without it"
                                                                         : "a default one takes its place");

    if (isRemoved && db && VN_glbSchem.loading) {
        // A model's shapes are removed together with their curves, since it can't keep them without.
        __VN_Elem *shapes =
            VN_elemdictFindRelatedElem(dict, elem, VN_BACKWARD, VN_RELGR_PARAM, VN_REL_SHP_ANIMATION,
                                       chapters::shapes, nullptr, nullptr);
        // The shapes were looked up before this, since that search starts from the relations of
        // the element that is now taken out.
        vn_savedState(dict).unread.takeOut(dict, chapter, elem, db->path);
        if (shapes)
            vn_savedState(dict).unread.takeOut(dict, chapters::shapes, shapes, db->path);
    } else if (isRemoved) {
        // Without a database, or when `loading` isn't set, the element is deleted through the
        // dictionary alone.
        VN_elemdictSetDeleteElem(dict, chapter, elem, index);
    } else if (isOneOf(chapter, {VN_CHAP_MODELS})) {
        replaceModels(dict, chapter, elem);
        // One update after the whole hierarchy is complete. The model is null if it couldn't be
        // allocated.
        if (__VN_Model *model = vn_modelOf(elem))
            VN_modelUpdateSonState(model->father, model, VN_WITH_SUBTREE);
    } else if (isOneOf(chapter, {VN_CHAP_MATERIALS})) {
        // A copy, here and for textures, so that edits of this element don't change the global
        // default.
        setObject(elem, chapter, VN_materialCopy(&VN_defaultMaterial));
    } else if (isOneOf(chapter, {VN_CHAP_TEXTURES2D})) {
        setObject(elem, chapter, VN_txt2dCopy(&VN_defaultMap));
    } else if (isOneOf(chapter, {VN_CHAP_TEXTURES3D})) {
        setObject(elem, chapter, VN_txt3dCopy(&VN_defaultTxt3d));
    } else if (isOneOf(chapter, {VN_CHAP_LIGHTS})) {
        replaceLight(dict, chapter, elem, index);
    }
    // Elements without an object get 0, among them the removed ones. Those of a scene's files are
    // marked although they have no object.
    elem->standIn = elem->data || isFile ? VN_NEW_STAND_IN : 0;
    if (isFile && db)
        elem->listNode->origin = db->path;
}
