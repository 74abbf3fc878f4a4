// Keys of a lattice: forms of the same grid, blended frame by frame. Key k, from 0, is entry k + 1 of the model's list
// and the value k of its f-curve.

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
#include "core/deform/lattice.h"
#include "core/model/model.h"
#include "core/system/settings.h"
#include "core/ui/dialog.h"
#include "core/ui/status.h"

static int curveRelation(int branch)
{
    return branch ? VN_ATTR_BRANCH_LATTICE_KEYS : VN_ATTR_NODE_LATTICE_KEYS;
}

static VN_Lattice **latticesOf(const __VN_Model *model, int branch)
{
    return branch ? model->branchLat : model->nodeLat;
}

static int nbKeysOf(const __VN_Model *model, int branch)
{
    return (branch ? model->nbBranchLat : model->nbNodeLat) - 1;
}

static const VN_Fcvkey *keyNow(const fcurve *fcv)
{
    for (int i = 0; i < fcv->nbKeys; ++i)
        if (std::fabs(VN_secAsFrame(fcv->keys[i].time) - float(VN_frameCurrent)) <= VN_glbAnim.keyTolerance)
            return &fcv->keys[i];
    return nullptr;
}

// ---- Add

enum { REPLACE, ADD };

static int askWhatToDo(int key)
{
    char which[64];
    snprintf(which, sizeof which, "Replace lattice #%d", key);
    return VN_dialogRequest3("A lattice key exists for the current frame.", which,
                             "with new lattice or add anyway?", "Replace", "Add", "Cancel");
}

// The number that a new key gets between those there are
static int numberForNow(fcurve *fcv, int nbKeys)
{
    if (fcv->nbKeys == 0 || float(VN_frameCurrent) < VN_secAsFrame(fcv->keys[0].time))
        return 0;
    return std::clamp(int(VN_fcurveFrameValue(fcv, VN_frameCurrent)) + 1, 0, nbKeys);
}

void vn_latticeAddKey(__VN_Model *model, int branch)
{
    __VN_Elem *elem = VN_edGetElemFromLattice(model, branch, nullptr);
    fcurve *fcv = elem ? VN_fcurveCheckAdd1(elem, curveRelation(branch)) : nullptr;
    if (!fcv)
        return;

    VN_Lattice *working = latticesOf(model, branch)[0];
    const int nbKeys = nbKeysOf(model, branch);
    if (const VN_Fcvkey *key = keyNow(fcv)) {
        const int number = int(key->value + 0.5f);
        const int answer = askWhatToDo(number);
        if (answer == REPLACE && number >= 0 && number < nbKeys)
            vn_latticeCopyPoints(latticesOf(model, branch)[number + 1], working);
        if (answer != ADD)
            return;
    }

    VN_Lattice *copy = VN_latticeCopy(working);
    if (!copy)
        return;
    const int number = numberForNow(fcv, nbKeys);
    VN_modelAddILattice(model, branch, number + 1, copy);
    vn_fcurveIncValueAbove(fcv, float(number - 1), 1);
    VN_fcurveAddKey(fcv, VN_fkeyFrameCreate(VN_frameCurrent, float(number), 0, 0, fcv->interp));
}

// ---- Step

int vn_modelSetLattice(__VN_Model *model, int next, int branch)
{
    const int nbKeys = model ? nbKeysOf(model, branch) : 0;
    if (nbKeys < 1)
        return -1;

    const bool shown = model->curLat >= 1 && model->curLat <= nbKeys;
    int entry = shown ? model->curLat + (next == 1 ? 1 : -1) : 1;
    if (entry > nbKeys)
        entry = 1;
    else if (entry < 1)
        entry = nbKeys;

    VN_Lattice **lattices = latticesOf(model, branch);
    vn_latticeCopyPoints(lattices[0], lattices[entry]);
    model->curLat = entry;
    VN_latticeTouch(model, branch);
    return entry - 1;
}

// ---- Remove

int vn_latticeRemoveKey(__VN_Model *model, int branch)
{
    __VN_Elem *elem = VN_edGetElemFromLattice(model, branch, nullptr);
    fcurve *fcv = elem ? VN_edFindFcv(elem, VN_RELGR_GEOM, curveRelation(branch)) : nullptr;
    if (!fcv)
        return -1;

    const int entry = model->curLat, number = entry - 1;
    if (entry < 1 || entry > nbKeysOf(model, branch)) {
        VN_statusDisplayMessage("Use nxt/prv key to select the current lattice key, key not removed", 2);
        return -1;
    }

    VN_modelDeleteILattice(model, branch, entry);
    model->curLat = 0;
    vn_fcurveRemoveKeyBetween(fcv, float(number), float(entry));
    vn_fcurveIncValueAbove(fcv, float(number), -1);
    if (fcv->nbKeys == 0 || nbKeysOf(model, branch) == 0)
        vn_edFcvRemoveCurve(elem->data, VN_cid.id[VN_CHAP_LATTICES], fcv);

    VN_latticeTouch(model, branch);
    return number;
}
