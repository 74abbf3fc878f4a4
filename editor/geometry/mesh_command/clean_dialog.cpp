/*
 * Lets the user choose how a mesh is cleaned up, then does it. The dialog works on a copy of the
 * last accepted settings, and a loop applies each click to that copy and to the switch on the
 * screen. Accepting stores the copy for the next time and runs the cleanup, then the optional
 * reordering; cancelling drops it.
 */
#include <stdio.h>
#include <stdlib.h>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/long_work.h"
#include "dialogs/cleanup.h"
#include "editor/geometry/mesh_command.h"
#include "editor/ui/dialog.h"

namespace
{
using enum dialogs::cleanup::Item;
constexpr int switches[] = {MERGE_VERTICES, MERGE_POLYGONS, COMPARE_ALL, REORDER};

// The settings that were last accepted
struct Choices {
    // Indexed by the item number itself, so no switch may have a number above REORDER.
    int on[REORDER + 1] = {}; // by item
    float distance = 0, angle = 0;
};
} // namespace

static void setNumber(__VN_Dialog *dialog, int item, float value)
{
    char text[48];
    snprintf(text, sizeof text, "%f", double(value));
    VN_setTexed(dialog, item, text);
}

// Exchanges only the contents, as callers keep the address of the mesh.
static void reorder(VN_Mesh *mesh)
{
    // Null leaves the mesh as it is. After the swap the pointer owns the former contents and frees
    // them on return.
    if (const vn_MeshPtr ordered(vn_orderedMesh(mesh)); ordered)
        std::swap(*mesh, *ordered);
}

int VN_dialogMeshCleanup(VN_Mesh *mesh)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;

    // The first time, use the settings of the dialog's description.
    static Choices accepted;
    static bool isKnown = false;
    if (!std::exchange(isKnown, true)) {
        for (const int item : switches)
            VN_getStateItem(dialog, item, &accepted.on[item]);
        accepted.distance = VN_getTexedFloat(dialog, DISTANCE);
        accepted.angle = VN_getTexedFloat(dialog, ANGLE);
    }
    Choices chosen = accepted;
    for (const int item : switches)
        VN_setStateItem(dialog, item, chosen.on[item]);
    setNumber(dialog, DISTANCE, chosen.distance);
    setNumber(dialog, ANGLE, chosen.angle);
    VN_dialogDraw(dialog);

    int item;
    while ((item = vn_dialogGetItem(dialog)) != OK && item != CANCEL) {
        if (item == DISTANCE || item == ANGLE)
            chosen.on[--item] = 1; // switches on the item before the field
        else if (item == MERGE_VERTICES || item == MERGE_POLYGONS || item == COMPARE_ALL || item == REORDER)
            chosen.on[item] = !chosen.on[item];
        else
            continue;
        VN_setStateItem(dialog, item, chosen.on[item]);
    }
    // The fields are read before the dialog closes. A field whose switch is off is ignored, and
    // its former number is kept.
    if (item == OK && chosen.on[MERGE_VERTICES])
        chosen.distance = VN_getTexedFloat(dialog, DISTANCE);
    if (item == OK && chosen.on[MERGE_POLYGONS])
        chosen.angle = VN_getTexedFloat(dialog, ANGLE);
    VN_dialogClose(dialog);
    if (item == CANCEL)
        return 0;

    accepted = chosen;
    // Without a mesh the dialog only changes the stored settings.
    if (!mesh)
        return 1;
    const vn_LongWork work("Cleaning up");
    // The angle is entered in degrees and passed in radians: 180 becomes about 3.14159.
    VN_newMeshCleanup(mesh, chosen.distance, chosen.angle * 0.017453292519943295f, chosen.on[MERGE_VERTICES],
                      chosen.on[MERGE_POLYGONS], !chosen.on[COMPARE_ALL]);
    if (chosen.on[REORDER])
        reorder(mesh);
    return 1;
}
