#pragma once

#include <stdint.h>

struct __VN_Elem;
struct __VN_GrafNode;
struct VN_DbInfo;
struct VN_ElemDict;

// Dialogs of a save: 1 save under the names now in the element, 0 cancelled. The user may choose another database:
// it is in VN_pDbiout afterwards.
int VN_dialogSaveScene(VN_ElemDict *dict, VN_DbInfo *db, __VN_Elem *scene, int *selectedOnly);
int VN_dialogSaveSelected(VN_ElemDict *dict, VN_DbInfo *db, int chapter); // 0 also when nothing is selected
void VN_dialogSaveOptions();

// loads the choice; chapter -1 from the chapter list; mode: VN_DbMode (editor/db_dialog/rows.h)
void VN_dialogGetFromDatabase(int chapter, int mode);
void VN_dialogSaveInDatabase(int wholeScene, int chapter); // (1, -1) scene, (0, chapter) selected elements
void VN_dialogInfoElemInDatabase();

// chapter -1: any, models first; -1 both: nothing picked
void VN_dialogGetElemInDatabase(int chapter, int *pickedChapter, int *pickedIndex);
void VN_dialogDescrInfo(__VN_GrafNode *node); // null = the scene

// 1 chosen; *name new text, the old one not freed; path in the work names
int VN_dbGetElement(int chapter, char **name, const char *suffix, int level);

// 1 save, 0 cancel, 2 stop all: test for 1; *name heap text, replaced
int VN_dbSaveElement(int chapter, char **name, const char *suffix, int several);

// new texts; mind their order
int VN_dbGetFiles(int chapter, int nbSuffixes, const char *const *suffixes, int multiple, int item11,
                  int level, int mode, char **name, char **directory, char **suffix);

// new texts, null when not chosen; mind their order
int VN_dbSaveFile(int chapter, int nbSuffixes, const char *const *suffixes, int *level, int keepDb, int mode,
                  char **name, char **directory, char **suffix);

extern int32_t vn_selected_chapid, vn_selected_elemid; // = -1; pick of browse mode 15
