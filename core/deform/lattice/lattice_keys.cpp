// Keys of a lattice: other forms of the same grid, which are blended in each frame. Key k, from 0, is entry k + 1 of
// the model's list, and has the value k on its f-curve.

#include <algorithm>
#include <cmath>
#include <stdio.h>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/lattice.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"

static int curveRelation(bool branch)
{
    return branch ? VN_ATTR_BRANCH_LATTICE_KEYS : VN_ATTR_NODE_LATTICE_KEYS;
}

static VN_Lattice **latticesOf(const __VN_Model *model, bool branch)
{
    return branch ? model->branchLat : model->nodeLat;
}

// The working lattice isn't counted. An empty list gives -1, so callers must test for "below 1" or
// compare a number with it, not test for 0.
static int nbKeysOf(const __VN_Model *model, bool branch)
{
    return (branch ? model->nbBranchLat : model->nbNodeLat) - 1;
}

// Both times are converted to frames because the tolerance is in frames. The first key that is
// near enough is returned.
static const VN_Fcvkey *keyAt(const fcurve *fcv, float time)
{
    for (int i = 0; i < fcv->nbKeys; ++i)
        if (std::fabs(VN_secAsFrame(fcv->keys[i].time) - VN_secAsFrame(time)) <= VN_glbAnim.keyTolerance)
            return &fcv->keys[i];
    return nullptr;
}

// ---- Add

enum { REPLACE, ADD };

static int askWhatToDo(int key)
{
    char line[64];
    snprintf(line, sizeof line, "Replace lattice #%d", key);
    return VN_dialogRequest3("A lattice key exists for the current frame.", line,
                             "with new lattice or add anyway?", "Replace", "Add", "Cancel");
}

// The number that a new key gets among the existing ones
static int numberAt(fcurve *fcv, int nbKeys, float time)
{
    // A time before the first key makes the new key number 0, and all others move up.
    if (fcv->nbKeys == 0 || time < fcv->keys[0].time)
        return 0;
    // The curve has the value k at key k, so between keys k and k + 1 the value is cut to k and
    // the new key gets k + 1. With values 0, 1, 2 and a time where the curve reads 1.5, the result
    // is 2; after the last key it is 3, which appends. The clamp is for curves that overshoot.
    return std::clamp(int(VN_fcurveValue(fcv, time, VN_READ_ANY_TIME)) + 1, 0, nbKeys);
}

static fcurve *findOrAddCurve(__VN_Model *model, bool branch)
{
    __VN_Elem *elem = VN_edGetElemFromLattice(model, branch, nullptr);
    return elem ? VN_fcurveCheckAdd1(elem, curveRelation(branch)) : nullptr;
}

// -1: out of memory
static int insertKey(__VN_Model *model, bool branch, fcurve *fcv, float time)
{
    // Copied before anything changes, so that a failure leaves the list and the curve as they
    // were.
    VN_Lattice *copy = VN_latticeCopy(latticesOf(model, branch)[0]);
    if (!copy)
        return -1;
    // Computed before the insertion, since it needs the old number of keys and the old curve
    // values.
    const int number = numberAt(fcv, nbKeysOf(model, branch), time);
    VN_modelAddILattice(model, branch, number + 1, copy);
    // Makes room for the new value: with number 2, the values 2 and 3 become 3 and 4, and 1 stays.
    // This must precede VN_fcurveAddKey, or the new key would be raised too.
    vn_fcurveIncValueAbove(fcv, float(number) - 0.5f, /*amount=*/1);
    VN_fcurveAddKey(fcv, vn_newKey(time, float(number), fcv->interp));
    return number;
}

int vn_latticeInsertKey(__VN_Model *model, bool branch, float time)
{
    fcurve *fcv = findOrAddCurve(model, branch);
    if (!fcv)
        return -1;
    return keyAt(fcv, time) ? -2 : insertKey(model, branch, fcv, time);
}

void vn_latticeAddKey(__VN_Model *model, int branch)
{
    fcurve *fcv = findOrAddCurve(model, branch);
    if (!fcv)
        return;

    vn_fcurveSnapKey(fcv, VN_frameCurrent);
    const float now = VN_frameToSec(VN_frameCurrent);
    if (const VN_Fcvkey *key = keyAt(fcv, now)) {
        // Rounds, since a stored value may be slightly off: 1.9999 gives 2.
        const int number = int(key->value + 0.5f);
        const int answer = askWhatToDo(number);
        // The value comes from the curve and may lie outside the list, so it is checked before it
        // is used as an index.
        if (answer == REPLACE && number >= 0 && number < nbKeysOf(model, branch))
            vn_latticeCopyPoints(latticesOf(model, branch)[number + 1], latticesOf(model, branch)[0]);
        if (answer != ADD)
            return;
    }
    insertKey(model, branch, fcv, now);
}

// ---- Step

int vn_modelSetLattice(__VN_Model *model, int next, int branch)
{
    const int nbKeys = model ? nbKeysOf(model, branch) : 0;
    if (nbKeys < 1)
        return -1;

    // A model has one curLat for both of its lists, so it can be too large for this one. Then, or
    // if it is 0, stepping starts at the first key in either direction. With 3 keys, next from
    // entry 3 goes to 1, and previous from 1 goes to 3.
    const bool shown = model->curLat >= 1 && model->curLat <= nbKeys;
    int entry = shown ? model->curLat + (next == 1 ? 1 : -1) : 1;
    if (entry > nbKeys)
        entry = 1;
    else if (entry < 1)
        entry = nbKeys;

    VN_Lattice **lattices = latticesOf(model, branch);
    // Only the points are copied, so later edits of the working lattice don't change the key.
    vn_latticeCopyPoints(lattices[0], lattices[entry]);
    model->curLat = entry;
    VN_latticeTouch(model, branch);
    return entry - 1;
}

// ---- Remove

bool vn_latticeRemoveKeyNumber(__VN_Model *model, bool branch, int number)
{
    __VN_Elem *elem = VN_edGetElemFromLattice(model, branch, nullptr);
    fcurve *fcv = elem ? VN_edFindFcv(elem, VN_RELGR_GEOM, curveRelation(branch)) : nullptr;
    if (!fcv || number < 0 || number >= nbKeysOf(model, branch))
        return false;

    // Saved after the checks, so that a refused call leaves no history, but before the first
    // change.
    vn_modelSaveHistoryLattices(model);
    VN_modelDeleteILattice(model, branch, number + 1);
    // Later entries have moved down, so the old number could now mean another key.
    model->curLat = 0;
    vn_fcurveRemoveKeyBetween(fcv, float(number), float(number + 1));
    // Follows the shift in the list: after key 1 is removed, the values 2 and 3 become 1 and 2.
    // The key itself must be gone first, or the lowered key 2 would fall into the range to remove.
    vn_fcurveIncValueAbove(fcv, float(number), /*amount=*/-1);
    if (fcv->nbKeys == 0 || nbKeysOf(model, branch) == 0)
        vn_edFcvRemoveCurve(elem->data, chapters::lattices, fcv);

    VN_latticeTouch(model, branch);
    return true;
}

int vn_latticeRemoveKey(__VN_Model *model, int branch)
{
    // Only a key that was shown by stepping can be removed. The removal sets curLat to 0, so a
    // second call gives the warning until another key is shown.
    const int number = model->curLat - 1;
    if (number < 0 || number >= nbKeysOf(model, branch)) {
        VN_statusDisplayMessage("Not removed: go to the lattice key with nxt/prv.", VN_SEVERITY_WARNING);
        return -1;
    }
    return vn_latticeRemoveKeyNumber(model, branch, number) ? number : -1;
}
