// Loads animations and structure keys from the database onto hierarchies of the scene: the entries of a file are
// assigned to the elements with the same names. The track filter decides which curves of an animation are loaded.

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <array>
#include <limits>
#include <string>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/expression/expression_element.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/load_steps.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/constraint.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/tag_points.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/textlist.h"
#include "dialogs/animation_offset.h"
#include "dialogs/track_filter.h"
#include "editor/anim/dialogs.h"
#include "editor/database/chosen_file.h"
#include "editor/database/scenefile.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/dialog.h"
#include "editor/ui/message_field.h"

// ---- Track filter

static std::array<bool, VN_FCV_CUSTOM_VALUE + 1> &trackFilter()
{
    // Indexed by curve type, with VN_FCV_CUSTOM_VALUE as the last valid index. The table is made
    // at the first call and then shared, so a choice made in the dialog stays in force for later
    // loads until the program ends.
    static std::array<bool, VN_FCV_CUSTOM_VALUE + 1> filter = [] {
        std::array<bool, VN_FCV_CUSTOM_VALUE + 1> all;
        all.fill(true);
        all[VN_FCV_MODEL_PATH] = false; // paths stay in their scene
        return all;
    }();
    return filter;
}

// A negative type sets the whole table, including the entry for model paths that is off at the
// start. A type beyond the table is ignored, and chooseTracks() lets such types pass in any case.
void VN_setFilterTrackTable(int value, int fcvType)
{
    if (fcvType < 0)
        trackFilter().fill(value != 0);
    else if (size_t(fcvType) < trackFilter().size())
        trackFilter()[size_t(fcvType)] = value != 0;
}

int VN_dialogFilterTracks()
{
    using enum dialogs::track_filter::Item;
    __VN_GrafNode *node = nullptr;
    // The node returned here decides which curve types the dialog offers, even if elements of
    // several types are selected.
    if (VN_graflistCountSelected(vn_currentGrafList(), &node) == 0) {
        VN_displayStatusMessage("Select at least one element.");
        return 0;
    }
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;

    VN_Textlist *tracks = vn_textListOf({});
    VN_fcvBuildList(node->type, node->data, tracks);
    // The value of an entry is its curve type, which is also its index in the filter table.
    for (int i = 0; i < tracks->count; ++i)
        tracks->entries[i].selected = trackFilter().at(size_t(tracks->entries[i].value));
    VN_setItemTitle(dialog, KIND, VN_grafnodeTypeString(node->type));
    VN_setTexview(dialog, TRACKS, tracks->count, tracks->entries);
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL) {
        // Only the two buttons that change the whole list need work here; other events just go
        // round the loop.
        if (item != CLEAR && item != ALL)
            continue;
        for (int i = 0; i < tracks->count; ++i)
            tracks->entries[i].selected = item == ALL;
        VN_setTexViewList(dialog, TRACKS, tracks->entries);
    }
    VN_dialogClose(dialog);
    // The list view was given the entries themselves, so it has to let go of them before the text
    // list is disposed of below.
    VN_setTexview(dialog, TRACKS, /*count=*/0, /*entries=*/nullptr);
    // The view changes the selected flags in place, so they are read straight from the entries.
    // Types that were not in the list keep their setting, and after CANCEL the loop doesn't run at
    // all.
    for (int i = 0; item == OK && i < tracks->count; ++i)
        VN_setFilterTrackTable(tracks->entries[i].selected, int(tracks->entries[i].value));
    VN_textListDispose(&tracks);
    return item == OK;
}

// ---- Target hierarchies

namespace
{
// A hierarchy of the scene with selected elements. A camera or spot light is one with its interest, although each has a
// root of its own in the graph list.
struct Target {
    // For a submodel this is the root of its hierarchy, for other types the first selected node
    // itself. With a camera that can be the node of the interest.
    __VN_GrafNode *root;
    int nbSelected = 0;
};
} // namespace

// Groups the selected nodes in one pass over the graph list. Each node is compared with the latest
// target only, so this relies on the nodes of a hierarchy following each other in the list.
static std::vector<Target> selectedHierarchies()
{
    std::vector<Target> targets;
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (node->selected == VN_SELECTED_NOT)
            continue;
        __VN_GrafNode *root = node->type == VN_GRAF_SUBMODEL ? VN_graflistFindRoot(node) : node;
        // Nodes that share their data belong together even if their roots differ. Two selected
        // submodels under one root, then a selected interest and its camera, give two targets with
        // nbSelected 2 each.
        if (targets.empty() || (targets.back().root != root && targets.back().root->data != root->data))
            targets.push_back({root});
        ++targets.back().nbSelected;
    }
    return targets;
}

// The curves of a camera or spot light belong to its interest, so an interest counts as selected if only its camera
// or light is. The node of the camera or light follows that of the interest.
static bool isSelected(const __VN_Elem *elem)
{
    const __VN_GrafNode *node = elem ? elem->grafNode : nullptr;
    // Without a node the answer is false, with a selected node it is true; only an unselected node
    // goes on to the test for interests.
    if (!node || node->selected != VN_SELECTED_NOT)
        return node != nullptr;
    const bool isInterest = node->type == VN_GRAF_CAMERA_INTEREST || node->type == VN_GRAF_SPOT_INTEREST;
    // The data is compared because the next node may belong to something else, for instance if the
    // interest is the last of its pair in the list.
    return isInterest && node->next && node->next->data == node->data &&
           node->next->selected != VN_SELECTED_NOT;
}

// Finds the element for each entry. Returns how many of these elements are selected. A single entry fits any single
// root.
static int match(VN_ElemDict *dict, VN_HierAnim *anim, const Target &target)
{
    int chapter = -1, index = -1, count = 0;
    // The chapter found here must be that of the animation, so that an animation made for one kind
    // of element is not put on another.
    __VN_Elem *root = VN_elemdictFindElemFromGrafNode(target.root, &chapter, &index);
    if (!root || anim->chapid != chapter)
        return 0;
    // The element of each entry is set anew at every call. That lets loadKeys() match one file
    // with several targets in turn, but the result holds only until the next call.
    for (int i = 0; i < anim->nbElems; ++i) {
        VN_HierAnimElem &entry = anim->elems[i];
        entry.elem = VN_elemdictGetElem(
            dict, chapter, VN_elemdictGetElemFromHierAnim(dict, anim, &entry, root, root->index));
        count += isSelected(entry.elem);
    }
    // The count can exceed the selection: if only a camera is selected, the entries of both the
    // camera and its interest count, which gives 2 for 1 selected node, and 1 is returned. The
    // fallback below needs a count of 0, one entry, one selected node and a selected root.
    if (count > 0 || anim->nbElems != 1 || target.nbSelected != 1 || !isSelected(root))
        return std::min(count, target.nbSelected);
    // The names differ here, so the entry is tied to the root by hand.
    anim->elems[0].elem = root;
    return 1;
}

// ---- Loading

static __VN_Elem *enteredFile(VN_ElemDict *dict, int chapter)
{
    // The file being loaded is the top element that still has the loading flag.
    // VN_dbLoadHierAnimFromDict() clears that flag at its end, so the next load can't pick up this
    // file again.
    const VN_ElemList &list = dict->chapters[chapter];
    for (__VN_Elem *elem : vn_liveElements(list))
        if (elem->isNew == VN_ELEM_LOADING && elem->hierLevel == 0)
            return elem;
    return nullptr;
}

// Asks by how many frames the animation is moved from its place in the file.
static int askOffset(VN_ElemDict *dict, const __VN_Elem *file)
{
    using enum dialogs::animation_offset::Item;
    // Moves the start of the playing range to the current frame: with frame 25 current and a start
    // of 1, 24 is proposed. The same number is used if the dialog can't be opened or is escaped.
    const int proposed = VN_frameCurrent - VN_frameStart;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return proposed;

    // With these start values first is greater than last until a key is found, which is how
    // frame() below recognises a file without keys.
    float first = std::numeric_limits<float>::max(), last = -first;
    int count = 0;
    const VN_ElemList &list = dict->chapters[chapters::animation];
    for (const __VN_Elem *elem : vn_liveElements(list)) {
        // Counts the elements below the file, not the file itself, and skips those of other
        // animations in the chapter.
        if (elem->hierLevel == 0 || elem->hierRoot != file->index)
            continue;
        ++count;
        const fcurve *curve = vn_curveOf(elem);
        if (!curve || curve->nbKeys == 0)
            continue;
        // Only the two end keys are looked at, which relies on the keys being in order of time.
        first = std::min(first, curve->keys[0].time);
        last = std::max(last, curve->keys[curve->nbKeys - 1].time);
    }
    // Key times are in seconds: 2 s at 25 frames per second is shown as 50.
    const auto frame = [&](float time) {
        return first > last ? "-" : std::to_string(lround(double(time) * double(VN_frameRate)));
    };
    VN_setItemTitle(dialog, FIRST, frame(first).c_str());
    VN_setItemTitle(dialog, LAST, frame(last).c_str());
    VN_setItemTitle(dialog, COUNT, std::to_string(count).c_str());
    VN_setTexed(dialog, OFFSET, std::to_string(proposed).c_str());
    VN_dialogDraw(dialog);
    // Only OK ends the dialog, so there is no way to cancel the load from here.
    while (VN_dialogGetEvent(dialog) != OK) {
    }
    const int offset = vn_dialogEscaped ? proposed : int(VN_getTexedLong(dialog, OFFSET));
    VN_dialogClose(dialog);
    return offset;
}

// Reads the contents of the file, of which only the top element is known so far. It must run
// before match(), which needs the entries.
static void read(VN_ElemDict *dict, bool isAnimation)
{
    const TemporaryValue noElements(VN_addInDictionary, 0); // the objects that are read have theirs already
    // Structure keys are read only if the check accepts them, whereas animations are read without
    // it.
    if (isAnimation || VN_edCheckStructureKey(dict))
        VN_elemdictReadElements(dict, VN_pDbiin);
    if (isAnimation) {
        // Animations must be expanded and entered in the graph list before they are related to a
        // hierarchy. Structure keys skip this, since they are dropped again after use.
        VN_elemdictExpandAnimations(dict);
        VN_graflistBuildFromElemDict(dict, &VN_RD, &VN_cid, /*wholeScene=*/0);
    }
}

// Selects the tracks to load: those of selected elements that pass the filter.
static void chooseTracks(VN_HierAnim *anim, bool isFiltered)
{
    // Types outside the table can't be switched off in the dialog, so they pass.
    const auto passes = [](int type) {
        return type < 0 || size_t(type) >= trackFilter().size() || trackFilter()[size_t(type)];
    };
    for (int i = 0; i < anim->nbElems; ++i) {
        VN_HierAnimElem &entry = anim->elems[i];
        // Relies on the elements that match() has set. A track needs a selected element, some data
        // and, if filtering is on, a type that passes.
        for (int item = 0; item < entry.nbItems; ++item)
            entry.sel[item] = isSelected(entry.elem) && entry.data[item] &&
                              (!isFiltered || passes(VN_hieranimGetType(&entry, item)));
    }
}

static void removeElement(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    VN_elemdictSetDeleteElem(dict, chapter, elem, elem->index);
}

static void dropAnimation(VN_ElemDict *dict, const __VN_Elem *file)
{
    const int root = file->index;
    const VN_ElemList &list = dict->chapters[chapters::animation];
    for (__VN_Elem *elem : vn_liveElements(list)) {
        // The top element of the file is left in place here; the caller goes on to run
        // VN_elemdictRemoveAllEmptyAnim() on the chapter.
        if (elem->hierLevel == 0 || elem->hierRoot != root)
            continue;
        // The curve is fetched before its element is removed, because it is disposed of separately
        // afterwards.
        fcurve *curve = vn_curveOf(elem);
        removeElement(dict, chapters::animation, elem);
        VN_fcurveRemove(&curve);
    }
}

static void dropKeys(VN_ElemDict *dict, __VN_Elem *file)
{
    // The contents are disposed of first, then the block itself. The pointer is cleared so that
    // the removal of the element below doesn't meet freed memory.
    if (VN_HierAnim *keys = vn_animationOf(file)) {
        VN_hieranimDispose(keys);
        free(keys);
        file->data = nullptr;
    }
    removeElement(dict, chapters::structKeys, file);
}

// Returns the number of matched elements. If there are none, what was read is removed again.
static int loadAnimation(VN_ElemDict *dict, const Target &target, bool filter)
{
    read(dict, /*isAnimation=*/true);
    __VN_Elem *file = enteredFile(dict, chapters::animation);
    VN_HierAnim *anim = vn_animationOf(file);
    const int matched = anim ? match(dict, anim, target) : 0;
    if (matched > 0) {
        int chapter = -1, index = -1;
        __VN_Elem *root = VN_elemdictFindElemFromGrafNode(target.root, &chapter, &index);
        // True if the only entry went to the root, whether by its name or by the fallback in
        // match().
        const bool isForRoot = anim->nbElems == 1 && anim->elems[0].elem == root;
        chooseTracks(anim, filter);
        // The offset is asked for only here, after a match, so the user isn't questioned about a
        // file that doesn't fit.
        VN_elemdictSetAnimRelation(dict, &VN_RD, file, file->index, root, /*selectedOnly=*/0, /*asStored=*/0,
                                   isForRoot, askOffset(dict, file));
        if (const VN_DbListNode *names = root->listNode) // another animation may have the name of the file
            VN_edChapterAnimElemChangeName(root, chapter, names->name, names->prefix, names->name);
        VN_sceneRefresh();
    } else if (file)
        dropAnimation(dict, file);
    return matched;
}

// Unlike an animation, a key file is only a source of values: they are mapped onto each target in
// turn, and the file is then removed from the dictionary.
static int loadKeys(VN_ElemDict *dict, const std::vector<Target> &targets, bool filter)
{
    read(dict, /*isAnimation=*/false);
    __VN_Elem *file = enteredFile(dict, chapters::structKeys);
    VN_HierAnim *keys = vn_animationOf(file);
    int matched = 0;
    // Matching, choosing tracks and mapping have to be completed for one target before the next,
    // as all targets share the entries of the same file.
    for (const Target &target : targets) {
        const int count = keys ? match(dict, keys, target) : 0;
        if (count == 0)
            continue;
        matched += count;
        chooseTracks(keys, filter);
        VN_elemdictMapStructKey(dict, &VN_RD, file, file->index, /*root=*/nullptr, /*selectedOnly=*/1,
                                /*single=*/0);
        // The update starts from the father, so that the model and its whole subtree follow the
        // new values.
        if (__VN_Model *model = vn_modelOf(target.root))
            VN_modelUpdateSonState(model->father, model, VN_WITH_SUBTREE);
    }
    if (file)
        dropKeys(dict, file);
    if (matched == 0)
        return 0;

    vn_updateAfterPlacing();
    int edited = 0;
    // Unless key edits are to be confirmed, the new placing is keyed at the current frame. The
    // results are joined with |= so that all three transformations are handled even after one has
    // reported an edit.
    if (!VN_glbAnim.confirmKeyEdit)
        for (const int transfo : {VN_CNSMODE_SCALING, VN_CNSMODE_ROTATION, VN_CNSMODE_TRANSLATION})
            edited |= VN_sceneKeyEdit(transfo, VN_frameCurrent, transfo == VN_CNSMODE_TRANSLATION);
    if (edited)
        VN_sceneRefresh();
    return matched;
}

// Expects the top element of the file to be in the chapter already, with the loading flag. Returns
// 0 if there is none or the selection is refused; a file without a match still gives 1.
int VN_dbLoadHierAnimFromDict(VN_ElemDict *dict, int chapter, int filter)
{
    const bool isAnimation = chapter == chapters::animation;
    __VN_Elem *file = enteredFile(dict, chapter);
    if (!file)
        return 0;

    const std::vector<Target> targets = selectedHierarchies();
    // An animation is related to one root, so it takes a single hierarchy. Structure keys may go
    // to several at once.
    const char *refusal = targets.empty() ? "Select at least one item first..."
                          : isAnimation && targets.size() > 1
                              ? "Select one or more items from a SINGLE hierarchy."
                              : nullptr;
    int nbSelected = 0;
    for (const Target &target : targets)
        nbSelected += target.nbSelected;
    if (refusal) {
        // Nothing has been read yet at this point, so removing the top element is enough.
        removeElement(dict, chapter, file);
        VN_displayStatusMessage(refusal);
    } else if (const int matched =
                   isAnimation ? loadAnimation(dict, targets[0], filter) : loadKeys(dict, targets, filter))
        vn_printMessage(VN_SEVERITY_MESSAGE, "%d matche(s) out of %d item selected", matched, nbSelected);
    else
        displayStatusWarning("No match with any selected element");

    if (isAnimation)
        VN_elemdictRemoveAllEmptyAnim(dict, chapter);
    // Comes last because enteredFile() finds the file by the loading flag.
    VN_elemdictSetNewFlag(dict, VN_ELEM_LOADING, VN_ELEM_SETTLED);
    vn_checkScene();
    return !refusal;
}

// ---- Saving

int VN_dialogSaveStructKey()
{
    static std::string name = "key0"; // proposed the next time
    const std::vector<Target> targets = selectedHierarchies();
    if (targets.size() != 1) { // a file holds the keys of one hierarchy
        VN_displayStatusMessage(targets.empty() ? "An item must be selected."
                                                : "Select items from a SINGLE hierarchy.");
        return 0;
    }
    const auto chosen = vn_chooseElementPlace(chapters::structKeys, "key", name);
    if (!chosen)
        return 0;
    // Remembered before the file is written, so the name is proposed again even if saving fails.
    name = chosen->name;
    VN_ElemDict *dict = vn_currentDict();
    int chapter = -1, index = -1;
    // Also gives the chapter of the hierarchy, which is saved with the keys; match() compares it
    // when they are loaded.
    __VN_Elem *root = VN_elemdictFindElemFromGrafNode(targets[0].root, &chapter, &index);
    if (!root)
        return 0;
    if (!VN_elemdictSaveHierStructKey(chosen->file.c_str(), dict, &dict->chapters[chapters::structKeys],
                                      VN_pDbiout, chapter, root))
        return 0;
    vn_statusSaved(chosen->file.c_str());
    return 1;
}
