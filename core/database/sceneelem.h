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
struct fcurve;
struct VN_HierAnim;

// Every object that a scene stores has an element in the dictionary, and connections between objects are relations
// between their elements. The functions below keep elements and objects in step: code that creates, connects or frees
// an object must call the matching one. They work on the calling thread's dictionary unless they take one as a
// parameter; without a dictionary they find nothing and change nothing.
//
// A camera and its interest are two elements with the same object, and so are a spot light and its interest. The
// interest is the parent of the pair.

// ---- The element of an object ----

// These return the element or null, and set *index to its index or -1. `index` may be null; it isn't written if the
// object is null.

__VN_Elem *VN_edGetElemFromModel(__VN_Model *model, int *index);  // may be deleted; cached in model->elem
int vn_edModelIndex(__VN_Model *model);                           // index of the model's element, or -1
__VN_Elem *VN_edGetElemFromCamera(VN_Camera *camera, int *index); // of its interest, if it has one
__VN_Elem *VN_edGetElemFromLight(light *lig, int *index);         // of a spot's interest: it has the curves
__VN_Elem *VN_edGetElemFromMaterial(__VN_Material *material, int *index);
__VN_Elem *VN_edGetElemFromTexture2D(__VN_LclMap *texture, int *index);
__VN_Elem *VN_edGetElemFromTexture3D(__VN_Texture3D *texture, int *index);
__VN_Elem *VN_edGetElemFromWave(wave_list_struct *wave, int *index);
__VN_Elem *VN_edGetElemFromShape(__VN_Model *model, int *index); // the model's shape animation, in SHAPES
__VN_Elem *VN_edGetElemFromCluster(kluster *cluster, int *index);
__VN_Elem *VN_edGetElemFromNSelection(VN_NamedSelection *selection, int *index);
__VN_Elem *VN_edGetElemFromAnimFile(void *data, int *index);  // an fcurve or a VN_HierAnim
__VN_Elem *VN_edGetElemFromUDF(__VN_UDF *shader, int *index); // in the shader's own chapter
__VN_Elem *VN_edGetElemFromScene(int *index);                 // always the first element of SCENES

// The same without an index, which is vn_elementOf(object)->index
inline __VN_Elem *vn_elementOf(const __VN_Model *model)
{
    return VN_edGetElemFromModel(const_cast<__VN_Model *>(model), nullptr);
}
// clang-format off
inline __VN_Elem *vn_elementOf(VN_Camera *camera) { return VN_edGetElemFromCamera(camera, nullptr); }
inline __VN_Elem *vn_elementOf(light *lamp) { return VN_edGetElemFromLight(lamp, nullptr); }
inline __VN_Elem *vn_elementOf(__VN_Material *material) { return VN_edGetElemFromMaterial(material, nullptr); }
inline __VN_Elem *vn_elementOf(__VN_LclMap *texture) { return VN_edGetElemFromTexture2D(texture, nullptr); }
inline __VN_Elem *vn_elementOf(__VN_Texture3D *texture) { return VN_edGetElemFromTexture3D(texture, nullptr); }
inline __VN_Elem *vn_elementOf(wave_list_struct *wave) { return VN_edGetElemFromWave(wave, nullptr); }
inline __VN_Elem *vn_elementOf(kluster *cluster) { return VN_edGetElemFromCluster(cluster, nullptr); }
inline __VN_Elem *vn_elementOf(VN_NamedSelection *selection) { return VN_edGetElemFromNSelection(selection, nullptr); }
inline __VN_Elem *vn_elementOf(fcurve *curve) { return VN_edGetElemFromAnimFile(curve, nullptr); }
inline __VN_Elem *vn_elementOf(VN_HierAnim *file) { return VN_edGetElemFromAnimFile(file, nullptr); }
inline __VN_Elem *vn_elementOf(__VN_UDF *shader) { return VN_edGetElemFromUDF(shader, nullptr); }
// clang-format on
__VN_Elem *vn_elementOf(void *object, int chapter);

// For the model's first node lattice or first branch lattice. If it has none, *index isn't written
__VN_Elem *VN_edGetElemFromLattice(__VN_Model *model, int branch, int *index);

// The element of a graph node's object, and its chapter. For a camera or spot both nodes give the element of the
// interest; the second function gives each node its own element
__VN_Elem *VN_elemdictFindElemFromGrafNode(__VN_GrafNode *node, int *chapter, int *index);
__VN_Elem *VN_elemdictFindTrueElemFromGrafNode(__VN_GrafNode *node, int *chapter, int *index);

// --- From the index of an element to that of another

int VN_edGetCamFromCamInt(int index); // from an interest to its camera; other indexes stay the same
int VN_edGetLigFromLigInt(int index); // from a spot's interest to its light; other indexes stay the same
int VN_edGetMdlFromLat(int index);    // from a lattice to its model, or -1

// The object of an element of CLUSTERS; null if the cluster belongs to another model
kluster *VN_edGetClusterFromModel(__VN_Elem *modelElem, int clusterIndex);
__VN_Elem *VN_edFindSon(__VN_Elem *elem);     // the first child; only one loop at a time for each parent
__VN_Elem *VN_edFindNextSon(__VN_Elem *elem); // `elem` is again the parent

// ---- Adding ----

// Nothing is added while VN_addInDictionary is 0, since loads and the undo history have their elements already. rename
// 1: the object gets a name that is free in its chapter.

int VN_elemdictAddModel(VN_ElemDict *dict, __VN_Model *model, __VN_GrafNode *node, int rename); // its index
void VN_edAddModel(__VN_Model *model, __VN_GrafNode *node, int rename);

// Puts another model into an element, which takes its name and keeps its relations. The caller owns the old model
void VN_elemdictReplaceModel(VN_ElemDict *dict, int index, __VN_Model *model, int rename);

// Only for the scene's own camera
void VN_edAddCamera(__VN_GrafNode *camera, __VN_GrafNode *interest, int rename);
// `interest` may be null. The light always gets a name that is free
void VN_edAddLight(__VN_GrafNode *lig, __VN_GrafNode *interest, int unused = 0);

// 0: the material has an element already, and the new node isn't needed
int VN_edAddMaterial(__VN_GrafNode *node, int rename, __VN_Material *material);
int VN_edAddTexture2D(__VN_GrafNode *node, int rename, __VN_LclMap *texture);
int VN_edAddTexture3D(__VN_GrafNode *node, int rename); // the node's object is the texture

// Without a node: adds an element for the wave. Without a wave: gives the element of the node's wave this node
void VN_edAddWave(__VN_GrafNode *node, wave_list_struct *wave);

// These add only the part's element and its relation with the model, if the model has an element
void VN_edAddCluster(__VN_Model *model, kluster *cluster);
void VN_edAddShape(__VN_Model *model);
void VN_edAddLattice(__VN_Model *model, int branch);

// ---- Disposing ----

int VN_edDisposeLight(light *lig); // marks its elements as deleted; undo keeps the light; always returns 1

// Removes the material from its models. 0: it has no element, or it stays because it is the first of several on a
// model. freeIt 1: also frees it, unless it stays; without an element only what the material owns is freed
int VN_edDisposeMaterial(__VN_Material *material, int freeIt);

// Removes the texture from all its users and FREES it, so read its node and `next` before. 0: no element, not freed
int VN_edDisposeTexture2D(__VN_LclMap *texture);
int VN_edDisposeTexture3D(__VN_Texture3D *texture);
// Only deletes the elements; it must have no users, and the caller owns it
void vn_edTexture2DRemoveElem(__VN_LclMap *texture);
void vn_edTexture3DRemoveElem(__VN_Texture3D *texture);

// These only remove the element: the caller still owns the wave, cluster, shapes or lattices
void VN_edDisposeWave(wave_list_struct *wave);
void VN_edDisposeCluster(__VN_Model *model, kluster *cluster);
void VN_edDisposeShape(__VN_Model *model);
void VN_edDisposeLattice(__VN_Model *model, int branch);

// Call it when a model is deleted: it releases its materials and textures. Those without other users lose their
// elements, but are kept with the model for undo
void vn_edModelReleaseAppearance(__VN_GrafNode *node);
void vn_edModelRestoreAppearance(__VN_Model *model); // when undo restores the model

// ---- Deleted and restored elements ----

// del 1, freeSlot 0: removes the relations of a live element and keeps it for undo. del 1, freeSlot 1: frees the slot
// of such a deleted element. del 0: restores the element with this object and node, and renames it if its name is
// taken. Other combinations change nothing
void VN_elemdictElementSetDeleteFlag(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int del,
                                     void *data = nullptr, __VN_GrafNode *node = nullptr, int freeSlot = 0);
void VN_edElementSetDeleteFlag(__VN_Elem *elem, int chapter, int index, int del, void *data = nullptr,
                               __VN_GrafNode *node = nullptr, int freeSlot = 0);

// Deletes an element and frees its slot, for an object that is about to be freed
void vn_elemdictFreeElement(VN_ElemDict *dict, int chapter, int index);

// Like VN_edElementSetDeleteFlag, for the element of a graph node and what belongs to it: appearance and sub-models of
// a model, shader and interest of a light. del 0: the element gets the node `other`. Does nothing for cameras
void VN_edGrafNodeSetDeleteFlag(__VN_GrafNode *node, int del, __VN_GrafNode *other = nullptr,
                                int freeSlot = 0);
void edElementRelaxRelations(__VN_GrafNode *node); // removes all relations of its element, which stays live

// ---- Pictures of 2D textures, one element for each file ----

// Always returns 1. A picture has one map for each part of it that textures show. oncePerFile 1: adds nothing if the
// file has an element. 0: gives the map to an element of the file that has none yet, or else adds an element
int VN_elemdictAddPicture(VN_ElemDict *dict, const char *file, glb_map *map, int oncePerFile);
// 0: not found; doesn't free the map
int VN_elemdictPictureElemRemove(VN_ElemDict *dict, glb_map *map, const char *unused = nullptr);
int VN_edPictureElemRename(const char *oldFile, const char *newFile); // 0: not found

// After a load: keeps one element for pictures that were in the scene before, or that were loaded more than once
void vn_edRemoveDoubledPictures(VN_ElemDict *dict);
void VN_deleteImageMapElems(VN_ElemDict *dict); // those that have a map

// ---- Shader instances ----

// The owner is a material, a texture or a light; null with the chapter SCENES means the scene. It uses a shader
// instance through VN_REL_SHADER_INSTANCE. VN_REL_SHADER_REFERENCE connects a parameter of the instance with an element

// Adds the relation, and the element if it is missing
void VN_edAddUDF(void *owner, int ownerChapter, __VN_UDF *shader);
void VN_edSetUDFRelation(void *owner, int ownerChapter, __VN_UDF *shader, int shaderChapter);
void VN_edDisposeUDF(__VN_UDF *shader, int chapter); // chapter of the SHADER; call VN_udfDispose next

// Puts another instance into the element, which takes its name. The caller still owns the old instance
void VN_edReplaceUDF(__VN_UDF *old, __VN_UDF *shader, int chapter);

// For an array parameter, which has the number arrayId; `chapter` is that of `elem`
void VN_elemdictAddUDFElemRelation(__VN_UDF *shader, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                                   int arrayId);
void VN_elemdictRemoveUDFElemRelation(__VN_UDF *shader, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                                      int arrayId);

// The names of the elements in an array parameter, separated by blanks. Returns a new text, or null if there are none
char *VN_getRelationList(__VN_UDF *shader, int chapter, int arrayId);

// These free the instances and their elements, and clear the owner's pointers
void VN_edModelRemoveShader(__VN_Model *model); // from the whole branch AND from the siblings after it
void VN_edMaterialRemoveShader(__VN_Material *material);
void VN_edTexture2DRemoveShader(__VN_LclMap *texture);
void VN_edTexture3DRemoveShader(__VN_Texture3D *texture);
void VN_edLightRemoveShader(light *lig);
void VN_edCameraRemoveShader(VN_ElemDict *dict); // removes the lens shaders of the scene
void VN_edOutputRemoveShader(VN_ElemDict *dict);
void VN_edAtmosphereRemoveShader(VN_ElemDict *dict);

// ---- Hierarchies and names ----

// Updates relations, prefixes and animation files; doesn't link the models
void VN_edLinkModel(__VN_GrafNode *parent, __VN_GrafNode *child);
void VN_edCutModel(__VN_Model *oldParent, __VN_GrafNode *child);
const char *VN_edModelGetNewName(const char *base); // in the buffer of VN_elemdictGetNewName

// Renames element and model, or neither if the name is taken
void VN_edModelChangeName(__VN_Model *model, const char *name);

// Renames only the element's object
void VN_edVantElemChangeName(__VN_Elem *elem, int chapter, const char *name);

// The third parameter is the PREFIX. *name, a text on the heap, becomes the element's new name. 0: refused with a
// message to the user, and *name is a proposal
int VN_edElementChangeName(__VN_Elem *elem, int chapter, const char *prefix, char **name);

// Renames without questions: if the name is taken, it gets another number. The element's curves and object are renamed,
// too. False: not renamed
bool vn_edNameElement(__VN_Elem *elem, int chapter, const char *wanted);

// ---- Construction history ----

// The model keeps relations with the models that it was made from, and is made again when they change. `data` belongs
// to the relation as soon as the function is called, so never read it afterwards

void VN_edModelSetBoolean(__VN_Model *result, __VN_Model *first, __VN_Model *second,
                          VN_RelAnimBoolData *data);
void VN_edModelSetExtrusion(__VN_Model *result, __VN_Model *profile, __VN_Model *path, // path may be null
                            __VN_ExtrusionData *data);
void VN_edModelSetRevolution(__VN_Model *result, __VN_Model *profile, __VN_Model *axis, // axis may be null
                             __VN_RevolutionData *data);
// `data` contains the number of sections
void VN_edModelSetSkinning(__VN_Model *result, __VN_Model **sections, __VN_SkinningData *data);
void VN_edModelSetFourSided(__VN_Model *result, __VN_Model **curves, __VN_FourSidedData *data); // four curves
void VN_edModelSetExtract(__VN_Model *curve, __VN_Model *surface, __VN_ExtractData *data);
void vn_edModelSetZip(__VN_Model *zipped, __VN_Model *support, VN_RelZipData *data);
void VN_edModelSetSymmetry(__VN_Model *model, __VN_Model *reference, VN_RelSymmData *data);

// Constrains the model to two points by VN_REL_TWO_POINT_CONSTRAINT, c null, or three by VN_REL_THREE_POINT_CONSTRAINT
void VN_edElmSetPntsConstr(__VN_Model *model, __VN_Model *a, __VN_Model *b, __VN_Model *c, int id);

// Deformation along a curve, or over a surface if `curve` is 0; branch 1: of the whole branch
void VN_edModelSetFitting(__VN_Model *model, __VN_Model *deformer, int curve, int branch);
void VN_edModelRelaxFitting(__VN_Model *model, int curve, int branch);

// Relate the model with a cluster by VN_REL_MOVED_POINTS and VN_REL_MOVED_DEFINITION
void VN_edModelGenMovePtSet(__VN_Model *model, kluster *cluster);
void VN_edModelDefMovePtSet(__VN_Model *model, kluster *cluster);

// Removes the model's relations with this id; its geometry stays. deleteGenerators: also deletes generators that are
// separate models and have no other use
void VN_edFreezeConstructFromModel(__VN_Model *model, int id, int deleteGenerators);

// Call it before a generator is deleted: the models made from it lose their relations with it
void VN_edRelaxRelFromDelModel(__VN_Model *source, int id);

// ---- Constraints and dynamics ----

// Each object comes with the type of its graph node. `id` is the relation's id for models. For cameras and lights the
// type decides, and VN_REL_UP_VECTOR_CONSTRAINT means a camera's up vector. 0: refused
int VN_edElementSetConstraint(void *item, VN_GrafType itemType, void *target, VN_GrafType targetType, int id,
                              void *data);
int VN_edElementRelaxConstraint(void *item, VN_GrafType itemType, int id); // all constraints with this id
__VN_Elem *vn_edConstrainedElem(void *item, VN_GrafType type);             // the one with the relations

// Add and remove the relation with a dynamic constraint. kind: VN_DynaConsType
void VN_edSelectDynaConstraint(__VN_Model *model, __VN_Model *constraint, int kind);
void VN_edRelaxDynaConstraint(__VN_Model *model, __VN_Model *constraint, int kind);

// `model` is the effector of a chain
void VN_edElementSetDynamics(__VN_Model *unused, __VN_Model *model);
void VN_edElementRelaxDynamics(__VN_Model *unused, __VN_Model *model);

// Mind the order: item, then chapter. atTime 1: only constraints that hold at `time`, in seconds
int VN_edIsItemConstrained(VN_ElemDict *dict, void *item, int chapter, int id, int atTime = 0,
                           float time = 0);

// ---- Materials, textures, waves ----

// Only add or remove the relations: the caller sets the pointers in the objects. Both objects must have elements

void VN_edModelSetMaterial(__VN_Model *model, __VN_Material *material);
void VN_edModelRelaxMaterial(__VN_Model *model, __VN_Material *material);
void VN_edModelSetGTexture2D(__VN_Model *model, __VN_LclMap *texture); // "global": on the model itself
void VN_edModelRelaxGTexture2D(__VN_Model *model, __VN_LclMap *texture);
void VN_edModelSetGTexture3D(__VN_Model *model, __VN_Texture3D *texture);
void VN_edModelRelaxGTexture3D(__VN_Model *model, __VN_Texture3D *texture);

// "local": on a MATERIAL
void VN_edModelSetLTexture2D(__VN_Material *material, __VN_LclMap *texture);
void VN_edModelRelaxLTexture2D(__VN_Material *material, __VN_LclMap *texture);
void VN_edModelSetLTexture3D(__VN_Material *material, __VN_Texture3D *texture);
void VN_edModelRelaxLTexture3D(__VN_Material *material, __VN_Texture3D *texture);

// Adds a model to the list of a selective light
void VN_edModelSetLigSelection(light *lig, __VN_Model *model);
void VN_edModelRemoveLigSelection(light *lig, __VN_Model *model);

void VN_edModelLinkWave(__VN_Model *model, wave_list_struct *wave);   // a wave can only have one model
void VN_edModelUnlinkWave(__VN_Model *model, wave_list_struct *wave); // before its isBranch changes

// ---- Before a save, and repairs ----

// A save compares elements with the state saved last (core/database/saved_state.h), so changes need no marks. Elements
// that are `dirty` are always written, and their files dropped again if nothing is new. Only models and spreadsheet
// setups have marks of their own. The first function copies these marks to the elements before a save; the second one
// clears them for the objects that were written
void vn_edGetDirtyFlags(VN_ElemDict *dict); // MARKS elements as `dirty`
void vn_edResetDirtyFlags();
bool vn_edIsAlwaysDirty(int chapter);             // true: changes of such elements can't be noticed
void VN_edGetSelectedElements(VN_ElemDict *dict); // copies the selection of graph nodes to `selected`
int VN_edCountSelectedElemInChap(VN_ElemDict *dict, int chapter); // as set by VN_edGetSelectedElements
void VN_edGetElementsGrafNodeInfo(VN_ElemDict *dict); // copies display state, colour and root transformations

// Sets workFlag on elements of a hierarchy that have structure keys between two times, in seconds. Such a key stores
// the pose of the whole hierarchy
void VN_edHierWorkFlagSet(VN_ElemDict *dict, int chapter, int root, float start, float end);

// Call it before a save: gives the setup files that the scene needs an element with the scene's name
void VN_elemdictCheckSetupElem(VN_ElemDict *dict);

// Call it during a load, when the scene has two cameras: keeps the loaded one, unless only the other one is animated
void vn_elemdictRemoveExtraCam(VN_ElemDict *dict);

// Removes structure keys that were loaded twice. 1: read the key files, 0: the keys in memory are up to date
int VN_edCheckStructureKey(VN_ElemDict *dict);

// Replaces the geometry of a hierarchy by that of another precision. Nodes are matched by their names, and `model` is
// freed. Only for MODELS. down 1: the precision with the next lower
// number, 0: with the next higher one
void vn_elemdictSubstituteElement(__VN_Model *old, __VN_Model *model, int chapter, int down);

// ---- Render dictionaries: materials and textures of the copies that renderers use ----

// Returns the element's index; adds the element if it is missing
int VN_dictAddElemData(VN_ElemDict *dict, int chapter, void *data);

// Replaces the current material
void VN_dictAttachMaterialToSelectedModels(VN_ElemDict *dict, __VN_Material *material);

// Replaces the model's textures by `first` and all that follow it in its list
void VN_dictAttachT2dGlobal(VN_ElemDict *dict, __VN_Model *model, __VN_LclMap *first);

// On the model's current material
void VN_dictAttachT2dLocal(VN_ElemDict *dict, __VN_Model *model, __VN_LclMap *first);
void VN_dictReplaceT3dGlb(VN_ElemDict *dict, int model, int texture); // takes indexes

// Takes indexes; changes the model's current material
void VN_dictReplaceT3dLcl(VN_ElemDict *dict, int model, int texture);
void VN_dictCopyMaterialRel(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to);
void VN_dictCopyTexture2dRel(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to);  // only global textures
void VN_dictCopyTexture3dRel(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to);  // only the global texture
void VN_dictAddT2dGlbRelations(VN_ElemDict *dict, int model, __VN_LclMap *first); // `model` is an index

// `material` is an index
void VN_dictAddT2dLclRelations(VN_ElemDict *dict, int material, __VN_LclMap *first);
void VN_dictAddT3dGlbRelation(VN_ElemDict *dict, int model, __VN_Texture3D *texture);
void VN_dictAddT3dLclRelation(VN_ElemDict *dict, int material, __VN_Texture3D *texture);
void VN_dictRemoveMatRelations(VN_ElemDict *dict, int model);

// Takes an element, where the similar functions take its index
void VN_dictRemoveT2dGlobalRelations(VN_ElemDict *dict, __VN_Elem *model);
void VN_dictRemoveT2dLocalRelations(VN_ElemDict *dict, __VN_Elem *material);
void VN_dictRemoveT3dGlbRelation(VN_ElemDict *dict, int model);
void VN_dictRemoveT3dLclRelation(VN_ElemDict *dict, int material);
