#pragma once

#include <stdint.h>
#include <stdio.h>
#include <string>
#include <vector>

struct __VN_Elem;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct __VN_UDF;
struct FileVersions;
struct kluster;
struct light;
struct VN_Camera;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_RelDict;
struct wave_list_struct;

// ---- Scenes

// 1 = all scene, element and setup files go through the open stream VN_pipe and none is opened or
// closed
extern int32_t VN_pipedFiles;
extern FILE *VN_pipe;
extern const char VN_sp3Token[4], VN_sp6Token[7]; // 3 and 6 blanks

// name with version, without suffix, perhaps behind its folder below SCENES; dict must be current
int VN_dbLoadScene(VN_ElemDict *dict, VN_DbInfo *db, const char *name);
int VN_dbLoadScenePIPE(VN_ElemDict *dict); // from VN_pipe

// Reads the objects of elements that are VN_ELEM_ENTERED. std::bad_alloc: something of them is missing, as much as there is
int VN_dbLoadElementsFromDict(VN_ElemDict *dict, VN_DbInfo *db, int wholeScene, int latestVersions);
bool vn_isLoading(); // by one of these, until what it brought is ready to be evaluated: no other may begin

// Elements that need it, then the description. 1: all is on disk. 0: cancelled or failed; the scene that was there
// before still is, with all its files. backup: every element, and the scene counts as unsaved as before.
// oldName: the scene's name before the user gave it another, or null. selectedOnly: a scene of what is selected and belongs
// to it; the one that is open keeps its names, and counts as unsaved as before
int VN_dbSaveScene(VN_DbInfo *db, VN_ElemDict *dict, int backup, int selectedOnly, const char *oldName,
                   int noNameCheck);
int VN_dbSaveScenePIPE(VN_ElemDict *dict, int selectedOnly); // to VN_pipe

// chapter -1 all; *ask starts as 1; 0 cancelled or failed. The user is asked before anything is written
int VN_elemdictSaveElements(VN_ElemDict *dict, VN_DbInfo *db, int selectedOnly, int backup, int chapter,
                            int *ask);

void vn_tellSaveFailure(int reason); // errno; the file's path is in VN_dBWorkFnameExt

// ---- The description of a scene (description.h tells its form)

// Writes it into SCENES under the element's name. 0: not written, an older file of that name still stands, and all
// marks stay as they were. After 1 the scene's element is neither new nor dirty, and no element is selected.
// selectedOnly: elements whose hierarchy's root is selected
int VN_dbWriteDescriptionFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, __VN_Elem *scene, int unused,
                              int selectedOnly);

// Prints elements and relations for people, on standard output; chapter -1 all
void VN_dbDescriptionFileDump(VN_ElemDict *dict, VN_RelDict *rd, int chapter, int withRelations,
                              int selectedOnly);

// The file has all its sections. One that was cut, by a full disk or a lost connection, would be read as a smaller scene
bool VN_dbDescriptionIsWhole(const char *path);

// Reads the descriptions of all scenes that a load has entered (isNew VN_ELEM_ENTERED, workFlag 0). Their
// elements join the dictionary, without objects, and are related. 0 as soon as one can't be read to its end
int VN_elemdictExpandDescriptions(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd);

// The same for one element of SCENES. db null: the file in VN_dBWorkFnameExt. depth 0
int VN_elemdictExpandDscFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, int scene, __VN_Elem *elem,
                             int depth);

// The element that a word of a description means, in the scene with that index; null and index -1: none. During a
// load only
__VN_Elem *VN_dbGetElemFromDscTokenId(VN_ElemDict *dict, int chapter, int scene, const char *token,
                                      int *index);

// Lets what has just been read stand for the latest versions in the database; how many changed. chapter -1 all
int VN_elemdictGetLatestVersions(VN_DbInfo *db, VN_ElemDict *dict, int chapter);

// What a load does for an element whose file is missing or unreadable, named in VN_dBWorkFnameExt: it gets a
// default object, or leaves the scene. Nothing when it has an object
void VN_elemdictReplaceMissingElement(VN_DbInfo *unused, VN_ElemDict *dict, int chapter, __VN_Elem *elem,
                                      int index);

// ---- What a save writes, and under which names

// 1: materials and textures stay out that no animation needs; old versions of elements are kept
extern int32_t vn_saveOptNoMatTxt, vn_saveOptNoOldVer;
void VN_elemdictGetSaveOptions(int *noMatTxt, int *noOldVersions);
void VN_elemdictSetSaveOptions(int noMatTxt, int noOldVersions);

// 1: a scene has one file there, which has its name: all formulas, or a setup. It is made anew for each save, and its element
// has no object
int vn_isFileOfScene(int chapter);

// 1: a save leaves the element out. deep: it is asked for the element itself, not for one that uses it
int vn_elemCheckRestrictedSave(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int deep);

enum VN_SaveAnswer : int32_t {
    VN_SAVE_ELEMENT = 1,
    VN_SAVE_CANCEL = 3, // the whole save
    VN_SAVE_SKIP,       // this element
    VN_SAVE_SKIP_ALL    // this one and all that would raise the same question
};

// Gives the element the version that it is saved under; the user may be asked and change its name. *ask is 1 until
// the user wants no more questions in this save. The next function does the same for a description, which it
// doesn't write: 0 cancelled.
//
// superfluous, or null, gets the files of old versions: hand them to VN_dbfileRemoveVersions (file_versions.h)
// when the new file is on disk. `files`, or null, saves a search of the directory for each element
VN_SaveAnswer VN_dbFindSaveName(VN_ElemDict *dict, VN_ElemList *list, int chapter, __VN_Elem *elem,
                                VN_DbInfo *db, int *ask, int renameHierarchy, const FileVersions *files,
                                std::vector<std::string> *superfluous);
int VN_dbCheckWriteDescriptionFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *unused, __VN_Elem *scene,
                                   int noNameCheck, int *ask,
                                   std::vector<std::string> *superfluous = nullptr);

// ---- Dialogs

// What commands begin with: 1 when *current is a database for scenes. Else it becomes the first one of the list, or
// one that the user sets up now
int vn_dbProvideDatabase(VN_ElemDict *dict, VN_DbInfo **current);

// For a save the chapter PICTURES lists each file of VN_globalMapListBuild once. The second function brings back the
// elements that renders need, one for each entry
void vn_dbListPictures(VN_ElemDict *dict);
void vn_dbUnlistPictures(VN_ElemDict *dict);

// Offers to copy the pictures that the textures have outside the databases, and lets the textures show the copies.
// Fills the chapter PICTURES. 0 the user cancelled the save. selectedOnly: those that a scene of the selection shows
int VN_dbCopyScenePictures(VN_ElemDict *dict, VN_DbInfo *db, int selectedOnly);
void VN_edReplacePrecision(int down); // selected models by their other precision; a direction

// ---- The files of single elements. Readers give a new object, or null; writers 1, or 0 when the file isn't
// whole: then an older one still stands. Those of shapes, clusters and lattices read into the model

// Writes an element by its chapter, into the database's current chapter. 1 also when there is nothing to write
int vn_elemdictSaveElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem);

// The same to any path, which has no suffix. -1 for a chapter whose elements have no such files
int vn_elemdictWriteElement(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *path);

// The model that an element of SHAPES (VN_REL_SHAPE_ANIMATION), CLUSTERS (VN_REL_MODEL_CLUSTER) or LATTICES
// (VN_REL_NODE_LATTICE, VN_REL_BRANCH_LATTICE) belongs to, or null
__VN_Model *vn_elemdictOwnerModel(VN_ElemDict *dict, __VN_Elem *elem, int relation);

// path without suffix
__VN_Model *VN_elemdictReadModel(const char *path);
int VN_elemdictWriteModel(const char *path, __VN_Model *model);
int VN_elemdictReadShape(const char *path, __VN_Model *model);
int VN_elemdictWriteShape(const char *path, __VN_Model *model);
int VN_elemdictReadClusters(const char *path, __VN_Model *model);
int VN_elemdictWriteClusters(const char *path, __VN_Model *model, kluster *cluster);
__VN_Material *VN_elemdictReadMaterial(const char *path);
int VN_elemdictWriteMaterial(const char *path, __VN_Material *material);
__VN_LclMap *VN_elemdictReadTexture2D(const char *path);
int VN_elemdictWriteTexture2D(const char *path, __VN_LclMap *texture);
__VN_Texture3D *VN_elemdictReadTexture3D(const char *path);
int VN_elemdictWriteTexture3D(const char *path, __VN_Texture3D *texture);

// ---- Files whose path is given with its suffix ----

VN_Camera *VN_elemdictReadCamera(const char *path); // no new one: into the thread's current camera
int VN_elemdictWriteCamera(const char *path, VN_Camera *camera);
light *VN_elemdictReadLight(const char *path);
int VN_elemdictWriteLight(const char *path, light *lig);
int VN_elemdictReadLattice(const char *path, int branch, __VN_Model *model);
int VN_elemdictWriteLattice(const char *path, int branch, __VN_Model *model);
__VN_UDF *VN_elemdictReadShader(const char *path, const char *name, int chapter);
int VN_elemdictWriteShader(const char *path, __VN_UDF *shader, int chapter);
wave_list_struct *VN_elemdictReadWave(const char *path);
int VN_elemdictWriteWave(const char *path, wave_list_struct *wave);

// All expressions of a scene are in one file; they are read into the elements that the load has entered. Always 0
int VN_elemdictReadExpressions(VN_ElemDict *dict, const char *path);
int VN_elemdictWriteExpressions(const char *path, VN_ElemDict *dict); // path first

int VN_elemdictReadSetup(const char *path); // = VN_setupFileLoadPath
int VN_elemdictWriteSetup(const char *path);
void VN_elemdictReadChannelSetup(const char *path);
int VN_elemdictWriteChannelSetup(const char *path);
void VN_elemdictReadParticleSetup(const char *path);
int VN_elemdictWriteParticleSetup(const char *path);
