// Places the trees of the schematic, all in rows or columns, or new ones beside the others.

#include <algorithm>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/model/graflist.h"
#include "core/model/schematic.h"
#include "core/model/schematic/tree.h"

static __VN_Elem *sceneOf(VN_ElemDict *dict)
{
    __VN_Elem *scene = VN_elemdictGetElemFromScene(dict, nullptr);
    return scene ? scene : VN_elemdictCreateDefaultDsc(dict);
}

// The trees must have been through vn_schematicBoxTree, since only the boxes of their roots are
// read. Each such box already encloses the shown branches below its root.
void vn_schematicBoxScene(VN_ElemDict *dict, const std::vector<vn_SchematicTree> &trees)
{
    __VN_Elem *scene = sceneOf(dict);
    if (!scene)
        return;
    bool hasTree = false;
    for (const vn_SchematicTree &tree : trees) {
        const __VN_Elem *root = tree[0].elem;
        if (!root->grafNode)
            continue;
        // The first root replaces the old box. Merging into it instead could only make it grow,
        // never shrink.
        if (!hasTree)
            std::copy(root->schemBox, root->schemBox + 4, scene->schemBox);
        vn_schematicAddBox(scene, root);
        hasTree = true;
    }
    // With left equal to right, VN_schematicAdjustNewNode sees that no tree has been boxed yet.
    if (!hasTree)
        std::fill(scene->schemBox, scene->schemBox + 4, 0.0f);
}

// ---- New trees

void vn_schematicPlaceBeside(const vn_SchematicTree &tree, __VN_Elem *scene)
{
    // Lays the tree out where its root is, then moves it as a whole, so the distances inside it
    // stay. The scene's box is only read here: callers add the root to it afterwards, or the next
    // tree would land on this one.
    __VN_Elem *root = tree[0].elem;
    root->schemFlags &= ~VN_SCHEM_USER_PLACED;
    vn_schematicLayTree(tree, /*onlySelected=*/false);

    const float *sceneBox = scene->schemBox;
    const vn_SchematicBox size = vn_schematicBoxOf(tree[0].chapter);
    // Half the room of the whole tree, as vn_schematicLayTree has just measured it. schemX and
    // schemY are a corner of the root's box, so half of that box is taken off as well. In columns,
    // with the scene's right edge at 10 and three children of width 2, the room is 7 and the root
    // goes to 10 + 3.5 + 0.5 - 1 = 13. Its leftmost child then begins at 10.5, one gap from the
    // edge.
    const float half = root->schemWidth / 2;
    // 1.5 and 0.5 are the gaps between boxes.
    if (VN_glbSchem.growsRight)
        vn_schematicMoveTree(tree, sceneBox[0] - root->schemX,
                             sceneBox[1] - half - 1.5f - size.height / 2 - root->schemY);
    else
        vn_schematicMoveTree(tree, sceneBox[2] + half + 0.5f - size.width / 2 - root->schemX,
                             sceneBox[3] - size.height - root->schemY);
    // vn_schematicLayTree leaves the boxes as they were and the move only shifts them, so they are
    // computed from the new positions.
    vn_schematicBoxTree(tree);
}

void VN_schematicAdjustNewNode(VN_GrafList *, __VN_GrafNode *node)
{
    int chapter = -1;
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !node || VN_glbSchem.loading)
        return;
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, nullptr);
    __VN_Elem *scene = elem && elem->grafNode ? sceneOf(dict) : nullptr;
    // The walk also takes in what already hangs under the new element. It returns an empty tree
    // for an element that is not live.
    const vn_SchematicTree tree = scene ? vn_SchematicWalk(dict).tree(elem, chapter) : vn_SchematicTree();
    if (tree.empty())
        return;

    const bool isFirst = scene->schemBox[0] == scene->schemBox[2];
    if (isFirst) { // the camera's box is there, but its size isn't known yet
        // This only asks for the work, which vn_schematicUpdate then does. Both must run before
        // the tree is placed, since its place depends on the scene's box.
        VN_schemComputeHierarchiesBBox(dict);
        vn_schematicUpdate();
    }
    vn_schematicPlaceBeside(tree, scene);
    vn_schematicAddBox(scene, elem);
}

// Whether any box has a position: scenes that were made without the schematic have none.
static bool hasPlaces(const std::vector<vn_SchematicTree> &trees)
{
    for (const vn_SchematicTree &tree : trees)
        for (const vn_SchematicNode &node : tree)
            if (node.elem->schemX != 0 || node.elem->schemY != 0)
                return true;
    return false;
}

void VN_schemProcessAllNewElems(VN_ElemDict *dict, int relayout)
{
    __VN_Elem *scene = dict ? sceneOf(dict) : nullptr;
    if (!scene)
        return;

    vn_schematicUpdate();
    std::vector<vn_SchematicTree> trees, cameras;
    bool hasOthers = false; // whether there are other trees, made or loaded before
    // One walk serves all chapters, as its marks keep an element in a single tree. Materials and
    // textures that a model has taken in thus don't start trees again when their own chapter comes
    // up.
    vn_SchematicWalk walk(dict);
    for (const VN_ChapKind kind :
         {VN_CHAP_MODELS, VN_CHAP_LIGHTS, VN_CHAP_CAMERAS, VN_CHAP_NSELECTIONS, VN_CHAP_MATERIALS,
          VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_CLUSTERS, VN_CHAP_SHAPES, VN_CHAP_LATTICES,
          VN_CHAP_WAVES, VN_CHAP_ANIMATION})
        for (vn_SchematicTree &tree : walk.chapterTrees(VN_cid.id[kind])) {
            vn_schematicFindFolded(tree);
            if (tree[0].elem->isNew != VN_ELEM_LOADING) {
                hasOthers |= kind != VN_CHAP_CAMERAS;
                continue;
            }
            if (kind == VN_CHAP_CAMERAS) // cameras stay where they are
                cameras.push_back(std::move(tree));
            else
                trees.push_back(std::move(tree));
        }

    const bool needsPlaces = relayout || !hasPlaces(trees);
    float shift = scene->schemBox[2]; // to the right of the trees that were there before
    if (hasOthers && !needsPlaces) {
        // Starts at 0, so only trees that reach left of it add to the shift. With the scene's
        // right edge at 12, trees that begin at -3 move by 15 and end up at 12. Trees that begin
        // at 4 move by 12 and keep their distance of 4.
        float left = 0;
        for (const vn_SchematicTree &tree : trees) {
            vn_schematicBoxTree(tree);
            if (tree[0].elem->grafNode)
                left = std::min(left, tree[0].elem->schemBox[0]);
        }
        shift -= left;
    }
    for (const vn_SchematicTree &tree : cameras) {
        vn_schematicBoxTree(tree);
        vn_schematicAddBox(scene, tree[0].elem);
    }
    for (const vn_SchematicTree &tree : trees) {
        __VN_Elem *root = tree[0].elem;
        if (!needsPlaces) {
            // The same shift for each tree keeps the arrangement they were stored with, even while
            // the scene's box grows in this loop.
            vn_schematicMoveTree(tree, shift, /*y=*/0);
            vn_schematicBoxTree(tree);
        } else if (root->grafNode)
            vn_schematicPlaceBeside(tree, scene);
        // vn_schematicPlaceBeside puts the next tree beside the box as it has grown so far.
        if (root->grafNode)
            vn_schematicAddBox(scene, root);
    }
}

void vn_schematicPlaceMade(VN_ElemDict *dict)
{
    __VN_Elem *scene = dict && vn_schematicNoRefreshFlag ? sceneOf(dict) : nullptr;
    if (!scene)
        return;
    std::vector<vn_SchematicTree> made, others;
    for (vn_SchematicTree &tree : vn_SchematicWalk(dict).allTrees()) {
        const bool isMade =
            tree[0].chapter != chapters::cameras && tree[0].elem->isNew == VN_ELEM_MADE && !hasPlaces({tree});
        (isMade ? made : others).push_back(std::move(tree));
    }
    // The boxes of the trees that stay come first, then the scene's box from them, and only then
    // the new trees beside it. In another order they would be placed by outdated edges.
    for (const vn_SchematicTree &tree : others)
        vn_schematicBoxTree(tree);
    vn_schematicBoxScene(dict, others);
    for (const vn_SchematicTree &tree : made)
        if (tree[0].elem->grafNode) {
            vn_schematicPlaceBeside(tree, scene);
            vn_schematicAddBox(scene, tree[0].elem);
        }
}

// ---- The places of all boxes, for the undo history

static constexpr VN_ChapKind kindsWithPlaces[] = {
    VN_CHAP_SCENES,    VN_CHAP_MODELS,     VN_CHAP_LIGHTS,     VN_CHAP_CAMERAS,  VN_CHAP_NSELECTIONS,
    VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_CLUSTERS, VN_CHAP_SHAPES,
    VN_CHAP_LATTICES,  VN_CHAP_WAVES,      VN_CHAP_ANIMATION};

vn_SchematicLayout vn_schematicLayout()
{
    vn_SchematicLayout layout;
    // An empty layout tells vn_schematicSetLayout to leave the views alone.
    if (vn_schematicNoRefreshFlag)
        return layout;
    vn_schematicUpdate();
    const VN_Vector followed = vn_schematicFollowed();
    layout.followedX = followed.x;
    layout.followedY = followed.y;
    for (const VN_ChapKind kind : kindsWithPlaces) {
        const int chapter = VN_cid.id[kind];
        for (const __VN_Elem *each : vn_liveElements(vn_elemdictChapter(vn_currentDict(), chapter))) {
            const __VN_Elem &elem = *each;
            if (kind == VN_CHAP_ANIMATION && !elem.grafNode)
                continue; // curves have no box
            const float *box = elem.schemBox;
            const bool isKnownByName = kind == VN_CHAP_ANIMATION || kind == VN_CHAP_NSELECTIONS;
            const VN_DbListNode *names = isKnownByName ? elem.listNode : nullptr;
            layout.boxes.push_back({chapter,
                                    elem.index,
                                    elem.data,
                                    elem.schemX,
                                    elem.schemY,
                                    elem.schemWidth,
                                    {box[0], box[1], box[2], box[3]},
                                    elem.schemHidden,
                                    elem.schemFlags,
                                    names && names->prefix ? names->prefix : "",
                                    names && names->name ? names->name : ""});
        }
    }
    return layout;
}

// Finds the element without its version, which a save changes, and if need be without its prefix, which changes when
// the scene is renamed.
static int indexByName(const vn_SchematicBoxState &boxState)
{
    VN_ElemDict *dict = vn_currentDict();
    const char *name = boxState.name.c_str();
    const int index =
        VN_elemdictFindElemByPrjName(dict, boxState.chapter, nullptr, boxState.prefix.c_str(), name);
    return index >= 0 ? index
                      : VN_elemdictFindElemByNameOnly(dict, boxState.chapter, nullptr, name, /*root=*/-1,
                                                      /*loadedOnly=*/0);
}

static int indexOf(const vn_SchematicBoxState &boxState)
{
    if (!boxState.name.empty())
        return indexByName(boxState);
    const __VN_Elem *elem = vn_elemdictLiveElem(vn_currentDict(), boxState.chapter, boxState.elem);
    // The index is taken only if it still leads to the same object; otherwise the object is
    // searched for.
    if (elem && elem->data == boxState.object)
        return boxState.elem;
    int index = -1;
    VN_elemdictGetElemFromData(vn_currentDict(), boxState.chapter, boxState.object, &index);
    const bool isMadeAnew = boxState.chapter == chapters::clusters ||
                            boxState.chapter == chapters::lattices ||
                            boxState.chapter == chapters::selections;
    // For these kinds an object that isn't found is taken to have been made anew at its former
    // index. For others the index stays negative.
    return index < 0 && isMadeAnew ? boxState.elem : index;
}

void vn_schematicSetLayout(const vn_SchematicLayout &layout)
{
    vn_schematicForget();
    // An empty layout has no followed distance worth going back to, only the zeros it was made
    // with.
    if (!layout.boxes.empty())
        vn_schematicFollowBack(layout.followedX, layout.followedY);
    for (const vn_SchematicBoxState &boxState : layout.boxes) {
        __VN_Elem *elem = vn_elemdictLiveElem(vn_currentDict(), boxState.chapter, indexOf(boxState));
        if (!elem)
            continue;
        elem->schemX = boxState.x;
        elem->schemY = boxState.y;
        elem->schemWidth = boxState.width;
        // The boxes come back together with the positions, so nothing has to be laid out again
        // here.
        std::copy(boxState.box, boxState.box + 4, elem->schemBox);
        elem->schemHidden = boxState.hidden;
        elem->schemFlags = boxState.flags;
    }
}
