#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_GrafType : int32_t;
struct VN_Camera;
struct VN_ElemDict;
struct VN_NamedSelection;
struct VN_RelAnimBoolData;
struct VN_RelSymmData;
struct __VN_Elem;
struct __VN_ExtrusionData;
struct __VN_FourSidedData;
struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_RevolutionData;
struct __VN_SkinningData;
struct __VN_Texture3D;
struct __VN_UDF;
struct glb_map;
struct kluster;
struct light;
struct wave_list_struct;

// may be a deleted one; caches the index in model->elem
__VN_Elem *VN_edGetElemFromModel(__VN_Model *model, int *index);

// the INTEREST's element when there is one
__VN_Elem *VN_edGetElemFromCamera(VN_Camera *camera, int *index);
__VN_Elem *VN_edGetElemFromLight(light *lig, int *index); // likewise; a light's f-curves hang there

// here and below null when none, index then -1; a null object leaves it untouched
__VN_Elem *VN_edGetElemFromMaterial(__VN_Material *material, int *index);
__VN_Elem *VN_edGetElemFromTexture2D(__VN_LclMap *texture, int *index);
__VN_Elem *VN_edGetElemFromTexture3D(__VN_Texture3D *texture, int *index);
__VN_Elem *VN_edGetElemFromWave(wave_list_struct *wave, int *index);
__VN_Elem *VN_edGetElemFromShape(__VN_Model *model, int *index); // in SHAPES
__VN_Elem *VN_edGetElemFromCluster(kluster *cluster, int *index);

// first lattice of the node or of the branch
__VN_Elem *VN_edGetElemFromLattice(__VN_Model *model, int branch, int *index);
__VN_Elem *VN_edGetElemFromNSelection(VN_NamedSelection *selection, int *index);
__VN_Elem *VN_edGetElemFromAnimFile(void *data, int *index);  // fcurve or VN_HierAnim
__VN_Elem *VN_edGetElemFromUDF(__VN_UDF *shader, int *index); // in the shader's own chapter
__VN_Elem *VN_edGetElemFromScene(int *index);                 // element 0 of SCENES; gives only the index

// the interest's element for both nodes of a pair
__VN_Elem *VN_elemdictFindElemFromGrafNode(__VN_GrafNode *node, int *chapter, int *index);

// each node its own (13, 21, 22, 24: interest becomes light)
__VN_Elem *VN_elemdictFindTrueElemFromGrafNode(__VN_GrafNode *node, int *chapter, int *index);
int VN_edGetCamFromCamInt(int index); // camera's element of an interest's, else index
int VN_edGetLigFromLigInt(int index); // likewise in LIGHTS
int VN_edGetMdlFromLat(int index);    // MODELS index of a LATTICES element's model, -1

// index in CLUSTERS; null when of another model
kluster *VN_edGetClusterFromModel(__VN_Elem *modelElem, int clusterIndex);
__VN_Elem *VN_edFindSon(__VN_Elem *elem);     // VN_elemdictFindSon
__VN_Elem *VN_edFindNextSon(__VN_Elem *elem); // elem is the parent again

// its index, which no caller reads; rename 1 = new unique name, here and below
int VN_elemdictAddModel(VN_ElemDict *dict, __VN_Model *model, __VN_GrafNode *node, int rename);

// keeps the relations; the old model stays the caller's
void VN_elemdictReplaceModel(VN_ElemDict *dict, int index, __VN_Model *model, int rename);
void VN_edAddModel(__VN_Model *model, __VN_GrafNode *node, int rename);

// only the scene's own camera
void VN_edAddCamera(__VN_GrafNode *camera, __VN_GrafNode *interest, int rename);

// interest may be null; always renames
void VN_edAddLight(__VN_GrafNode *lig, __VN_GrafNode *interest, int unused);

// 0 has an element already: drop the node; 1 also when switched off
int VN_edAddMaterial(__VN_GrafNode *node, int rename, __VN_Material *material);
int VN_edAddTexture2D(__VN_GrafNode *node, int rename, __VN_LclMap *texture); // likewise
int VN_edAddTexture3D(__VN_GrafNode *node, int rename); // likewise; the texture is node's data

// null node adds; null wave ties the node to its element
void VN_edAddWave(__VN_GrafNode *node, wave_list_struct *wave);
void VN_edAddCluster(__VN_Model *model, kluster *cluster); // with relation 700
void VN_edAddShape(__VN_Model *model);                     // with relation 200
void VN_edAddLattice(__VN_Model *model, int branch);       // with 210 or 215

// with relation 550; chapter of the OWNER; owner null only with SCENES
void VN_edAddUDF(void *owner, int ownerChapter, __VN_UDF *shader);
int VN_edDisposeLight(light *lig); // marks both elements deleted; the light lives on for undo; always 1

// 0 still first of several on a model; freeIt: VN_materialDispose on success
int VN_edDisposeMaterial(__VN_Material *material, int freeIt);

// detaches all users and FREES the texture: read node and next before; 0 no element, not freed
int VN_edDisposeTexture2D(__VN_LclMap *texture);
int VN_edDisposeTexture3D(__VN_Texture3D *texture); // likewise
void VN_edDisposeWave(wave_list_struct *wave);      // here and below the object stays the caller's
void VN_edDisposeCluster(__VN_Model *model, kluster *cluster);
void VN_edDisposeShape(__VN_Model *model);
void VN_edDisposeLattice(__VN_Model *model, int branch);
void VN_edDisposeUDF(__VN_UDF *shader, int chapter); // chapter of the SHADER; then VN_udfDispose

// likewise; the old record stays the caller's
void VN_edReplaceUDF(__VN_UDF *old, __VN_UDF *shader, int chapter);

// relation 551, serial arrayId
void VN_elemdictAddUDFElemRelation(__VN_UDF *shader, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                                   int arrayId);
void VN_elemdictRemoveUDFElemRelation(__VN_UDF *shader, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                                      int arrayId);
char *VN_getRelationList(__VN_UDF *shader, int chapter, int arrayId); // names joined by blanks; null none

// always 1; map goes into data, never into grafNode
int VN_elemdictAddPicture(VN_ElemDict *dict, const char *file, glb_map *map, int byName);

// 0 no element; the map stays
int VN_elemdictPictureElemRemove(VN_ElemDict *dict, glb_map *map, const char *unused);
int VN_edPictureElemRename(const char *oldFile, const char *newFile); // 0 not found
void VN_deleteImageMapElems(VN_ElemDict *dict);                       // all PICTURES elements with a map

// call with free 0, then 1; del 0 restores with data and node
void VN_edElementSetDeleteFlag(__VN_Elem *elem, int chapter, int index, int del, void *data,
                               __VN_GrafNode *node, int freeSlot);

// del 0 ties the element to other; nothing for cameras
void VN_edGrafNodeSetDeleteFlag(__VN_GrafNode *node, int del, __VN_GrafNode *other, int freeSlot);

// relations, prefixes, animation files; links no models
void VN_edLinkModel(__VN_GrafNode *parent, __VN_GrafNode *child);
void VN_edCutModel(__VN_Model *oldParent, __VN_GrafNode *child); // likewise
const char *VN_edModelGetNewName(const char *base);              // buffer of VN_elemdictGetNewName

// element and model, or neither when the name is taken
void VN_edModelChangeName(__VN_Model *model, const char *name);

// only the object behind the element
void VN_edVantElemChangeName(__VN_Elem *elem, int chapter, const char *name);

// third is the PREFIX; 0 refused, user told, heap text *name replaced by a proposal
int VN_edElementChangeName(__VN_Elem *elem, int chapter, const char *prefix, char **name);

// 245; data taken over, here and below
void VN_edModelSetBoolean(__VN_Model *result, __VN_Model *first, __VN_Model *second,
                          VN_RelAnimBoolData *data);

// 250; path may be null
void VN_edModelSetExtrusion(__VN_Model *result, __VN_Model *profile, __VN_Model *path,
                            __VN_ExtrusionData *data);

// 251; axis may be null
void VN_edModelSetRevolution(__VN_Model *result, __VN_Model *profile, __VN_Model *axis,
                             __VN_RevolutionData *data);

// 252; count from data, not null
void VN_edModelSetSkinning(__VN_Model *result, __VN_Model **sections, __VN_SkinningData *data);

// 253; four curves; data may be null
void VN_edModelSetFourSided(__VN_Model *result, __VN_Model **curves, __VN_FourSidedData *data);
void VN_edModelSetSymmetry(__VN_Model *model, __VN_Model *reference, VN_RelSymmData *data); // 150

// 127 with c null, 119
void VN_edElmSetPntsConstr(__VN_Model *model, __VN_Model *a, __VN_Model *b, __VN_Model *c, int id);

// curve 1, surface 0; 220 221 230 231
void VN_edModelSetFitting(__VN_Model *model, __VN_Model *deformer, int curve, int branch);
void VN_edModelRelaxFitting(__VN_Model *model, int curve, int branch);

// keeps the result's geometry
void VN_edFreezeConstructFromModel(__VN_Model *model, int id, int deleteGenerators);

// frees relation data: never read it after the call
void VN_edRelaxRelFromDelModel(__VN_Model *source, int id);

// 0 refused; id counts for models only
int VN_edElementSetConstraint(void *item, VN_GrafType itemType, void *target, VN_GrafType targetType, int id,
                              void *data);
int VN_edElementRelaxConstraint(void *item, VN_GrafType itemType, int id); // all of that id

// kinds of 27, 801 to 807
void VN_edSelectDynaConstraint(__VN_Model *model, __VN_Model *constraint, int kind);
void VN_edRelaxDynaConstraint(__VN_Model *model, __VN_Model *constraint, int kind);

// 800 from model to itself: a chain's effector comes SECOND
void VN_edElementSetDynamics(__VN_Model *unused, __VN_Model *model);
void VN_edElementRelaxDynamics(__VN_Model *unused, __VN_Model *model);

// item before chapter; seconds
int VN_edIsItemConstrained(VN_ElemDict *dict, void *item, int chapter, int id, int atTime, float time);

// 300; records only: VN_graflistAddData made the elements before
void VN_edModelSetMaterial(__VN_Model *model, __VN_Material *material);
void VN_edModelRelaxMaterial(__VN_Model *model, __VN_Material *material);
void VN_edModelSetGTexture2D(__VN_Model *model, __VN_LclMap *texture); // 400
void VN_edModelRelaxGTexture2D(__VN_Model *model, __VN_LclMap *texture);

// 401; takes a material in spite of its name
void VN_edModelSetLTexture2D(__VN_Material *material, __VN_LclMap *texture);

// before the reflection-map slot is cleared
void VN_edModelRelaxLTexture2D(__VN_Material *material, __VN_LclMap *texture);
void VN_edModelSetGTexture3D(__VN_Model *model, __VN_Texture3D *texture); // 500
void VN_edModelRelaxGTexture3D(__VN_Model *model, __VN_Texture3D *texture);
void VN_edModelSetLTexture3D(__VN_Material *material, __VN_Texture3D *texture); // 501
void VN_edModelRelaxLTexture3D(__VN_Material *material, __VN_Texture3D *texture);
void VN_edModelSetLigSelection(light *lig, __VN_Model *model); // 2200
void VN_edModelRemoveLigSelection(light *lig, __VN_Model *model);

// 600, branch wave 601; a wave serves one model
void VN_edModelLinkWave(__VN_Model *model, wave_list_struct *wave);

// before the wave's branch flag changes
void VN_edModelUnlinkWave(__VN_Model *model, wave_list_struct *wave);

// tracer shaders of the model, its branch AND its next siblings
void VN_edModelRemoveShader(__VN_Model *model);

// here and below frees the instances, clears the slots
void VN_edMaterialRemoveShader(__VN_Material *material);
void VN_edTexture2DRemoveShader(__VN_LclMap *texture);
void VN_edTexture3DRemoveShader(__VN_Texture3D *texture);
void VN_edLightRemoveShader(light *lig);
void VN_edCameraRemoveShader(VN_ElemDict *dict); // lens shaders of the scene
void VN_edOutputRemoveShader(VN_ElemDict *dict);
void VN_edAtmosphereRemoveShader(VN_ElemDict *dict);

void vn_edGetDirtyFlags(VN_ElemDict *dict);       // objects to elements, before a save
void vn_edResetDirtyFlags(int selectedOnly);      // after a save that succeeded
void VN_edGetSelectedElements(VN_ElemDict *dict); // graph nodes to `selected`; no list comes back
int VN_edCountSelectedElemInChap(VN_ElemDict *dict, int chapter); // as last set by the one above
void VN_edGetElementsGrafNodeInfo(VN_ElemDict *dict); // display state, colour, root transformations

// seconds; marks elements with structure keys between
void VN_edHierWorkFlagSet(VN_ElemDict *dict, int chapter, int root, float start, float end);
void VN_elemdictCheckSetupElem(VN_ElemDict *dict); // setup elements, before a save
void vn_elemdictRemoveExtraCam(VN_ElemDict *dict); // during a load
int VN_edCheckStructureKey(VN_ElemDict *dict);     // 1 = read the key files, 0 = one is in memory already

// MODELS only; moves the geometry, disposes of model
void vn_elemdictSubstituteElement(__VN_Model *old, __VN_Model *model, int chapter, int direction);

// index, added when missing; here and below render dictionaries
int VN_dictAddElemData(VN_ElemDict *dict, int chapter, void *data);

// in place of the current material
void VN_dictAttachMaterialToSelectedModels(VN_ElemDict *dict, __VN_Material *material);

// replaces the model's, with all that follow first
void VN_dictAttachT2dGlobal(VN_ElemDict *dict, __VN_Model *model, __VN_LclMap *first);

// of the model's current material
void VN_dictAttachT2dLocal(VN_ElemDict *dict, __VN_Model *model, __VN_LclMap *first);
void VN_dictReplaceT3dGlb(VN_ElemDict *dict, int model, int texture); // indexes

// indexes; of the model's current material
void VN_dictReplaceT3dLcl(VN_ElemDict *dict, int model, int texture);
void VN_dictCopyMaterialRel(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to);
void VN_dictCopyTexture2dRel(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to);  // global ones
void VN_dictCopyTexture3dRel(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to);  // global one
void VN_dictAddT2dGlbRelations(VN_ElemDict *dict, int model, __VN_LclMap *first); // index of the model

// index of the material
void VN_dictAddT2dLclRelations(VN_ElemDict *dict, int material, __VN_LclMap *first);
void VN_dictAddT3dGlbRelation(VN_ElemDict *dict, int model, __VN_Texture3D *texture);
void VN_dictAddT3dLclRelation(VN_ElemDict *dict, int material, __VN_Texture3D *texture);
void VN_dictRemoveMatRelations(VN_ElemDict *dict, int model);

// an element, where the others take the index
void VN_dictRemoveT2dGlobalRelations(VN_ElemDict *dict, __VN_Elem *model);
void VN_dictRemoveT2dLocalRelations(VN_ElemDict *dict, __VN_Elem *material);
void VN_dictRemoveT3dGlbRelation(VN_ElemDict *dict, int model);
void VN_dictRemoveT3dLclRelation(VN_ElemDict *dict, int material);
