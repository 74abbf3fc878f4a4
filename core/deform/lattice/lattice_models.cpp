// The lattices of models: finding the active one, adding and removing them

#include <algorithm>
#include <stdlib.h>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/model/model.h"

namespace
{
// Refers to the fields of the model itself, so assigning to `lattices` or `count` changes the
// model, even through a const structured binding.
struct LatticeList {
    VN_Lattice **&lattices;
    int32_t &count;
};
} // namespace

// The model must not be null; the callers check that first.
static LatticeList listOf(__VN_Model *model, bool branch)
{
    if (branch)
        return {model->branchLat, model->nbBranchLat};
    return {model->nodeLat, model->nbNodeLat};
}

// ---- The working lattice

enum LatticeScope : bool { OF_MODEL, OF_BRANCH };

// Only the first entry decides: the `active` fields of the keys have no influence here.
static VN_Lattice *activeLattice(__VN_Model *model, bool branch)
{
    if (!model)
        return nullptr;

    const auto [lattices, count] = listOf(model, branch);
    return lattices && count > 0 && lattices[0] && lattices[0]->active ? lattices[0] : nullptr;
}

VN_Lattice *VN_modelNodeLattice(__VN_Model *model)
{
    return activeLattice(model, OF_MODEL);
}

VN_Lattice *VN_modelTreeLattice(__VN_Model *model)
{
    return activeLattice(model, OF_BRANCH);
}

VN_Lattice *VN_modelLattice(__VN_Model *model, int *branch)
{
    for (const int isBranch : {1, 0})
        if (VN_Lattice *lattice = activeLattice(model, isBranch)) {
            if (branch)
                *branch = isBranch;
            return lattice;
        }
    return nullptr;
}

int VN_isLatticeDeformed(__VN_Model *model)
{
    if (VN_modelNodeLattice(model))
        return 1;

    // Branch lattices of the model and of those above it count, but node lattices only for the
    // model itself. The walk ends after latdep, whose own branch lattice is still tested, or else
    // at the root. For a null model the loop doesn't start, so latdep isn't read.
    for (__VN_Model *node = model; node; node = node->father) {
        if (VN_modelTreeLattice(node))
            return 1;
        if (node == model->latdep)
            break;
    }
    return 0;
}

// The element's data must be the first entry of the list, since the evaluation finds lattices through it.
static void setWorkingLattice(__VN_Model *model, bool branch, void *lattice)
{
    if (__VN_Elem *elem = VN_edGetElemFromLattice(model, branch, nullptr)) {
        elem->data = lattice;
        VN_elemdictUpdListSetDirty(vn_currentDict());
    }
}

// ---- Adding a lattice

VN_Lattice *vn_latticeAround(__VN_Model *model, bool branch, const int cells[3], const VN_LatInterp interp[3])
{
    // The number of points, one more than the cells, must fit into int16_t: 32766 cells give 32767
    // points.
    constexpr int mostCells = 32766;
    constexpr double mostPoints = 100'000'000;
    // A double, because the product can exceed 32 bits: three axes of 32767 points give about
    // 3.5e13. With 463 cells on each axis there are 464 points each, 99,897,344 in all, which is
    // accepted; 464 cells give 100,544,625, which is refused.
    double points = 1;
    for (int axis = 0; axis < 3; ++axis) {
        if (cells[axis] < 1 || cells[axis] > mostCells)
            return nullptr;
        points *= cells[axis] + 1.0;
    }
    if (points > mostPoints)
        return nullptr;

    VN_Vector lower = {}, upper = {}; // stay 0 for joints, which have no points
    if (branch)
        vn_branchBoxBeforeFitting(model, /*beforeCurve=*/true, &lower, &upper);
    else
        VN_modelComputeBoundingCP(model, &lower, &upper);
    return VN_latticeInitialize(cells[0] + 1, cells[1] + 1, cells[2] + 1, interp[0], interp[1], interp[2],
                                lower, upper);
}

void vn_modelPutIntoLattice(__VN_Model *model, bool branch, VN_Lattice *lattice)
{
    VN_modelAddILattice(model, branch, /*index=*/0, lattice);
    VN_edAddLattice(model, branch);
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
    // Comes last, when the list, the element and the dependencies all include the new lattice.
    VN_latticeTouch(model, branch);
}

// ---- Removal

int VN_modelDeleteILattice(__VN_Model *model, int branch, int entry)
{
    // Neither curLat nor the f-curve is adapted here. That is left to callers such as
    // vn_latticeRemoveKeyNumber.
    if (!model)
        return 0;

    const auto [lattices, count] = listOf(model, branch);
    if (!lattices || entry < 0 || entry >= count)
        return 0;

    // The element points to the first entry, so it must be dealt with before that lattice is
    // freed. It is disposed of with the last lattice; otherwise it gets entry 1, which becomes the
    // first entry below.
    if (entry == 0) {
        if (count == 1)
            VN_edDisposeLattice(model, branch);
        else
            setWorkingLattice(model, branch, lattices[1]);
    }

    VN_latticeDispose(&lattices[entry]);
    // Closes the gap: with 4 entries and `entry` 1, entries 2 and 3 move to 1 and 2. The array
    // isn't made smaller, and its old last place can still hold a pointer, so nothing may be read
    // from `count` on.
    std::copy(lattices + entry + 1, lattices + count, lattices + entry);
    // An empty list has a null array, which vn_modelHasActiveLattice relies on for its quick test.
    if (--count == 0) {
        free(lattices);
        lattices = nullptr;
    }
    return 1;
}

void VN_modelDeleteLatticeAnimation(__VN_Model *model, int branch)
{
    if (!model)
        return;

    if (__VN_Elem *elem = VN_edGetElemFromLattice(model, branch, nullptr)) {
        VN_setFcvTableEntriesFromChap(chapters::lattices);
        VN_elemdictResetElemAnim(vn_currentDict(), elem, chapters::lattices, elem->index, VN_FREE_CURVES);
    }

    // Goes from the end, so no entries have to move, and stops at one, so the working lattice and
    // its element stay.
    while (listOf(model, branch).count > 1)
        VN_modelDeleteILattice(model, branch, listOf(model, branch).count - 1);
    // Also resets the stepping position for the model's other list, since both share curLat.
    model->curLat = 0;
}

int VN_modelRemoveLattice(__VN_Model *model, int branch, int updateDependents)
{
    if (!model || listOf(model, branch).count < 1)
        return 0;

    // The keys must go first. Otherwise deleting entry 0 would turn key 0 into the working lattice
    // instead of emptying the list.
    VN_modelDeleteLatticeAnimation(model, branch);
    VN_modelDeleteILattice(model, branch, /*entry=*/0);
    if (updateDependents)
        VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
    return 1;
}

// ---- Exchanging and copying

int VN_modelSwapLattice(__VN_Model *model, int branch, int count, void **lattices)
{
    if (!model || listOf(model, branch).count != count)
        return 0;

    if (VN_Lattice **current = listOf(model, branch).lattices; current && count > 0) {
        // Must precede the loop, which replaces lattices[0] by the old lattice.
        setWorkingLattice(model, branch, lattices[0]);
        // Afterwards the caller holds the old lattices in the same order, so a second call with
        // the same array restores the first state.
        for (int i = 0; i < count; ++i)
            lattices[i] = std::exchange(current[i], static_cast<VN_Lattice *>(lattices[i]));
    }
    VN_latticeTouch(model, branch);
    return 1;
}

static void copyLattice(__VN_Model *source, __VN_Model *model, bool branch, bool withKeys)
{
    if (!model || !activeLattice(source, branch))
        return;

    const auto [lattices, count] = listOf(source, branch);
    // Without keys, only the working lattice is copied.
    for (int i = 0; i < (withKeys ? count : 1); ++i)
        if (VN_Lattice *copy = VN_latticeCopy(lattices[i]))
            VN_modelAddILattice(model, branch, i, copy);
    // The element must exist before it is looked up below as the target of the curves.
    VN_edAddLattice(model, branch);
    if (!withKeys)
        return;

    model->curLat = source->curLat;
    __VN_Elem *sourceElem = VN_edGetElemFromLattice(source, branch, nullptr);
    __VN_Elem *targetElem = VN_edGetElemFromLattice(model, branch, nullptr);
    if (sourceElem && targetElem) {
        VN_setFcvTableEntriesFromChap(chapters::lattices);
        // The two elements can have different indices, so both are passed for the copy of the
        // curves.
        VN_elemdictCopyElemAnim(vn_currentDict(), sourceElem, targetElem, chapters::lattices,
                                sourceElem->index, targetElem->index);
    }
}

void VN_latticeCopyFromSetup(__VN_Model *source, __VN_Model *model)
{
    for (const int branch : {0, 1})
        copyLattice(source, model, branch, VN_glbDuplic.latticeAnim);
}

void vn_copyBranchLattice(__VN_Model *source, __VN_Model *model)
{
    copyLattice(source, model, /*branch=*/true, /*withKeys=*/true);
}

bool vn_modelHasActiveLattice(__VN_Model *model)
{
    // The model must not be null here, unlike in VN_modelLattice.
    return (model->nodeLat || model->branchLat) && VN_modelLattice(model, nullptr);
}
