#pragma once

struct VN_Event;

// Commands of the Model module that make new geometry from the selected models, or change their geometry. The first
// ones are the entries of the module's menu of tools, in this order.

void vn_roundSelection();
void vn_clipSelection();
void vn_bevelPerform();
void vn_convert();            // to another kind of geometry
int vn_randomizeSelection();  // 0 = refused
int vn_symmetrySelection();   // 0 = refused
void vn_cleanupSelection();
void vn_subdivideSelection();
int VN_mergePerform();        // merges surfaces into one mesh; 0: cancelled
int vn_dialogAlignment();     // 0 = no axis, or pick cancelled
void vn_recomputeNormal();
void vn_nurbsParametrization();

void vn_patchMerge(VN_Event *event); // joins two surfaces at borders that the user picks
void vn_convertMeta2Mesh();          // metaball systems
void VN_dialogGetText();             // 3D text
void VN_polySelection();             // selects polygons as the mouse passes over them, until the button is released

// ---- Booleans

int VN_booleanPerform(VN_Event **event); // with a model that the user picks; 1: done
int VN_dialogAnimBoolean();              // the result follows its two models; 1: made
int VN_dialogInfoAnimBoolean();          // edits such a Boolean; 1: confirmed
