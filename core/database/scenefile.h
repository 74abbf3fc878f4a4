#pragma once

#include <stdint.h>
#include <stdio.h>

#include <functional>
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
struct vn_AskedName;
struct wave_list_struct;

// ---- Scenes

// 1: all scene, element and setup files are read from or written to the open stream VN_pipe, and no file is
// opened or closed
extern int32_t VN_pipedFiles;
extern FILE *VN_pipe;
extern const char VN_sp3Token[4], VN_sp6Token[7]; // three and six blanks

// `name` contains the version but no suffix, and may begin with a folder below SCENES. dict must be the current one
int VN_dbLoadScene(VN_ElemDict *dict, VN_DbInfo *db, const char *name);
int VN_dbLoadScenePIPE(VN_ElemDict *dict); // reads from VN_pipe

// Reads the objects of elements that are VN_ELEM_LOADING. Throws std::bad_alloc if memory runs out; what was read stays
int VN_dbLoadElementsFromDict(VN_ElemDict *dict, VN_DbInfo *db, int wholeScene, int latestVersions);
bool vn_isLoading(); // until the scene is ready to be evaluated; no other load may start meanwhile

// Writes the elements that have changed, then the description. 1: everything is on disk. 0: cancelled or failed, and
// the former scene still exists with all its files. backup: writes every element, and the scene still counts as
// unsaved. oldName: the scene's name before the user changed it, or null. selectedOnly: writes a scene of the selected
// objects and what belongs to them; the open scene keeps its names, and still counts as unsaved. noNameCheck: the
// scene keeps its name and version
int VN_dbSaveScene(VN_DbInfo *db, VN_ElemDict *dict, int backup, int selectedOnly, const char *oldName,
                   int noNameCheck);
int VN_dbSaveScenePIPE(VN_ElemDict *dict, int selectedOnly); // writes to VN_pipe

// chapter -1: all. *ask must be 1 at first. 0: cancelled or failed. Asks the user before anything is written
int VN_elemdictSaveElements(VN_ElemDict *dict, VN_DbInfo *db, int selectedOnly, int backup, int chapter,
                            int *ask);

void vn_tellSaveFailure(int reason); // `reason` is an errno; VN_dBWorkFnameExt has the path

// ---- The description of a scene (description.h explains its format)

// Writes the description into SCENES under the element's name. 0: not written; an older file of that name and all marks
// stay as they were. If it returns 1, the scene's element is neither new nor dirty any more, and no element is
// selected. selectedOnly: only elements in hierarchies whose root is selected
int VN_dbWriteDescriptionFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, __VN_Elem *scene, int unused,
                              int selectedOnly);

// Prints elements and relations in readable form on standard output; chapter -1: all
void VN_dbDescriptionFileDump(VN_ElemDict *dict, VN_RelDict *rd, int chapter, int withRelations,
                              int selectedOnly);

// Whether the file has all its sections. A file that was cut by a full disk or a lost connection would otherwise be
// read as a smaller scene
bool VN_dbDescriptionIsWhole(const char *path);

// Reads the descriptions of all scenes that a load has added (isNew VN_ELEM_LOADING, workFlag 0), and adds their
// elements and relations, but no objects. 0: a description can't be read to its end; those after it aren't read
int VN_elemdictExpandDescriptions(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd);

// Does the same for one element of SCENES. db null: reads the file in VN_dBWorkFnameExt. depth must be 0
int VN_elemdictExpandDscFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, int scene, __VN_Elem *elem,
                             int depth);

// The element for a word of a description, in the scene with that index. Null, and index -1: no such element. Works
// only during a load
__VN_Elem *VN_dbGetElemFromDscTokenId(VN_ElemDict *dict, int chapter, int scene, const char *token,
                                      int *index);

// Switches loaded elements to their latest versions in the database; returns how many changed. chapter -1: all
int VN_elemdictGetLatestVersions(VN_DbInfo *db, VN_ElemDict *dict, int chapter);

// Called by a load if an element's file, named in VN_dBWorkFnameExt, is missing or can't be read. The element gets a
// default object or is removed from the scene. Does nothing if the element has an object
void VN_elemdictReplaceMissingElement(VN_DbInfo *db, VN_ElemDict *dict, int chapter, __VN_Elem *elem,
                                      int index);

// ---- What a save writes, and under which names

// 1: a save omits materials and textures that no animation needs; a save KEEPS old versions of elements
extern int32_t vn_saveOptNoMatTxt, vn_saveOptNoOldVer;
void VN_elemdictGetSaveOptions(int *noMatTxt, int *keepOldVersions);
void VN_elemdictSetSaveOptions(int noMatTxt, int keepOldVersions);

// True: the chapter holds files that a scene has only one of, with the scene's name: its expressions or a setup. Such a
// file is written by each save, and its element has no object
bool vn_isFileOfScene(int chapter);

// 1: a save omits the element. deep: the question is about the element itself, not about one that uses it
int vn_elemCheckRestrictedSave(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int deep);

enum VN_SaveAnswer : int32_t {
    VN_SAVE_ELEMENT = 1,
    VN_SAVE_CANCEL = 3, // cancels the whole save
    VN_SAVE_SKIP,       // skips this element
    VN_SAVE_SKIP_ALL    // skips this element and all others with the same question
};

// Gives the element the version with which it will be saved. The user may be asked, and may change the name. *ask is 1
// until the user wants no more questions during this save. The next function does the same for a description, without
// writing it; 0: cancelled.
//
// superfluous may be null. It gets the files of old versions: pass them to VN_dbfileRemoveVersions (file_versions.h)
// once the new file is on disk. `files` may be null; it saves a search of the directory for each element
VN_SaveAnswer VN_dbFindSaveName(VN_ElemDict *dict, VN_ElemList *list, int chapter, __VN_Elem *elem,
                                VN_DbInfo *db, int *ask, int renameHierarchy, const FileVersions *files,
                                std::vector<std::string> *superfluous);
// Finds the version under which the scene will be saved, but doesn't save it. 0: cancelled
int VN_dbCheckWriteDescriptionFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *unused, __VN_Elem *scene,
                                   int noNameCheck, int *ask,
                                   std::vector<std::string> *superfluous = nullptr);

// Lets the user change the name of an element that is to be saved. `ask` opens the dialog: if it returns 1, the element
// gets the new name, with its animation, lattices and all else that is named after it. Returns the result of `ask`
int vn_askForSaveName(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem,
                      const std::function<int(const char *title, vn_AskedName *name)> &ask);

// ---- Pictures

// Before a save, the first function fills the chapter PICTURES with one element for each file of VN_globalMapListBuild.
// Afterwards the second one restores the elements that renders need, one for each map
void vn_dbListPictures(VN_ElemDict *dict);
void vn_dbUnlistPictures(VN_ElemDict *dict);

// Offers to copy pictures from outside the databases, and makes the textures use the copies. Also fills the chapter
// PICTURES. 0: the user cancelled the save. selectedOnly: only pictures in a scene of the selected objects
int VN_dbCopyScenePictures(VN_ElemDict *dict, VN_DbInfo *db, int selectedOnly);

// Replaces the selected models by their files of the next precision in VN_pDbiin; down 1: of the previous one
void VN_edReplacePrecision(int down);

// ---- The files of single elements. Readers return a new object, or null. Writers return 1, or 0 if the file is
// incomplete; then an older file stays. Readers of shapes, clusters and lattices read into the model

// The next two write what the records contain, so a vn_WithUsersValues has to exist.

// Writes an element into the database's current chapter, in the format of its own chapter. Also returns 1 if there is
// nothing to write
int vn_elemdictSaveElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem);

// Writes an element to any path, given without suffix. -1: elements of this chapter have no such files
int vn_elemdictWriteElement(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *path);

// The model that has an element of SHAPES (VN_REL_SHAPE_ANIMATION), CLUSTERS (VN_REL_MODEL_CLUSTER) or LATTICES
// (VN_REL_NODE_LATTICE, VN_REL_BRANCH_LATTICE), or null
__VN_Model *vn_elemdictOwnerModel(VN_ElemDict *dict, __VN_Elem *elem, int relation);

// `path` has no suffix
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

VN_Camera *VN_elemdictReadCamera(const char *path); // reads into the thread's current camera
int VN_elemdictWriteCamera(const char *path, VN_Camera *camera);
light *VN_elemdictReadLight(const char *path);
int VN_elemdictWriteLight(const char *path, light *lig);
int VN_elemdictReadLattice(const char *path, int branch, __VN_Model *model);
int VN_elemdictWriteLattice(const char *path, int branch, __VN_Model *model);
__VN_UDF *VN_elemdictReadShader(const char *path, const char *name, int chapter);
int VN_elemdictWriteShader(const char *path, __VN_UDF *shader, int chapter);
wave_list_struct *VN_elemdictReadWave(const char *path);
int VN_elemdictWriteWave(const char *path, wave_list_struct *wave);

// All expressions of a scene are in one file. They are read into the elements that the load has added. Always returns 0
int VN_elemdictReadExpressions(VN_ElemDict *dict, const char *path);
int VN_elemdictWriteExpressions(const char *path, VN_ElemDict *dict); // mind that path comes first

int VN_elemdictReadSetup(const char *path); // = VN_setupFileLoadPath
int VN_elemdictWriteSetup(const char *path);
void VN_elemdictReadChannelSetup(const char *path);
int VN_elemdictWriteChannelSetup(const char *path);
void VN_elemdictReadParticleSetup(const char *path);
int VN_elemdictWriteParticleSetup(const char *path);
