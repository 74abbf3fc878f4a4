#pragma once

struct __VN_Model;
struct VN_ElemDict;
struct VN_Jitter;
struct VN_Pspoint;
struct VN_Vector;

// The steps that prepare a frame for the built-in renderer, in the order in which they run. All of them write into the
// frame's state, VN_database (framestate.h).

// ---- Once for each render

int VN_initialize(VN_ElemDict *dict);      // prepares a render, by all steps of this section; always 1
void VN_initTxtCnt(VN_ElemDict *dict);     // counts the textures of each material
void VN_propagate(VN_ElemDict *dict);      // lends materials and textures to descendants, until VN_renExit
void VN_setUvWrapFlags(VN_ElemDict *dict); // sets the wrap flags of textures by the models that show them

// Takes back what VN_propagate has lent, in a chain of siblings with their descendants. freeCoords 1 also frees the
// arrays `renVrt`, `renTri` and `tcoord` that no later frame can use
void VN_renExit(__VN_Model *chain, int freeCoords);

// ---- For each frame

void VN_update(float time); // evaluates the scene at a time in seconds, and prepares the frame
void vn_evaluateScene(float time);
void vn_prepareFrame(); // all steps but vn_evaluateScene, for the scene as it is
void vn_initFade();     // the background, and the colour into which distant samples fade
void vn_initDof();      // after vn_initFade, before VN_camera
void VN_camera();       // matrices of the render camera; vn_fatal if it has no direction
void VN_materials();    // the fields of all materials that the renderer computes
void VN_processMaterials(VN_ElemDict *render);        // the same for a render dictionary
void VN_processTextures(VN_ElemDict *dict, int load); // texture windows; load 1 also reads the pictures
// Makes a table of `count` entries from jitter->amount, in the frame's arena
void vn_initJitter(int count, VN_Jitter *jitter);

// Computes render fields and shadow maps of the lights. Maps are renders, so VN_database is saved and restored
void vn_lights();

// Updates the transformations of expanded instances; call it before vn_traverse
void vn_traverseExpandedInstance(__VN_Model *root);

// Turns the geometry of root, its siblings and descendants into triangles, and bins them for samples and rays
void vn_traverse(__VN_Model *root);

// Computes the visible part of the picture; call it after vn_traverse. Depth of field widens it by dofRadius on
// all sides
void vn_setBounds();
void vn_setWholeBounds(); // the whole rendered part, even where it shows nothing

// ---- Conversions between the coordinate systems of a frame

// Converts a point by viewMatrix into camera space: from the scene, or from a model while it is converted. `in` and
// `out` may be the same
void VN_rawToWorld(const VN_Vector *in, VN_Vector *out);

// Converts a normal by normalMatrix. The result isn't normalized
void VN_rawToWorldVect(const VN_Vector *in, VN_Vector *out);

// Converts a direction from camera space back into the scene
void vn_worldToRaw(const VN_Vector *in, VN_Vector *out);

// Converts a point from camera space into column and row of a sample; 0 0 if it is in front of the near plane
void VN_worldToPrsp1(const VN_Vector *point, VN_Pspoint *out);
void VN_worldToPrsp2(const VN_Vector *point, VN_Pspoint *out); // without the test for the near plane

// Converts a point from camera space into a light's: z is the depth by one matrix of the light, x and y are column and
// row of its shadow map by the other. `out` must be another vector
void vn_cameraToLight(const VN_Vector *point, const float depth[4][4], const float projection[4][4],
                      VN_Vector *out);
