#pragma once

#include <stdint.h>

struct VN_UpdList;
struct __VN_Elem;
struct __VN_Model;

// A live surface is built anew when the models that it is made from change (vn_madeFromOthers). This would silently
// discard edits of the surface itself. So an edit ends the relation, and the status line says so.
//
// Changes by evaluations are no edits: each evaluation notes the state of the surfaces that it has updated. The next
// evaluation, saving and the end of a command compare the surfaces with these notes.

// The state of a surface after its last update, in the data of its relation. All 0: unknown. Not stored in files
struct vn_SurfaceNote {
    uint64_t shape = 0; // digest of the geometry
    uint64_t state = 0; // for a mesh: vn_meshState; while it is the same, so is `shape`
};

void vn_endEditedRelations();                       // checks the whole scene
void vn_endEditedRelations(const VN_UpdList *list); // checks what this list updates; before the evaluation
void vn_rememberSurfaces(const VN_UpdList *list);   // after the evaluation
void vn_rememberSurfaces();                         // whole scene; after an undo, which restores surfaces

// Call it after a command has changed a surface and the data of its relations alike, so that the next update gives the
// same.
void vn_rememberSurface(__VN_Model *surface);

// Returns the data of the surface's relation of this type; if there are several, as for trims, the first data found.
// Null: none has data. Four-sided patches get their data here.
void *vn_surfaceData(const __VN_Elem *surface, int relation);
