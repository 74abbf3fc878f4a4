#pragma once

#include <stdint.h>

#include <memory>

class LockWhenWriting;
struct __VN_Elem;
struct __VN_GrafNode;
struct VN_DbInfo;
struct VN_ElemDict;

// Commands that load scenes and elements from databases or save them there, and the questions that they ask.

// ---- Loading

// The user's choice joins the scene. chapter -1: he chooses that, too. mode: VN_DbMode
void VN_dialogGetFromDatabase(int chapter, int mode);
int VN_modelRead(); // each model of the files that the user picks anywhere; always 1

// ---- Saving

void VN_dialogSaveInDatabase(int wholeScene, int chapter); // (1, -1) scene, (0, chapter) selected elements
void VN_dialogSaveOptions();

// Before a save: 1 under the names that now stand in the element, 0 cancelled. The user may choose another database, which
// is in VN_pDbiout afterwards
int VN_dialogSaveScene(VN_ElemDict *dict, VN_DbInfo *db, __VN_Elem *scene, int *selectedOnly);
int VN_dialogSaveSelected(VN_ElemDict *dict, VN_DbInfo *db, int chapter); // 0 also when nothing is selected
int vn_dialogSaveElementAnywhere(VN_ElemDict *dict, int chapter, __VN_Elem *elem,
                                 int several); // 2: stop them all

// ---- What the scene consists of

void VN_dialogInfoElemInDatabase();
void VN_dialogDescrInfo(__VN_GrafNode *node); // of an object; null = the scene

// The user picks an element. chapter -1: any, models first; both -1: nothing picked
void VN_dialogGetElemInDatabase(int chapter, int *pickedChapter, int *pickedIndex);
extern int32_t vn_selected_chapid, vn_selected_elemid; // = -1; where the browser leaves them

// ---- Files that other modules read or write. 1 chosen: the path stands in the work names. Texts that come back are new, null
// ---- when nothing was chosen

int VN_dbGetElement(int chapter, char **name, const char *suffix, int level); // leaves the former name to the caller
int VN_dbGetFiles(int chapter, int nbSuffixes, const char *const *suffixes, int multiple, int canBeViewed,
                  int level, int mode, char **name, char **directory, char **suffix);

// The name is replaced. 1 save, 0 cancel, 2 stop all. lock: keeps others from taking the same version until the caller has written
// his file
int VN_dbSaveElement(int chapter, char **name, const char *suffix, int several,
                     std::shared_ptr<LockWhenWriting> *lock = nullptr);
int VN_dbSaveFile(int chapter, int nbSuffixes, const char *const *suffixes, int *level, int keepDb, int mode,
                  char **name, char **directory, char **suffix);
