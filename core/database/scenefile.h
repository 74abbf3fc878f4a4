#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_Camera;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_RelDict;
struct VN_Textlist;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct __VN_UDF;
struct kluster;
struct light;
struct wave_list_struct;

// 1 = all scene, element and setup files go through the open stream VN_pipe and none is opened or
// closed
extern int32_t VN_pipedFiles;
extern FILE *VN_pipe;
extern int32_t vn_saveOptNoMatTxt, vn_saveOptNoOldVer; // save options
extern const char VN_sp3Token[4], VN_sp6Token[7];      // 3 and 6 blanks

// name with version, without suffix; dict must be current
int VN_dbLoadScene(VN_ElemDict *dict, VN_DbInfo *db, const char *name);
int VN_dbLoadScenePIPE(VN_ElemDict *dict); // from VN_pipe

// reads elements with isNew 1
int VN_dbLoadElementsFromDict(VN_ElemDict *dict, VN_DbInfo *db, int wholeScene, int latestVersions);

// NEW result: 1 all written, 0 cancelled or failed
int VN_dbSaveScene(VN_DbInfo *db, VN_ElemDict *dict, int backup, int selectedOnly, const char *oldName,
                   int noNameCheck);
int VN_dbSaveScenePIPE(VN_ElemDict *dict, int selectedOnly); // to VN_pipe

// chapter -1 all; *ask starts as 1; 0 cancelled or failed
int VN_elemdictSaveElements(VN_ElemDict *dict, VN_DbInfo *db, int selectedOnly, int backup, int chapter,
                            int *ask);

// settles name and version, writes nothing; 0 cancelled
int VN_dbCheckWriteDescriptionFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *unused, __VN_Elem *scene,
                                   int noNameCheck, int *ask);

// 0 write error
int VN_dbWriteDescriptionFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, __VN_Elem *scene, int unused,
                              int selectedOnly);

// during a load only
__VN_Elem *VN_dbGetElemFromDscTokenId(VN_ElemDict *dict, int chapter, int scene, const char *token,
                                      int *index);

// default object, or the element is deleted
void VN_elemdictReplaceMissingElement(VN_DbInfo *unused, VN_ElemDict *dict, int chapter, __VN_Elem *elem,
                                      int index);
void VN_elemdictGetSaveOptions(int *noMatTxt, int *noOldVersions);
void VN_elemdictSetSaveOptions(int noMatTxt, int noOldVersions);

// Dialogs of a save: 1 save under the names now in the element, 0 cancelled. The user may choose another database:
// it is in VN_pDbiout afterwards.
int VN_dialogSaveScene(VN_ElemDict *dict, VN_DbInfo *db, __VN_Elem *scene, int *selectedOnly);
int VN_dialogSaveSelected(VN_ElemDict *dict, VN_DbInfo *db, int chapter); // 0 also when nothing is selected

// several: one of many, without prefix; 2 when the user stops them all
int VN_dialogSaveElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem, int several);
void VN_dialogSaveOptions();

// Offers to copy the pictures that the textures have outside the databases, and lets the textures show the copies.
// Fills the chapter PICTURES. 0 the user cancelled the save
int VN_dbCopyScenePictures(VN_ElemDict *dict, VN_DbInfo *db);

// loads the choice; chapter -1 from the chapter list; mode 1, 5, 9, 11, 12, 14
void VN_dialogGetFromDatabase(int chapter, int mode);
void VN_dialogSaveInDatabase(int wholeScene, int chapter); // (1, -1) scene, (0, chapter) selected elements
void VN_dialogInfoElemInDatabase();

// -1 both: nothing picked
void VN_dialogGetElemInDatabase(int chapter, int *pickedChapter, int *pickedIndex);
void VN_dialogDescrInfo(__VN_GrafNode *node); // null = the scene

// new list or null
VN_Textlist *VN_dialogSelectElements(int chapter, int point, int spot, int infinite, int sun,
                                     const char *names, int *confirmed);
void VN_edReplacePrecision(int down); // selected models by their other precision; a direction

// 1 chosen; *name new text, the old one not freed; path in the work names
int VN_dbGetElement(int chapter, char **name, const char *suffix, int level);

// 1 save, 0 cancel, 2 stop all: test for 1; *name heap text, replaced
int VN_dbSaveElement(int chapter, char **name, const char *suffix, int several);

// new texts in THIS order (24, 01: directory first)
int VN_dbGetFiles(int chapter, int nbSuffixes, const char *const *suffixes, int multiple, int item11,
                  int level, int mode, char **name, char **directory, char **suffix);

// likewise; outs null when not chosen
int VN_dbSaveFile(int chapter, int nbSuffixes, const char *const *suffixes, int *level, int keepDb, int mode,
                  char **name, char **directory, char **suffix);

// here and below path without suffix unless said; new object or null
__VN_Model *VN_elemdictReadModel(const char *path);
int VN_elemdictWriteModel(const char *path, __VN_Model *model);
int VN_elemdictReadShape(const char *path, __VN_Model *model); // keys go into the model
int VN_elemdictWriteShape(const char *path, __VN_Model *model);
int VN_elemdictReadClusters(const char *path, __VN_Model *model); // likewise
int VN_elemdictWriteClusters(const char *path, __VN_Model *model, kluster *cluster);
__VN_Material *VN_elemdictReadMaterial(const char *path);
int VN_elemdictWriteMaterial(const char *path, __VN_Material *material);
__VN_LclMap *VN_elemdictReadTexture2D(const char *path);
int VN_elemdictWriteTexture2D(const char *path, __VN_LclMap *texture);
light *VN_elemdictReadLight(const char *path); // path WITH suffix from here on
int VN_elemdictWriteLight(const char *path, light *lig);
int VN_elemdictWriteCamera(const char *path, VN_Camera *camera);
int VN_elemdictReadLattice(const char *path, int branch, __VN_Model *model); // into the model
int VN_elemdictWriteLattice(const char *path, int branch, __VN_Model *model);
__VN_UDF *VN_elemdictReadShader(const char *path, const char *name, int chapter);
int VN_elemdictWriteShader(const char *path, __VN_UDF *shader, int chapter);
wave_list_struct *VN_elemdictReadWave(const char *path);
int VN_elemdictWriteWave(const char *path, wave_list_struct *wave);

// into the loaded EXPRESSIONS elements; always 0
int VN_elemdictReadExpressions(VN_ElemDict *dict, const char *path);
int VN_elemdictWriteExpressions(const char *path, VN_ElemDict *dict); // path first
void VN_elemdictReadChannelSetup(const char *path);
int VN_elemdictWriteChannelSetup(const char *path); // the writer's result
int VN_elemdictWriteSetup(const char *path);        // likewise
void VN_elemdictReadParticleSetup(const char *path);
int VN_elemdictWriteParticleSetup(const char *path);

// fills and returns the thread's current camera, no new one; null: not opened
VN_Camera *VN_elemdictReadCamera(const char *path);

// name without ".t3D"; new, in no dictionary; null on failure
__VN_Texture3D *VN_elemdictReadTexture3D(const char *name);
int VN_elemdictWriteTexture3D(const char *name, __VN_Texture3D *texture);
int VN_elemdictReadSetup(const char *path); // = VN_setupFileLoadPath
