#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_GrafType : int32_t;
struct VN_Camera;
struct VN_ElemDict;
struct VN_NamedSelection;
struct VN_RelAnimBoolData;
struct VN_RelSymmData;
struct VN_RelZipData;
struct __VN_Elem;
struct __VN_ExtractData;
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

// Every object that a scene stores has an element in the dictionary, and what ties objects together is a relation
// between their elements. These functions keep the elements in step with the objects: whoever makes, links or frees
// an object calls the one for it. They work on the calling thread's dictionary unless they take one; without a
// dictionary they find nothing and change nothing.
//
// A camera and its interest are two elements with the same object, and so are a spot light and its interest. The
// interest heads the pair.

// ---- The element of an object ----

// They give the element, or null, and its index, or -1, where `index` isn't null. A null object leaves the index as
// it is.

__VN_Elem *VN_edGetElemFromModel(__VN_Model *model, int *index);  // may be a deleted one; kept in model->elem
int vn_edModelIndex(__VN_Model *model);                           // of its element; -1 none
__VN_Elem *VN_edGetElemFromCamera(VN_Camera *camera, int *index); // the interest's when there is one
__VN_Elem *VN_edGetElemFromLight(light *lig, int *index);         // a spot's interest: it has the f-curves
__VN_Elem *VN_edGetElemFromMaterial(__VN_Material *material, int *index);
__VN_Elem *VN_edGetElemFromTexture2D(__VN_LclMap *texture, int *index);
__VN_Elem *VN_edGetElemFromTexture3D(__VN_Texture3D *texture, int *index);
__VN_Elem *VN_edGetElemFromWave(wave_list_struct *wave, int *index);
__VN_Elem *VN_edGetElemFromShape(__VN_Model *model, int *index); // the model's shape animation, in SHAPES
__VN_Elem *VN_edGetElemFromCluster(kluster *cluster, int *index);
__VN_Elem *VN_edGetElemFromNSelection(VN_NamedSelection *selection, int *index);
__VN_Elem *VN_edGetElemFromAnimFile(void *data, int *index);  // fcurve or VN_HierAnim
__VN_Elem *VN_edGetElemFromUDF(__VN_UDF *shader, int *index); // in the shader's own chapter
__VN_Elem *VN_edGetElemFromScene(int *index);                 // always the first of SCENES

// of the model's first node lattice, or of its first branch lattice; without one the index stays
__VN_Elem *VN_edGetElemFromLattice(__VN_Model *model, int branch, int *index);

// The element of a graph node's object, with its chapter: for both nodes of a pair the interest's. The second one
// gives each node its own
__VN_Elem *VN_elemdictFindElemFromGrafNode(__VN_GrafNode *node, int *chapter, int *index);
__VN_Elem *VN_elemdictFindTrueElemFromGrafNode(__VN_GrafNode *node, int *chapter, int *index);

// From one element to another, by index

int VN_edGetCamFromCamInt(int index); // from an interest to its camera; any other index comes back
int VN_edGetLigFromLigInt(int index); // from a spot's interest to its light; any other index comes back
int VN_edGetMdlFromLat(int index);    // from a lattice to its model, -1 none

// the object of an element of CLUSTERS, null when it is another model's
kluster *VN_edGetClusterFromModel(__VN_Elem *modelElem, int clusterIndex);
__VN_Elem *VN_edFindSon(__VN_Elem *elem);     // first child model; one walk at a time for each parent
__VN_Elem *VN_edFindNextSon(__VN_Elem *elem); // elem is the parent again

// ---- Adding ----

// Nothing is added while VN_addInDictionary is 0: a load and the undo history have the elements already. rename 1
// gives the object a name that is free in its chapter.

int VN_elemdictAddModel(VN_ElemDict *dict, __VN_Model *model, __VN_GrafNode *node, int rename); // its index
void VN_edAddModel(__VN_Model *model, __VN_GrafNode *node, int rename);

// puts another model behind an element, which takes its name and keeps its relations; the old one is the caller's
void VN_elemdictReplaceModel(VN_ElemDict *dict, int index, __VN_Model *model, int rename);

void VN_edAddCamera(__VN_GrafNode *camera, __VN_GrafNode *interest,
                    int rename); // only the scene's own camera
void VN_edAddLight(__VN_GrafNode *lig, __VN_GrafNode *interest,
                   int unused); // interest may be null; always renames

// 0: it has an element already, so the new node isn't needed
int VN_edAddMaterial(__VN_GrafNode *node, int rename, __VN_Material *material);
int VN_edAddTexture2D(__VN_GrafNode *node, int rename, __VN_LclMap *texture);
int VN_edAddTexture3D(__VN_GrafNode *node, int rename); // the texture is the node's data

// without a node adds the wave; without a wave ties the node to the element of its wave
void VN_edAddWave(__VN_GrafNode *node, wave_list_struct *wave);

// with the relation from the model; nothing for a model without element
void VN_edAddCluster(__VN_Model *model, kluster *cluster);
void VN_edAddShape(__VN_Model *model);
void VN_edAddLattice(__VN_Model *model, int branch);

// ---- Disposing ----

int VN_edDisposeLight(light *lig); // marks its elements deleted; the light lives on for undo; always 1

// Takes the material off its models. 0 when it has no element, or must stay because it is the first of several on
// a model. freeIt 1 also frees it, unless it must stay; of one without element only what it owns
int VN_edDisposeMaterial(__VN_Material *material, int freeIt);

// Takes the texture off all its users and FREES it: read its node and its next before. 0 no element, not freed
int VN_edDisposeTexture2D(__VN_LclMap *texture);
int VN_edDisposeTexture3D(__VN_Texture3D *texture);
void vn_edTexture2DLeave(
    __VN_LclMap *texture); // the elements alone: nobody wears it, and it stays the caller's
void vn_edTexture3DLeave(__VN_Texture3D *texture);

// the object stays the caller's
void VN_edDisposeWave(wave_list_struct *wave);
void VN_edDisposeCluster(__VN_Model *model, kluster *cluster);
void VN_edDisposeShape(__VN_Model *model);
void VN_edDisposeLattice(__VN_Model *model, int branch);

// A model that is being deleted lets go of its materials and textures; those that nobody else uses lose their
// elements, but live on with the model for undo
void vn_edModelReleaseAppearance(__VN_GrafNode *node);
void vn_edModelTakeBackAppearance(__VN_Model *model); // one that undo brings back

// ---- Deleted and restored elements ----

// del 1, freeSlot 0: a live element loses its relations and is kept for undo; freeSlot 1: such an element leaves its
// slot. del 0: it comes back with this object and node, under a new name when its own is taken. Other combinations
// change nothing
void VN_elemdictElementSetDeleteFlag(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int del,
                                     void *data, __VN_GrafNode *node, int freeSlot);
void VN_edElementSetDeleteFlag(__VN_Elem *elem, int chapter, int index, int del, void *data,
                               __VN_GrafNode *node, int freeSlot);

// both steps at once, for an element whose object goes
void vn_elemdictFreeElement(VN_ElemDict *dict, int chapter, int index);

// The same for the element of a graph node, with what belongs to the node: a model's appearance and sub-models, a
// light's shader and interest. del 0 ties the element to `other`. Nothing for cameras
void VN_edGrafNodeSetDeleteFlag(__VN_GrafNode *node, int del, __VN_GrafNode *other, int freeSlot);
void edElementRelaxRelations(__VN_GrafNode *node); // its element loses all relations and lives on

// ---- Pictures of 2D textures, one element for each file ----

// Always 1. A picture has a map for each part of it that textures show: oncePerFile 1 adds none when the file is
// there, 0 only when it waits for its map
int VN_elemdictAddPicture(VN_ElemDict *dict, const char *file, glb_map *map, int oncePerFile);
int VN_elemdictPictureElemRemove(VN_ElemDict *dict, glb_map *map,
                                 const char *unused);                 // 0 none; the map stays
int VN_edPictureElemRename(const char *oldFile, const char *newFile); // 0 not found

// After a load: of pictures that the scene had before, or that several of its parts have, one element stays
void vn_edRemoveDoubledPictures(VN_ElemDict *dict);
void VN_deleteImageMapElems(VN_ElemDict *dict); // all that have a map

// ---- Shader instances ----

// An owner is a material, texture or light, or null for the scene itself, with SCENES as chapter. It uses a shader
// instance through VN_REL_SHADER_INSTANCE; VN_REL_SHADER_REFERENCE names an element to a parameter of the instance

void VN_edAddUDF(void *owner, int ownerChapter,
                 __VN_UDF *shader); // the element, when missing, and the relation
void VN_edSetUDFRelation(void *owner, int ownerChapter, __VN_UDF *shader, int shaderChapter);
void VN_edDisposeUDF(__VN_UDF *shader, int chapter); // chapter of the SHADER; then VN_udfDispose

// puts another instance behind the element, which takes its name; the old one stays the caller's
void VN_edReplaceUDF(__VN_UDF *old, __VN_UDF *shader, int chapter);

void VN_elemdictAddUDFElemRelation(__VN_UDF *shader, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                                   int arrayId);
void VN_elemdictRemoveUDFElemRelation(__VN_UDF *shader, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                                      int arrayId);

// names of the elements that an array parameter holds, joined by blanks; a new text, null for none
char *VN_getRelationList(__VN_UDF *shader, int chapter, int arrayId);

// They free the instances with their elements and clear the owner's slots
void VN_edModelRemoveShader(__VN_Model *model); // of its branch AND of the brothers behind it
void VN_edMaterialRemoveShader(__VN_Material *material);
void VN_edTexture2DRemoveShader(__VN_LclMap *texture);
void VN_edTexture3DRemoveShader(__VN_Texture3D *texture);
void VN_edLightRemoveShader(light *lig);
void VN_edCameraRemoveShader(VN_ElemDict *dict); // lens shaders of the scene
void VN_edOutputRemoveShader(VN_ElemDict *dict);
void VN_edAtmosphereRemoveShader(VN_ElemDict *dict);

// ---- Hierarchies and names ----

// relations, prefixes, animation files; links no models
void VN_edLinkModel(__VN_GrafNode *parent, __VN_GrafNode *child);
void VN_edCutModel(__VN_Model *oldParent, __VN_GrafNode *child);
const char *VN_edModelGetNewName(const char *base); // buffer of VN_elemdictGetNewName

// element and model, or neither when the name is taken
void VN_edModelChangeName(__VN_Model *model, const char *name);

// only the object behind the element
void VN_edVantElemChangeName(__VN_Elem *elem, int chapter, const char *name);

// third is the PREFIX; the heap text *name becomes the name that the element has now. 0 refused, user told: a proposal
int VN_edElementChangeName(__VN_Elem *elem, int chapter, const char *prefix, char **name);

// Asks nobody: a name that is taken gets another number. Its curves and its object follow. 0 it keeps its own
int vn_edNameElement(__VN_Elem *elem, int chapter, const char *wanted);

// ---- How a model was made ----

// The model keeps relations to what it was made from, and is made again when that changes. `data` belongs to the
// relation from the call on; never read it afterwards

void VN_edModelSetBoolean(__VN_Model *result, __VN_Model *first, __VN_Model *second,
                          VN_RelAnimBoolData *data);
void VN_edModelSetExtrusion(__VN_Model *result, __VN_Model *profile, __VN_Model *path, // path may be null
                            __VN_ExtrusionData *data);
void VN_edModelSetRevolution(__VN_Model *result, __VN_Model *profile, __VN_Model *axis, // axis may be null
                             __VN_RevolutionData *data);
void VN_edModelSetSkinning(__VN_Model *result, __VN_Model **sections,
                           __VN_SkinningData *data); // it has the count
void VN_edModelSetFourSided(__VN_Model *result, __VN_Model **curves, __VN_FourSidedData *data); // four curves
void VN_edModelSetExtract(__VN_Model *curve, __VN_Model *surface, __VN_ExtractData *data);
void vn_edModelSetZip(__VN_Model *zipped, __VN_Model *support, VN_RelZipData *data);
void VN_edModelSetSymmetry(__VN_Model *model, __VN_Model *reference, VN_RelSymmData *data);

// fixes the model to points: VN_REL_TWO_POINT_CONSTRAINT to two, with c null; VN_REL_THREE_POINT_CONSTRAINT to three
void VN_edElmSetPntsConstr(__VN_Model *model, __VN_Model *a, __VN_Model *b, __VN_Model *c, int id);

// deformation along a curve, or over a surface with curve 0; of the whole branch
void VN_edModelSetFitting(__VN_Model *model, __VN_Model *deformer, int curve, int branch);
void VN_edModelRelaxFitting(__VN_Model *model, int curve, int branch);

// clusters that moved points made, and that define them
void VN_edModelGenMovePtSet(__VN_Model *model, kluster *cluster);
void VN_edModelDefMovePtSet(__VN_Model *model, kluster *cluster);

// The model keeps its geometry and forgets the relations of that id. Generators that stand alone and serve nothing
// else may go with them
void VN_edFreezeConstructFromModel(__VN_Model *model, int id, int deleteGenerators);

// before a generator goes: what was made from it forgets how
void VN_edRelaxRelFromDelModel(__VN_Model *source, int id);

// ---- Constraints and dynamics ----

// Objects are given with the type of their graph node. For models `id` is the relation's id; for cameras and lights
// the type decides, and VN_REL_UP_VECTOR_CONSTRAINT means a camera's up vector. 0 refused
int VN_edElementSetConstraint(void *item, VN_GrafType itemType, void *target, VN_GrafType targetType, int id,
                              void *data);
int VN_edElementRelaxConstraint(void *item, VN_GrafType itemType, int id); // all of that id
__VN_Elem *vn_edConstrainedElem(void *item, VN_GrafType type, int *index); // whose relations these are

// kind: VN_DynaConsType
void VN_edSelectDynaConstraint(__VN_Model *model, __VN_Model *constraint, int kind);
void VN_edRelaxDynaConstraint(__VN_Model *model, __VN_Model *constraint, int kind);

// model: a chain's effector
void VN_edElementSetDynamics(__VN_Model *unused, __VN_Model *model);
void VN_edElementRelaxDynamics(__VN_Model *unused, __VN_Model *model);

// item before chapter; seconds
int VN_edIsItemConstrained(VN_ElemDict *dict, void *item, int chapter, int id, int atTime, float time);

// ---- Materials, textures, waves ----

// Only the relations: the pointers in the objects are the caller's, and both objects have their elements

void VN_edModelSetMaterial(__VN_Model *model, __VN_Material *material);
void VN_edModelRelaxMaterial(__VN_Model *model, __VN_Material *material);
void VN_edModelSetGTexture2D(__VN_Model *model, __VN_LclMap *texture); // global: the model's own
void VN_edModelRelaxGTexture2D(__VN_Model *model, __VN_LclMap *texture);
void VN_edModelSetGTexture3D(__VN_Model *model, __VN_Texture3D *texture);
void VN_edModelRelaxGTexture3D(__VN_Model *model, __VN_Texture3D *texture);

// local: a MATERIAL's
void VN_edModelSetLTexture2D(__VN_Material *material, __VN_LclMap *texture);
void VN_edModelRelaxLTexture2D(__VN_Material *material, __VN_LclMap *texture);
void VN_edModelSetLTexture3D(__VN_Material *material, __VN_Texture3D *texture);
void VN_edModelRelaxLTexture3D(__VN_Material *material, __VN_Texture3D *texture);

// a selective light and a model on its list
void VN_edModelSetLigSelection(light *lig, __VN_Model *model);
void VN_edModelRemoveLigSelection(light *lig, __VN_Model *model);

void VN_edModelLinkWave(__VN_Model *model, wave_list_struct *wave);   // a wave serves one model
void VN_edModelUnlinkWave(__VN_Model *model, wave_list_struct *wave); // before its branch flag changes

// ---- Before a save, and repairs ----

// Saves compare elements with what was saved last (core/database/saved_state.h). Those that are `dirty` are written in any case,
// and dropped when they say nothing new: nobody has to mark what he changes. Only models and spreadsheet setups have marks of
// their own: before a save the first function brings them to the elements, after it the second one clears those of the
// objects that were written
void vn_edGetDirtyFlags(VN_ElemDict *dict);
void vn_edResetDirtyFlags();
int vn_edIsAlwaysDirty(int chapter);              // 1: nobody tells whether its elements were changed
void VN_edGetSelectedElements(VN_ElemDict *dict); // graph nodes to `selected`; no list comes back
int VN_edCountSelectedElemInChap(VN_ElemDict *dict, int chapter); // as last set by the one above
void VN_edGetElementsGrafNodeInfo(VN_ElemDict *dict); // display state, colour, root transformations

// seconds; marks elements with structure keys between
void VN_edHierWorkFlagSet(VN_ElemDict *dict, int chapter, int root, float start, float end);

// the setup files that a scene needs get elements with its name; before a save
void VN_elemdictCheckSetupElem(VN_ElemDict *dict);

// of a loaded camera and the one in memory the loaded one stays, unless only the other is animated; during a load
void vn_elemdictRemoveExtraCam(VN_ElemDict *dict);

// removes structure keys that were loaded twice: 1 = read the key files, 0 = those in memory stand
int VN_edCheckStructureKey(VN_ElemDict *dict);

// Puts the geometry of another precision into a hierarchy, by the names of its nodes, and disposes of `model`. Only
// for MODELS. down: a direction
void vn_elemdictSubstituteElement(__VN_Model *old, __VN_Model *model, int chapter, int down);

// ---- Render dictionaries: materials and textures of the copies that renderers work on ----

// index, added when missing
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
