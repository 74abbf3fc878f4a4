#pragma once

#include <stdint.h>

struct VN_UpdList;
struct __VN_Elem;
struct __VN_Model;

// A live surface is made anew when what it follows changes (vn_madeFromOthers). What was changed of itself would be lost
// then without a word. So an edit ends its relation, and the status line says so.
//
// What evaluations do is no edit. Each leaves notes of the surfaces that it has brought up to date; the next one, a save
// and the end of a command compare them.

// As it was left, in the data of its relation; all 0: nobody knows. Not in files
struct vn_SurfaceNote {
    uint64_t shape = 0; // digest
    uint64_t state = 0; // vn_meshState of one that is a mesh: while it stays, so does the shape
};

void vn_endEditedRelations();                       // in the whole scene
void vn_endEditedRelations(const VN_UpdList *list); // of what this list makes anew: before it runs
void vn_noteSurfaces(const VN_UpdList *list);       // and after
void vn_noteSurfaces();                             // after an undo, which brings back what was made then

// A command that changed it has told its relations how: the next renewal does the same
void vn_noteSurface(__VN_Model *surface);

// What its relations of that type know. Of several, as a trim has them, the first one with data; null: none has any
void *vn_surfaceData(const __VN_Elem *surface, int relation);
