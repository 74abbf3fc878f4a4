// The Model module: making and changing geometry. Its modes, in which clicks work on points, edges and polygons, have no
// rows yet.

#include "core/anim/updlist.h"
#include "core/database/reldict.h"
#include "core/deform/cluster.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/editors/info_dialog.h"
#include "core/geometry/mesh_command.h"
#include "core/geometry/model_command.h"
#include "core/geometry/proportion.h"
#include "core/geometry/trim/trim_command.h"
#include "core/model/module.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/settings.h"
#include "core/ui/dialog.h"
#include "core/ui/module/client.h"
#include "core/ui/module/fcurve_setters.h"
#include "core/view/view.h"

// Connects entries of the Model module's menus to the functions that carry them out. The table
// pairs a menu number and an entry number with a function, in some rows with a second one to go
// with it. Small wrappers stand in where a function needs an argument chosen here, or where its
// result must be checked. Table, mode variable and custom-effect menu are gathered in one client
// record, which VN_modelClient hands to the shared vn_clientRun with the event. The status
// function shows the mode from that same record.
static int32_t mode;

// Gives the relation update the plain shape, no arguments and no result, that the last column of
// the table takes.
static void updateRelations()
{
    VN_updateGeometryRelation();
}

// The 1 adds VN_REFRESH_GHOSTED to a single clearing pass that is then swapped in; VN_REFRESH_ALL
// is not among its flags.
static void refreshSelected()
{
    VN_refreshSelected(1);
}

// As a template argument the operation becomes part of the function's identity, so rows 12 and 13
// of menu 50 each get a handler of their own and the table needs no place for the value.
template <surfaceOpType Operation>
static void trim(VN_Event **)
{
    VN_nurbsTrimOrProj(Operation);
}

static void clearTags(VN_Event **)
{
    VN_tagClear(1);
}

// The active system is looked up when the entry is chosen, so the dialog gets the one that is
// active at that moment.
static void editMetaballs(VN_Event **)
{
    VN_dialogMetaballSettings(VN_getActiveMetaSystem(0));
}

// A deformation that would in the end deform its own curve or surface is taken back.
template <void (*Create)(VN_Event **, int), void (*Remove)(int), int Branch>
static void deform(VN_Event **event)
{
    // Must come before the check: that one looks at the current dictionary as it stands, not at a
    // deformation still to be made.
    Create(event, Branch);
    // Zero means no cycle, and the deformation stays without any message.
    if (!VN_elemdictCheckCycle(&VN_RD, vn_currentDict()))
        return;
    VN_dialogRequest("Doing this operation would cause a cycle.", "The deformation was not set.", "", "Ok");
    // Takes the same Branch as Create, 0 in menus 191 and 194 and 1 in 192 and 195, so that what
    // was just made is what goes. Create and Remove are paired by the rows alone: a spline creator
    // with a patch remover would compile too.
    Remove(Branch);
}

// A row reads menu, entry, function: menu 50, entry 13 runs trim with operation 1. Further
// template arguments are fixed values for the function, so entries 2 and 3 of menu 2099 share
// VN_cusActivateEffect and differ in 0 and 1. With vn_commandNeeding the handler is the last
// argument, and the function in the angle brackets is named beside it. Numbers without a row, such
// as entry 3 of menu 50, have no command here.
static constexpr VN_ModuleCommand commands[] = {
    // Curves and surfaces
    vn_command<vn_mdlClose>(50, 2, updateRelations),
    vn_command<vn_createFace>(50, 4, updateRelations),
    vn_command<vn_dialogSplineMerge>(50, 6),
    vn_command<vn_patchMerge>(50, 8, VN_mdlStatusMessages),
    vn_command<vn_patchZip>(50, 9, VN_mdlStatusMessages),
    vn_command<vn_drafting>(50, 10, updateRelations),
    vn_commandNeeding<VN_nurbsTrimOrProj>(50, 12, trim<surfaceOpType(0)>),
    vn_commandNeeding<VN_nurbsTrimOrProj>(50, 13, trim<surfaceOpType(1)>),
    vn_command<vn_nurbsCrvSetup>(60, 7),
    vn_command<vn_proportionalToggle>(80, 6),
    vn_command<vn_dialogProportional>(80, 7),
    vn_command<vn_extrusion>(81, 0),
    vn_command<vn_revolution>(81, 1),
    vn_command<vn_fourSided>(81, 3, VN_mdlStatusMessages),

    // Tags and clusters
    vn_commandNeeding<VN_tagClear>(100, 3, clearTags),
    vn_command<VN_dialogModelSetCluster>(100, 5, refreshSelected),

    // Operations on what is selected
    vn_command<vn_roundSelection>(110, 0, VN_mdlStatusMessages),
    vn_command<vn_clipSelection>(110, 1, VN_mdlStatusMessages),
    vn_command<vn_inverseSelection>(110, 3, updateRelations),
    vn_command<vn_bevelPerform>(110, 4, VN_mdlStatusMessages),
    vn_command<vn_convert>(110, 5, updateRelations),
    vn_command<vn_randomizeSelection>(110, 6, updateRelations),
    vn_command<vn_symmetrySelection>(110, 7, VN_mdlStatusMessages),
    vn_command<vn_cleanupSelection>(110, 8, VN_mdlStatusMessages),
    vn_command<vn_subdivideSelection>(110, 9, updateRelations),
    vn_command<VN_mergePerform>(110, 10, VN_mdlStatusMessages),
    vn_command<vn_dialogAlignment>(110, 11, updateRelations),
    vn_command<VN_orderPerform>(110, 12, VN_mdlStatusMessages),
    vn_command<vn_dialogCurveControls>(110, 13, updateRelations),
    vn_command<vn_recomputeNormal>(110, 14, VN_mdlStatusMessages),
    vn_command<vn_nurbsParametrization>(110, 15, VN_mdlStatusMessages),
    vn_command<VN_booleanPerform>(222, 0),
    vn_command<VN_dialogAnimBoolean>(222, 1),
    vn_command<VN_dialogInfoAnimBoolean>(222, 2),
    vn_command<VN_meshRefFrameCreate>(252, 6),

    // Deformations of a model, and of a branch
    vn_commandNeeding<vn_splineFittingCreate>(191, 0,
                                              deform<vn_splineFittingCreate, vn_removeSplineFitting, 0>),
    vn_command<vn_deactivateSplineFitting, 0>(191, 1, VN_mdlStatusMessages),
    vn_command<vn_resetSplineFitting, 0>(191, 2, VN_mdlStatusMessages),
    vn_command<vn_freezeSplineFitting, 0>(191, 3, VN_mdlStatusMessages),
    vn_command<vn_removeSplineFitting, 0>(191, 4, VN_mdlStatusMessages),
    vn_commandNeeding<vn_splineFittingCreate>(192, 0,
                                              deform<vn_splineFittingCreate, vn_removeSplineFitting, 1>),
    vn_command<vn_deactivateSplineFitting, 1>(192, 1, VN_mdlStatusMessages),
    vn_command<vn_resetSplineFitting, 1>(192, 2, VN_mdlStatusMessages),
    vn_command<vn_freezeSplineFitting, 1>(192, 3, VN_mdlStatusMessages),
    vn_command<vn_removeSplineFitting, 1>(192, 4, VN_mdlStatusMessages),
    vn_commandNeeding<vn_patchFittingCreate>(194, 0, deform<vn_patchFittingCreate, vn_removePatchFitting, 0>),
    vn_command<vn_deactivatePatchFitting, 0>(194, 1, VN_mdlStatusMessages),
    vn_command<vn_resetPatchFitting, 0>(194, 2, VN_mdlStatusMessages),
    vn_command<vn_freezePatchFitting, 0>(194, 3, VN_mdlStatusMessages),
    vn_command<vn_removePatchFitting, 0>(194, 4, VN_mdlStatusMessages),
    vn_commandNeeding<vn_patchFittingCreate>(195, 0, deform<vn_patchFittingCreate, vn_removePatchFitting, 1>),
    vn_command<vn_deactivatePatchFitting, 1>(195, 1, VN_mdlStatusMessages),
    vn_command<vn_resetPatchFitting, 1>(195, 2, VN_mdlStatusMessages),
    vn_command<vn_freezePatchFitting, 1>(195, 3, VN_mdlStatusMessages),
    vn_command<vn_removePatchFitting, 1>(195, 4, VN_mdlStatusMessages),
    vn_command<vn_dialogGetLattice, 0>(224, 0),
    vn_command<vn_freezeLattice, 0>(224, 1),
    vn_command<vn_removeLattice, 0>(224, 2),
    vn_command<vn_deactivateLattice, 0>(224, 3),
    vn_command<vn_resetLattice, 0>(224, 4),
    vn_command<vn_dialogInfoLattice, 0>(224, 5),
    vn_command<vn_dialogGetLattice, 1>(225, 0),
    vn_command<vn_freezeLattice, 1>(225, 1),
    vn_command<vn_removeLattice, 1>(225, 2),
    vn_command<vn_deactivateLattice, 1>(225, 3),
    vn_command<vn_resetLattice, 1>(225, 4),
    vn_command<vn_dialogInfoLattice, 1>(225, 5),

    // Metaballs and effects
    vn_commandNeeding<VN_dialogMetaballSettings>(1765, 0, editMetaballs),
    vn_command<VN_addMetaball>(1765, 1),
    vn_command<VN_addMetaSystem>(1765, 2),
    vn_command<VN_metaSystemGrouping>(1765, 7),
    vn_command<VN_metaSystemSaveShape>(1765, 8),
    vn_command<VN_doPickShape>(1765, 9),
    vn_command<VN_metaSystemPreserveVolume>(1765, 10),
    vn_command<vn_convertMeta2Mesh>(1765, 11),
    vn_command<VN_cusEditParameters>(2099, 0),
    vn_command<VN_cusFreeze>(2099, 1),
    vn_command<VN_cusActivateEffect, 0>(2099, 2),
    vn_command<VN_cusActivateEffect, 1>(2099, 3),
};

// The members go by position. The record holds the address of mode, not its value, so it stays
// right when the mode changes. The sixth member, where the Motion module puts its mark function,
// is left at its default.
static const VN_ModuleClient model = {VN_MODULE_MODEL, commands, {}, &mode, VN_cusModelMenu};

int VN_modelClient(VN_Event **event)
{
    return vn_clientRun(model, event);
}

// The table above names this function before its body, which needs the record, which in turn needs
// the table. An earlier declaration is what lets the three refer to each other.
void VN_mdlStatusMessages()
{
    vn_clientShowMode(model);
}

// Handed the record by name, so it stands below it.
FCURVE_MODE_SETTERS(mod, model)
