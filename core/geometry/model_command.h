#pragma once

struct VN_Event;
struct VN_Plane;
struct __VN_GrafNode;
struct __VN_Model;

void VN_dragPoint(VN_Event *event, __VN_GrafNode *node, int point); // point -1: picks it itself; no axis
void vn_insertPoint(VN_Event *event); // a click in a view, as all down to vn_doSkin
void vn_mdlDeletePoint(VN_Event *event);
void vn_nurbsEditWeight(VN_Event *event, int tagged); // 0 the picked point
void vn_editPointCoordinates(VN_Event *event);
void vn_extractSpline(VN_Event *event);
void vn_modelCut(VN_Event *event);
void vn_freeFormDraw(VN_Event *event);
void vn_freeFormNurbsDraw(VN_Event *event);
void vn_attachHole(VN_Event *event);
void vn_detachDeleteHole(VN_Event *event);
int vn_doSkin(VN_Event *event); // 0 = leave the mode
void VN_polySelection();        // polls the mouse itself
void vn_addMesh();              // empty mesh to draw in
void vn_addSpline(int type);    // VN_SplineType, or 4 for NURBS; the same click then goes to vn_insertPoint

// unequal: deletes the models; equal: 1 tagged points, else selected polygons
void VN_mdlDeleteSelection(int target, int expected);
int VN_booleanPerform(VN_Event **event); // 1 = done
int VN_dialogAnimBoolean();              // 1 = relation made
int VN_dialogInfoAnimBoolean();          // 1 = confirmed
int vn_extrusion();                      // 1 = done
void vn_revolution();
int vn_fourSided(VN_Event *event); // 1 = a surface was tried
void vn_mdlClose();                // opens or closes
void vn_createFace();
void vn_dialogSplineMerge(VN_Event **event);
void vn_patchMerge(VN_Event *event);
void vn_patchZip(VN_Event *event);
void vn_drafting();
void vn_nurbsCrvSetup();
void vn_convertMeta2Mesh();
void vn_roundSelection(); // menu 110, down to vn_nurbsParametrization
void vn_clipSelection();
void vn_inverseSelection();
void vn_bevelPerform();
void vn_convert();
int vn_randomizeSelection(); // 0 = refused
int vn_symmetrySelection();  // 0 = refused
void vn_cleanupSelection();
void vn_subdivideSelection();
int VN_mergePerform();    // 0 = cancelled
int vn_dialogAlignment(); // 0 = no axis, or pick cancelled
void vn_dialogCurveControls();
void vn_recomputeNormal();
void vn_nurbsParametrization();

// moves the start of a curve or surface by points
void VN_modelShift(__VN_Model *model, int fresh, int countU, int countV);

// The mirror image in the world of a model alone or with its branch: new, a root, not in the scene. Null: the plane has
// no normal
__VN_Model *VN_modelSymmetry(__VN_Model *model, const VN_Plane *plane, int branch);

// What the image and the models below it got from their originals since: lattices, shapes, clusters and keys of their
// placement are mirrored, too
void vn_modelMirrorCopied(__VN_Model *original, __VN_Model *image, const VN_Plane *plane);
void nurbsDump(int what); // prints the selected model
