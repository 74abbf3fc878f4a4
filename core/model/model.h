#pragma once

#include <stdint.h>

#include "core/model/model_types.h"
#include "core/system/vector.h"

enum VN_GeomType : int32_t;
enum VN_ModelType : int32_t;
struct __VN_DynaChnVars;
struct __VN_DynaConstrInfo;
struct __VN_DynaJntInfo;
struct __VN_DynaJntVars;
struct __VN_DynaMatterInfo;
struct __VN_Elem;
struct __VN_EnvSkelJnt;
struct __VN_GrafNode;
struct __VN_KineInfo;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Tcoord;
struct __VN_Texture3D;
struct __VN_UserNode;
struct envsrt;
struct kluster;
struct tn;
struct VN_Cluster;
struct VN_CompInfoList;
struct VN_CtrlVertex;
struct VN_ElemDict;
struct VN_InvKin;
struct VN_Lattice;
struct VN_PtchFitting;
struct VN_RVertex;
struct VN_SplFitting;
struct VN_Tmesh;
struct VN_Vector;
struct VN_WaveLink;

// One object of a scene: a node of a model hierarchy with its placement, geometry and appearance. VN_modelAllocate
// makes it, VN_modelDispose frees it with its subtree. A model owns what its members point to, unless the comment says
// "link". Matrices are for row vectors, with the translation in row 3; each starts as the identity.
struct __VN_Model {

    // Identity and marks
    char *name;
    int16_t serial; // number of its allocation, wraps; unnamed models are "obj" and this number
    // = -1; index of its element in MODELS. In the expansion of an instance, the top has the index of the instance and
    // the models below have those of the masters; __VN_LclMap::boundKey is compared with it
    int32_t elem;
    uint32_t flags;     // VN_ModelMark
    uint32_t changed;   // = 0x3e; VN_ModelChange since the last save
    uint32_t changedHw; // = 0x3e; since the last update of the display. Set both by vn_modelMarkChanged
    int32_t role;       // VN_AlgoType
    int32_t dependMark; // other models depend on it, so it is evaluated even if it is hidden
    int32_t tags;
    int32_t *tagData;        // numbers of the user tags that contain it
    __VN_UserNode *userData; // chain
    int32_t nbCus;           // effects that replace its geometry; above 0 it counts as deformed
    int32_t cusRefs;         // number of effect commands that refer to it

    // Hierarchy
    __VN_Model *father, *brother, *son; // links; the sons are the brothers that begin with `son`
    // Links that speed up appending: the son that was linked last, and the father for which this model is that son.
    // Code that rebuilds a chain of brothers itself needn't update them
    __VN_Model *lastSon, *lastSonOf;
    __VN_Model *path; // link: the curve it follows

    // Geometry
    VN_ModelType type;
    int32_t nbdef;
    int32_t curdef;
    // The definitions: records of VN_Patch, VN_Face, VN_Mesh, VN_Spline, VN_MetaSystem, VN_Metaball, __VN_NurbsCrv or
    // VN_NurbsSrf, as `type` says. Entry 0 has the points of the current shape; the shape keys come after it
    void **data;
    // The working geometry: data[curdef] itself, or a deformed copy that the model owns. Null only if there is no data.
    // An expansion of an instance borrows it
    void *definition;
    void *orgdef;       // undeformed copy for weighted shapes and clusters
    __VN_Model *latdep; // = itself; link: the model whose deformers and gmat place `definition`
    // Bounding box of `definition`, without scaling: in the model's own space, or in that of `latdep` if an ancestor
    // deforms it
    VN_Vector bmin, bmax;
    float hradius, radius; // largest distance from the Y axis, and from the origin
    int32_t bboxDisp;      // 1: drawn and rendered as its bounding box, which is kept up to date

    // Transformation: the values that the user and the animation set, in the father's space
    VN_Vector scal;   // = 1
    VN_Vector vrot;   // radians, about X, then Y, then Z
    float mrot[4][4]; // rotation matrix of vrot
    VN_Vector trans;
    // Radians: own roll under direction and tangent constraints, own turn under the normal one
    float pathParam[2];

    // Global values, which VN_modelUpdateSonState computes: first those of the father, then the model's own
    VN_Vector hscl; // = 1, always under classic scaling
    float hrot[4][4];
    VN_Vector htrs;
    VN_Vector gscl; // = 1
    float grot[4][4];
    VN_Vector gtrs;
    float gmat[4][4]; // from the model's own space into the world
    float lmat[4][4]; // gmat times the inverse of the father's gmat
    float cRot[4][4];
    VN_Vector cScl; // = 1
    VN_Vector cVec; // classic scaling
    VN_Vector cComp[4];
    VN_CompInfoList *cCompList;

    // Deformers, shapes, clusters
    int32_t nbNodeLat, nbBranchLat;
    VN_Lattice **nodeLat, **branchLat; // entry 0 is active, the others are keys
    int32_t curLat;                    // the key that was loaded last, for both lists
    VN_SplFitting *nodeSplFit, *branchSplFit;
    VN_PtchFitting *nodePtchFit, *branchPtchFit;
    VN_WaveLink *waves;  // list
    int16_t shapeInterp; // VN_ShapeInterpolation
    int16_t shapeWeight; // 0: weights are normalised, 1: used as they are
    char *shapeFile;
    VN_Cluster *clusterAnim;
    kluster *klusters; // list
    kluster *vrtUserKl, *polUserKl;
    // User data of points and of polygons, one list for each index of the cluster
    __VN_UserNode **vrtUserData, **polUserData;

    // Kinematics, dynamics, envelopes
    VN_InvKin *invKin;
    __VN_KineInfo *kineInfo;
    __VN_DynaMatterInfo *phyProps;
    __VN_DynaJntInfo *jntInfo;
    __VN_DynaJntVars *jntVars;
    __VN_DynaChnVars *chnVars; // set for the root of a chain with dynamics and for a dynamic model, else null
    __VN_Model *nextJnt, *prevJnt, *lastJnt; // links of the joint list
    __VN_DynaConstrInfo *consList;           // list
    int32_t envRole;
    __VN_EnvSkelJnt *envInfo;
    envsrt *envRest, *envWork;
    __VN_Model *tubing; // made by skeTubingUpdate; owned, but in no hierarchy

    // Appearance
    int32_t nbMtrl;
    // The array is owned; a material is freed with the last object that uses it. Entry 0 is the global material, the
    // others are for polygons of a mesh
    __VN_Material **mtrl;
    int32_t curMtrl;           // equal to nbMtrl if there is no current material
    __VN_Material *curMtrlPtr; // link: the current material, or null
    int32_t nbTxt;
    __VN_LclMap *txt;  // chain of global 2D textures
    __VN_LclMap *gTxt; // link: the current one of them
    __VN_Texture3D *txt3D;
    float matte; // = 1; alpha in the shaded display (VN_FCV_NODE_MATTE, BRANCH_MATTE; file code 0x041A)
    // 1: matte object, which makes a black hole in the picture and has no render or display geometry
    // (VN_FCV_RENDER_EXCLUDED; file code 0x021B)
    int32_t matteMode;
    int32_t renderFlags; // = VN_SEEN_BY_ALL; bits of vn_ModelSight
    // Motion blur in the external ray tracer: none, of the whole object, or of each vertex
    int32_t renderMode;

    // Working data of render and display
    int32_t shown; // set from the graph node by VN_modelSetHiddenParam and before each render
    int32_t nbRenVrt;
    VN_RVertex *renVrt;
    int32_t nbRenTri;
    tn *renTri;
    __VN_Tcoord *tcoord;
    int32_t nbTcoord;   // number of pairs in use
    uint64_t renSource; // state that the render arrays were made from; 0: they aren't kept
    // What the model inherits from its father or master during a render, undone by VN_renExit: bits of
    // vn_InheritedLook
    int32_t renFlags;
    // Further flags of its triangles that come from its own textures, besides renderFlags and renFlags
    int32_t triFlags;
    // Link into the frame's memory: a copy of the model at the opening of the shutter or in the last frame. The copy
    // has its own render arrays, and its centre in camera space in gtrs
    __VN_Model *motionVec;
    int32_t blurred;
    float blurMove;   // largest movement on the screen, if the model moves enough to be blurred
    int32_t dispList; // GL object
    VN_Tmesh *tmesh;  // display record
};

// User data of models, materials, textures and lights. File readers and effects make the nodes, VN_userDataDispose
// frees a list
struct __VN_UserNode {
    char *tag;
    int16_t kind; // kept for the file; 1 if it was read from an old block
    int32_t size;
    void *data; // `size` bytes, owned
    __VN_UserNode *next;
};

extern int32_t vn_modelCounter; // only VN_modelAllocate changes it

// Read from files at start-up, null if the file is missing. The first two are placed before each drawing
extern __VN_Model *VN_lightIcon, *VN_bulbIcon, *VN_cameraIcon;
extern int32_t VN_mdlPnt; // = -1; index of the point that is dragged, numbered through all contours of a face

// Life

__VN_Model *VN_modelAllocate(const char *name); // copies `name`; null: "obj" and a number. Null: no memory

// Frees the model with its subtree, and its later brothers if `withBrothers` is set. Unlinks it from its father and
// sets *model to null
void VN_modelDispose(__VN_Model **model, int withBrothers);
void VN_modelDisposeNode(__VN_Model **model); // only this record: give its children another father first

// Walks over the same models as VN_modelDispose, with another function that frees each one
void vn_modelDisposeTree(__VN_Model **model, bool withBrothers, void (*disposeNode)(__VN_Model **));
void VN_userDataDispose(__VN_UserNode **chain); // sets *chain to null

// Frees user data of points or polygons: a cluster, and a list for each of its indexes. Sets both pointers to null
void VN_subelUserDataDispose(kluster **cluster, __VN_UserNode ***chains);

// Copies `name`. If it is the present name, the model is only marked as changed
void VN_modelChangeName(__VN_Model *model, const char *name);
void vn_modelMarkChanged(__VN_Model *model, uint32_t changes); // VN_ModelChange bits, for file and display
void vn_modelMarkHierarchyChanged(__VN_Model *child);          // all its models, when `child` comes or goes

// A chain root, joint or effector, or the leaf of a dynamic chain
bool vn_modelIsSkeletonPart(const __VN_Model *model);
bool vn_modelIsChainRoot(const __VN_Model *model); // of a kinematic or dynamic chain
bool vn_modelIsEffector(const __VN_Model *model);  // the end of such a chain
__VN_Model *vn_effectorOf(const __VN_Model *part); // the end of the chain below a part of it; null: none
bool vn_modelHasBodies(__VN_Model *model);         // the model or one below has physical properties
bool vn_modelIsSkin(const __VN_Model *model);      // its working geometry is made by an envelope

// The material to which new local textures are added; null if there is none, or no model
__VN_Material *vn_modelCurrentMaterial(const __VN_Model *model);
void vn_modelMakeMaterialCurrent(__VN_Model *model, int index); // out of range: no material is current

// Hierarchy

int VN_modelCreateParentship(__VN_Model *father, __VN_Model *son); // links `son` as last child; 0: refused
void VN_modelCutFather(__VN_Model *model); // unlinks the model and ends its envelope; its local values stay

// The cut command: checks whether the model may be cut, keeps its place in the world and can be undone. Returns 0 if it
// is refused, with the reason in `reason`, which has 256 bytes
int VN_modelCut(__VN_GrafNode *node, char *reason);
__VN_Model *VN_modelRoot(__VN_Model *model);
__VN_Model *VN_modelNextNode(__VN_Model *model); // the next model depth first, then the trees behind this one

// Returns the next descendant of `root` depth first; current null: the first one
__VN_Model *VN_modelNextSon(__VN_Model *root, __VN_Model *current);
int VN_modelNbSubModels(__VN_Model *model);                       // number of all descendants
int VN_modelIsFather(__VN_Model *candidate, __VN_Model *model);   // 1: an ANCESTOR, or the model itself
__VN_Model *VN_modelCommonAncestor(__VN_Model *a, __VN_Model *b); // may be a or b; null: none

// Returns the first model with this name from `model` on, in the order of VN_modelNextNode
__VN_Model *VN_modelNodeFindByName(__VN_Model *model, const char *name);

// 1: `ancestor` gets the nearest ancestor that isn't selected
int VN_modelUnselectedParent(__VN_GrafNode *node, __VN_GrafNode **ancestor);

// Describes the first fault in the links of the tree, null if they are sound. For tests and debugging
const char *VN_modelHierarchyFault(__VN_Model *root);

// Geometry

// Makes a new model with this geometry
__VN_Model *VN_modelGetNode(void *geometry, VN_ModelType type, const char *name);

// Returns 1; without memory 0, and then the caller still owns the geometry
int VN_modelAddDefinition(__VN_Model *model, VN_ModelType type, void *geometry);
// `index` is clamped to the range
int VN_modelAddIDefinition(__VN_Model *model, int index, VN_ModelType type, void *geometry);

// Replaces a definition by `geometry`, without a copy, and frees the old one. Returns 0 for a bad index, and then the
// caller still owns the geometry
int VN_modelSubstituteIDefinition(__VN_Model *model, int index, void *geometry);
int VN_modelDeleteIDefinition(__VN_Model *model, int index); // without definitions the model is a null

enum vn_DeletedDefinitions : int32_t { VN_ALL_DEFINITIONS, VN_WORKING_COPY }; // for `workOnly`
void VN_modelDeleteDefinition(__VN_Model *model, int workOnly);
int VN_modelDefCount(__VN_Model *model); // counts shapes, the separate working copy and the original geometry

// Returns the definitions one by one while `iterator` counts up from 0: shapes, separate working copy, orgdef, then
// null
void *VN_modelNextDefGet(__VN_Model *model, int *iterator);

// Replaces and frees the next definition; 0: there is none
int VN_modelNextDefSet(__VN_Model *model, int *iterator, void *geometry);

// Copies a shape into shape 0. Returns 1 also if the shape was current already, 0 for a bad index or if the numbers of
// points differ
int VN_modelSetCurrentDefinition(__VN_Model *model, int index);

// Replaces shape 0 by a copy of the first key if their numbers of points differ, and then returns 1
int VN_modelValidateShape(__VN_Model *model);
void VN_modelCheckCreateDefinition(__VN_Model *model);      // makes a separate working copy
void VN_modelCopyOrgDef(__VN_Model *model, void *geometry); // copies `geometry` into orgdef

// EXCHANGES the geometries of two models, with `recurse` of two branches, where the nodes of the first one are selected
int VN_modelSubstituteGeometry(__VN_Model *model, __VN_Model *other, int recurse);

// EXCHANGES the geometry of the model with the one in the arguments; 0: the model has none
int VN_modelSwapGeometry(__VN_Model *model, VN_ModelType *type, int *count, void ***data, void **orgdef);
void VN_modelMultiplyDefinition(__VN_Model *model, const float matrix[4][4]); // transforms all definitions

// Transforms one record; its caches aren't rebuilt
void VN_modelMultiplyDef(const float matrix[4][4], VN_ModelType type, void *geometry);
// Updates the deformed shape, the display and the bounds. Call this after each edit of points
void VN_modelTouchGeometry(__VN_Model *model);
void VN_modelTouchDefinition(__VN_Model *model); // only updates the display data of the working copy

// Makes the working copy anew from shape 0, with all deformers
void VN_modelReadjustDefinition(__VN_Model *model);

// Passes on settings of the working copy, after they were edited. surfaces 1: to all shapes; definitions 1:
// the deformed copy is made anew
void VN_modelUpdateAll(__VN_Model *model, int surfaces, int definitions);

// Deforms the model's branch again, and the brothers behind it with theirs, after deformers or fathers have
// changed. dep: null
void VN_modelUpdateDependency(__VN_Model *model, __VN_Model *dep);

// Transforms a copy of the working geometry from the space of latdep into the model's own. `type` is the type of the
// copy, which may have been converted
void vn_modelToOwnSpace(const __VN_Model *model, VN_ModelType type, void *copy);
void vn_modelFromOwnSpace(const __VN_Model *model, VN_ModelType type, void *copy); // the inverse

// Returns the model whose branch deformer acts on the sons of this model, the topmost if there are several. Null: none
__VN_Model *vn_deformerOfSons(__VN_Model *model);
void VN_modelInverse(__VN_Model *model);                               // reverses its orientation
void *VN_modelGetData(__VN_Model *model, VN_GeomType geom, int shape); // borrowed; shapes are numbered from 1

// Returns x, y, z in place. For NURBS, also in faces, it returns a NEW block, which the caller frees. Points are
// numbered through all contours of a face. null: there is no such point
float *VN_modelGetVertexPtr(void *geometry, VN_ModelType type, int index, int *tagged);

// Visits the control points
int VN_modelTraverseCVs(__VN_Model *model, VN_PointFunc function, void **userData, int ownMatrix);

// Visits the points that are drawn, with curves sampled
int VN_modelTraversePnts(__VN_Model *model, VN_PointFunc function, void **userData, int ownMatrix);

// `index` is that of VN_modelTraversePnts, for NURBS that of a control point
void VN_modelGetPnt(__VN_Model *model, int index, VN_Vector *world);

// Converts from the space of one model to that of another; null stands for the world. For directions only the rotations
// count. out null: returns a new vector, which the caller frees
VN_Vector *VN_elemConvertPos(__VN_Model *from, __VN_Model *to, const VN_Vector *position, VN_Vector *out);
VN_Vector *VN_elemConvertOri(__VN_Model *from, __VN_Model *to, const VN_Vector *direction, VN_Vector *out);

// The points of an element: those of a model or its shape animation, of a lattice, or the points of a model that a
// cluster contains. After writing a point, call VN_modelTouchGeometry
int VN_elemGetNbVertices(__VN_Elem *elem, int chapter, int shape); // -1 unknown type

// out null: returns a new vector, which the caller frees. Returns null for an error
VN_Vector *VN_elemGetVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                            int vertex, VN_Vector *out, int *tagged);

// 0: done, else an error code
int VN_elemSetVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape, int vertex,
                     const VN_Vector *point);
int VN_edGetCtrlVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                       int vertex, VN_CtrlVertex *out);
int VN_edSetCtrlVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                       int vertex, const VN_CtrlVertex *point);
void VN_modelComputeBounding(__VN_Model *model); // computes box and radii from the working geometry

// The same from the control points; the model's bmin and bmax stay as they are
void VN_modelComputeBoundingCP(__VN_Model *model, VN_Vector *min, VN_Vector *max);

// With points transformed by gmat, then by `matrix`. Returns 0 for DONE, -1 for an unknown type
int VN_modelComputeBoundingEL(__VN_Model *model, VN_Vector *min, VN_Vector *max, const float matrix[4][4]);

// Bounding box of the whole branch, in the space of `root`
void VN_modelHierarchyBounding(__VN_Model *root, VN_Vector *min, VN_Vector *max);
int VN_modelNbTriangles(__VN_Model *model);
int VN_modelNbTrianglesBranch(__VN_Model *model);

// What a lattice, or a curve or surface deformation, acts on: the values of `branch`
enum vn_Deformed : int32_t { VN_DEFORM_NODE, VN_DEFORM_BRANCH };

// The model owns the lattice afterwards; `index` is clamped
void VN_modelAddILattice(__VN_Model *model, int branch, int index, VN_Lattice *lattice);

// Returns the active curve deformation, that of the branch if both are active. null: *branch stays as it is
VN_SplFitting *VN_modelSplineFitting(__VN_Model *model, int *branch);
VN_SplFitting *VN_modelNodeSplineFitting(__VN_Model *model);    // null when missing or inactive
VN_SplFitting *VN_modelTreeSplineFitting(__VN_Model *model);    // that of the branch, or null
void VN_modelSplineFittingReset(__VN_Model *model, int branch); // removes it, active or not

// The same for deformations by surfaces
VN_PtchFitting *VN_modelPatchFitting(__VN_Model *model, int *branch);
VN_PtchFitting *VN_modelNodePatchFitting(__VN_Model *model);
VN_PtchFitting *VN_modelBranchPatchFitting(__VN_Model *model);
void VN_modelPatchFittingReset(__VN_Model *model, int branch);
void VN_modelRemoveAllFittings(__VN_Model *model);
int VN_isModelDeformed(__VN_Model *model);
int vn_modelHasDeformer(__VN_Model *model);          // an active deformer of its own, for node or branch
int VN_modelHasModellingRel(__VN_Model *model);      // a live boolean, surface or curve made from others
int VN_modelHasRegenModellingRel(__VN_Model *model); // any of these but VN_REL_SURFACE_ZIP
int VN_modelHasSelfModellingRel(__VN_Model *model);  // it is kept inside out (VN_REL_INVERTED_MODEL, 261)
int VN_objectIsTagged(__VN_Model *model);            // any point, or one of its active lattice, is tagged

// get 0: sets the tag in all definitions
int VN_ctrlVertexGetSetTagged(__VN_Model *model, int index, int get, int16_t *tag);
