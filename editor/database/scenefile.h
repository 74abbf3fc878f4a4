#pragma once

#include <stdint.h>

#include <memory>
#include <vector>

enum VN_GrafType : int32_t;
class LockWhenWriting;
struct __VN_Elem;
struct __VN_GrafNode;
struct vn_AskedName;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_Textlist;

// Commands that load scenes and elements from databases and save them there, with their dialogs

// ---- Loading

// Adds what the user chooses to the scene. chapter -1: the user also chooses the chapter. mode: VN_DbMode
void VN_dialogGetFromDatabase(int chapter, int mode);
int VN_modelRead(); // reads all model files that the user picks, from any folder; returns 1

// Lets the user choose models or lights by their names. `lights`: the types of nodes whose lights are listed. Returns a
// new list, or null
VN_Textlist *VN_dialogSelectElements(int chapter, const std::vector<VN_GrafType> &lights, const char *names,
                                     int *confirmed);

// ---- Saving

void VN_dialogSaveInDatabase(int wholeScene, int chapter); // (1, -1) scene, (0, chapter) selected elements
void VN_dialogSaveOptions();

// Dialogs before a save. Return 1 if the user saves, with the names stored in the element; 0: cancelled. The user can
// choose another database, which is in VN_pDbiout afterwards.
int VN_dialogAskSaveScene(VN_ElemDict *dict, VN_DbInfo *db, __VN_Elem *scene, int *selectedOnly);
int VN_dialogAskSaveSelected(VN_ElemDict *dict, VN_DbInfo *db, int chapter); // 0 also if none is selected
// several true: the element is one of several; the dialog returns 2 to cancel them all
int vn_dialogAskSaveAnywhere(VN_ElemDict *dict, int chapter, __VN_Elem *elem, bool several);

// In the middle of a save, so the user can't choose another database. The second function only asks: false: cancelled
int VN_dialogSaveElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem, int several);
bool vn_dialogAskSaveName(const char *title, vn_AskedName *name);

// ---- Information on the scene

void VN_dialogInfoElemInDatabase();
void VN_dialogDescrInfo(__VN_GrafNode *node); // of an object; null: of the scene

// The user picks an element. chapter -1: from any chapter, starting with models. *pickedChapter, *pickedIndex: -1 if
// cancelled
void VN_dialogGetElemInDatabase(int chapter, int *pickedChapter, int *pickedIndex);
extern int32_t vn_selected_chapid, vn_selected_elemid; // = -1; the browser stores the picked element here

// ---- Files that other modules read or write. Return 1 if a file was chosen: its path is in VN_dBWorkFname. Texts are
// ---- returned as copies, null if nothing was chosen. mode: VN_DbMode, or -1 for the one that suits the chapter

// Asks for a file to read; *name: replaced if chosen
int VN_dbGetElement(int chapter, char **name, const char *suffix, int level);
// Asks for files to read
int VN_dbGetFiles(int chapter, int nbSuffixes, const char *const *suffixes, int multiple, int canBeViewed,
                  int level, int mode, char **name, char **directory, char **suffix);

// Asks where to save, and replaces *name. Returns 1: save, 0: cancelled, 2: cancel all. lock: prevents that others take
// the same version until the caller has written the file
int VN_dbSaveElement(int chapter, char **name, const char *suffix, int several,
                     std::shared_ptr<LockWhenWriting> *lock = nullptr);
// Asks where to write a file, and saves nothing
int VN_dbSaveFile(int chapter, int nbSuffixes, const char *const *suffixes, int *level, int keepDb, int mode,
                  char **name, char **directory, char **suffix);
