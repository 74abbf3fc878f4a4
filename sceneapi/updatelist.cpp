/*
 * Keeps a scene's update list, the sorted sequence in which its elements and relations are
 * evaluated, and evaluates the scene or one element at a given time. QLN_updatelistGet() builds
 * the list with makeAnew(), the queries copy its entries into arrays of the caller, and
 * QLN_updatelistEvalScene() runs it. Both building and running lend a list to the current
 * dictionary by swapping, so the swaps must stay paired and the scene must be current. The queries
 * read the list as it is and don't renew it.
 */
#include "sceneapi/updatelist.h"

#include <algorithm>
#include <string>
#include <utility>

#include "core/anim/in_sequence.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/database/shown_moment.h"
#include "core/system/errors.h"
#include "core/system/temporary_value.h"
#include "sceneapi/accessor.h"
#include "sceneapi/element.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/types.h"

// Makes a message such as "QLN_updatelistClear(): scn:". The text lives until the end of this
// statement, which is long enough for the call.
static int missing(const char *function, const char *argument)
{
    return VN_error(VN_ERR_BAD_ARGUMENT, (std::string(function) + "(): " + argument + ":").c_str());
}

static int findList(const QLN_Scene *scene, VN_UpdList **list)
{
    *list = qln_sceneGetUpdateList(scene);
    return *list ? 0 : VN_error(QLN_ERR_SCENE, "Invalid Scene referenced");
}

// ---- The list

int QLN_updatelistClear(const QLN_Scene *scene)
{
    if (!scene)
        return missing("QLN_updatelistClear", "scn");
    VN_UpdList *list;
    if (const int status = findList(scene, &list))
        return status;

    // Empties the list but leaves the list itself in place, so the scene can fill it again.
    VN_updlistDispose(list);

    return 0;
}

// Makes the list of the current scene. The sort works on the dictionary's own list, which is put aside meanwhile.
static int makeAnew(VN_UpdList *list)
{
    VN_ElemDict *dict = vn_currentDict();
    VN_UpdList sorted;
    VN_updlistInit(&sorted);

    // From here the dictionary has the empty list and `sorted` keeps the dictionary's own. The
    // second swap reverses this, so the dictionary has its own list back whether or not the sort
    // succeeds, and `sorted` has the result.
    std::swap(dict->updList, sorted);
    VN_relTopoSortInit(dict, /*forward=*/1);
    const bool isWhole = VN_elemdictTopoSort(&VN_RD, dict, &dict->updList, VN_MAKE_LIST, VN_SORT_SCENE);
    std::swap(dict->updList, sorted);

    // Only a complete sort replaces the scene's list. If there is a cycle, the scene keeps its
    // former list.
    if (isWhole)
        std::swap(*list, sorted);
    // Frees what is left over: the scene's former list after a success, or the incomplete result
    // after a cycle.
    VN_updlistDispose(&sorted);
    return isWhole ? 0 : int(VN_ERR_CYCLE);
}

int QLN_updatelistGet(const QLN_Scene *scene)
{
    if (!scene)
        return missing("QLN_updatelistGet", "scn");
    VN_UpdList *list;
    if (const int status = findList(scene, &list))
        return status;

    // makeAnew() sorts the current dictionary, so this scene has to be the current one.
    return qln_inScene(scene, [&] { return makeAnew(list); });
}

// ---- Queries

int QLN_updatelistGetNbElements(const QLN_Scene *scene, int *nb)
{
    if (!scene)
        return missing("QLN_updatelistGetNbElements", "scn");
    if (!nb)
        return missing("QLN_updatelistGetNbElements", "nb");
    VN_UpdList *list;
    if (const int status = findList(scene, &list))
        return status;

    *nb = list->count;

    return 0;
}

static int checkCount(int expected, int count)
{
    return expected == count ? 0 : VN_error(QLN_ERR_COUNT, "Incorrect number of elements expected.");
}

// Fills the caller's array with what `get` returns for each entry.
template <class Value, class Get>
static int query(const QLN_Scene *scene, int nb, Value *values, const char *function, const char *argument,
                 Get get)
{
    if (!scene)
        return missing(function, "scn");
    if (!values)
        return missing(function, argument);
    VN_UpdList *list;
    if (const int status = findList(scene, &list))
        return status;

    // With 5 entries and nb 3, the first 3 values are filled and the result is QLN_ERR_COUNT. With
    // nb 8, the last 3 values stay unchanged.
    for (int i = 0; i < std::min(nb, list->count); ++i)
        get(list->nodes[i], &values[i]);

    return checkCount(nb, list->count);
}

int QLN_updatelistGetElements(const QLN_Scene *scene, int nb, QLN_Elem *els)
{
    return query(scene, nb, els, "QLN_updatelistGetElements", "els",
                 [=](const VN_UpdNode &node, QLN_Elem *el) {
                     // The handle is built from numbers in the node and holds no pointer into the
                     // list.
                     QLN_elemInit(el, scene->dictIndex, node.chapter, node.element, node.group);
                 });
}

int QLN_updatelistGetRelations(const QLN_Scene *scene, int nb, int *rels)
{
    return query(scene, nb, rels, "QLN_updatelistGetRelations", "rels",
                 [](const VN_UpdNode &node, int *relation) { *relation = node.relation; });
}

// Gives one number for each entry of the list, not a total: how many inputs that entry has. These
// numbers serve as `nbActive` for QLN_updatelistGetActiveElements().
int QLN_updatelistGetNbActiveElements(const QLN_Scene *scene, int nb, int *nbActive)
{
    return query(scene, nb, nbActive, "QLN_updatelistGetNbActiveElements", "nbActive",
                 [](const VN_UpdNode &node, int *count) { *count = node.nbInputs; });
}

// Fills one flat array with the inputs of all entries. Here `nbActive` is read and not written: it
// tells query() how much room the caller has for each entry.
int QLN_updatelistGetActiveElements(const QLN_Scene *scene, int nb, const int *nbActive, QLN_Elem *els)
{
    // Checked only if the other pointers are present, so that a missing scene or nbActive is
    // reported first, by query().
    if (!els && scene && nbActive)
        return missing("QLN_updatelistGetActiveElements", "els");

    int status = 0;
    QLN_Elem *next = els;
    const int queryStatus =
        query(scene, nb, nbActive, "QLN_updatelistGetActiveElements", "nbActive",
              [&](const VN_UpdNode &node, const int *capacity) {
                  for (int i = 0; i < std::min(*capacity, node.nbInputs); ++i) {
                      const VN_UpdElem &input = node.inputs[i];
                      QLN_elemInit(&next[i], scene->dictIndex, input.chapter, input.element, input.group);
                  }
                  // Moves on by the room and not by the number of inputs, so each entry keeps its
                  // own block. With room for 2 and 3, the blocks start at 0 and 2, even if the
                  // first entry has just one input.
                  next += std::max(*capacity, 0);
                  // A wrong count is remembered and doesn't stop the loop, so the remaining
                  // entries are still filled.
                  if (checkCount(*capacity, node.nbInputs))
                      status = QLN_ERR_COUNT;
              });
    return queryStatus ? queryStatus : status;
}

// ---- Evaluation

static int nearestFrame(const QLN_Scene *scene, float seconds)
{
    // The current frame is the value that remains if the conversion sets none.
    int frame = VN_frameCurrent;
    // The part of a frame is turned into seconds and taken off first. At 25 frames per second, a
    // VN_framePart of 0.5 takes off 0.02 seconds.
    QLN_seconds2Frame(scene, seconds - VN_framePart / VN_frameRate, &frame);
    return frame;
}

int QLN_updatelistEvalScene(const QLN_Scene *scene, float seconds)
{
    if (!scene)
        return missing("QLN_updatelistEvalScene", "scn");
    if (const int status = qln_refuseInfinite("QLN_updatelistEvalScene(): ", 1, &seconds))
        return status;
    VN_UpdList *list;
    if (const int status = findList(scene, &list))
        return status;

    return qln_inScene(scene, [&] {
        // The frame and the evaluating flag get their former values back on every return from this
        // block, also when the list can't be made.
        const TemporaryValue frame(VN_frameCurrent, nearestFrame(scene, seconds));
        const TemporaryValue evaluating(VN_glbAnim.evaluating, 1);

        // The list has pointers to objects, which may be gone after a change. A list that was cleared stays empty.
        const bool isStale = !list->dirty && list->changes != vn_currentDict()->changes;
        // Must come before the swap below, because makeAnew() itself exchanges the dictionary's
        // list. If there is a cycle, nothing is evaluated.
        if (const int status = isStale ? makeAnew(list) : 0)
            return status;

        // The evaluation of relations looks up neighbours in the dictionary's list, so the scene's list takes that
        // place meanwhile.
        VN_UpdList &current = vn_currentDict()->updList;
        std::swap(current, *list);
        vn_updListUpdateAsInSequence(&current, seconds);
        // Gives both lists back to their owners. A return between the two swaps would leave the
        // dictionary with the scene's list.
        std::swap(current, *list);
        return 0;
    });
}

// Updates a single element directly, without going through the update list or renewing it. A scene
// without a list is refused all the same, as in the other functions.
int QLN_updatelistEvalElement(const QLN_Scene *scene, const QLN_Elem *el, float seconds)
{
    if (!scene)
        return missing("QLN_updatelistEvalElement", "scn");
    if (!el)
        return missing("QLN_updatelistEvalElement", "el");
    if (const int status = qln_refuseInfinite("QLN_updatelistEvalElement(): ", 1, &seconds))
        return status;
    if (!qln_sceneGetUpdateList(scene))
        return VN_error(QLN_ERR_SCENE, "Invalid Scene referenced");

    return qln_inScene(scene, [&] {
        // The element is checked before the frame is changed and before its numbers are used for
        // the update.
        if (const int status = qln_elementVerify(scene, el))
            return status;

        const TemporaryValue frame(VN_frameCurrent, nearestFrame(scene, seconds));
        VN_itemUpdate(el->chapid, el->elemid, seconds);
        return 0;
    });
}
