#pragma once

struct __VN_Model;
struct VN_ElemDict;
struct VN_Jitter;
struct VN_Pspoint;
struct VN_Vector;

// The steps that prepare a frame of the built-in renderer, in the order in which they are taken. All write the frame's state,
// VN_database (framestate.h).

// ---- Once for each render

int VN_initialize(VN_ElemDict *dict); // all of them; always 1
void VN_initTxtCnt(VN_ElemDict *dict);
void VN_propagate(VN_ElemDict *dict); // lends materials and textures down the hierarchy until VN_renExit
void VN_setUvWrapFlags(VN_ElemDict *dict);

// At the end gives back what was lent, in siblings and children; 1 also frees `renVrt`, `renTri`, `tcoord` that no later frame
// could keep
void VN_renExit(__VN_Model *chain, int freeCoords);

// ---- For each frame

void VN_update(float time); // all of them, at that second
void vn_evaluateScene(float time);
void vn_prepareFrame(); // all but that: of the scene as it stands
void vn_initFade();  // the background, and what distant samples fade into
void vn_initDof();   // after vn_initFade, before VN_camera
void VN_camera();    // matrices of the render camera; vn_fatal when it points nowhere
void VN_materials(); // render fields of all materials
void VN_processMaterials(VN_ElemDict *render);        // the same for a render dictionary
void VN_processTextures(VN_ElemDict *dict, int load); // texture windows; load 1 also reads the pictures
// table of count entries in the frame's arena, from `amount`
void vn_initJitter(int count, VN_Jitter *jitter);
void vn_lights(); // render fields and depth maps of the lights; renders, so it saves VN_database

// transformations of expanded instances, before the next
void vn_traverseExpandedInstance(__VN_Model *root);

// geometry of root, its siblings and descendants into triangles, links, spans
void vn_traverse(__VN_Model *root);

// after it. With depth of field the blur spreads what is visible by dofRadius to all sides
void vn_setBounds();
void vn_setWholeBounds(); // of all that is rendered, whether it shows anything or not

// ---- Between the spaces of a frame

// Points from the scene into camera space, through viewMatrix, or from a model while it is converted. The result may
// take the place of the argument
void VN_rawToWorld(const VN_Vector *in, VN_Vector *out);
void VN_rawToWorldVect(const VN_Vector *in, VN_Vector *out); // normals, through normalMatrix; not unit
void vn_worldToRaw(const VN_Vector *in, VN_Vector *out);     // directions, back into the scene

// camera space to column and row of a sample; 0 0 nearer than the near plane
void VN_worldToPrsp1(const VN_Vector *point, VN_Pspoint *out);
void VN_worldToPrsp2(const VN_Vector *point, VN_Pspoint *out); // without that test

// Camera space into a light's: depth from one of its matrices, column and row of its shadow map from the other. out must
// be another vector
void vn_cameraToLight(const VN_Vector *point, const float depth[4][4], const float projection[4][4],
                      VN_Vector *out);
