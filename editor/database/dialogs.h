#pragma once

#include <stdint.h>

#include <vector>

enum VN_GrafType : int32_t;
struct __VN_Dialog;
struct VN_ChapIds;
struct VN_DbDir;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Textlist;
struct vn_Question;

// The database browser, in which the user goes through databases, their chapters and elements, and dialogs that show a
// list of texts

// Opens the browser and returns 1 if accepted. mode: VN_DbMode, its purpose; level: VN_DbLevel, where it starts.
// *lastLevel, *directory and *suffix, which can be null, get the place where the user ended.
int VN_dialogDatabases(VN_DbInfo *db, VN_ElemDict *dict, int *chapter, int mode, int level, int nbSuffixes,
                       const char *const *suffixes, int multiple, int canBeViewed, int *lastLevel,
                       char **directory, char **suffix);

void VN_dialogDbExchange(VN_DbInfo *db, VN_ElemDict *dict); // copies from one database to another

// The user chooses elements of a chapter; of lights, those with nodes of these types. Returns a new list, also when
// cancelled
VN_Textlist *vn_shaderSelectDatabaseElements(VN_DbInfo *db, VN_ElemDict *dict, int chapter,
                                             const std::vector<VN_GrafType> &lights, int *cancelled);

// Replaces *list by the rows of a chapter
void vn_dbListPrepareElementsList(VN_ElemDict *dict, VN_ElemList *chapter, int chapterId, int withParent,
                                  VN_Textlist **list, int flat);

// Shows the free megabytes and returns them; -1: unknown
float vn_dbMShowSpaceLeft(const char *path, __VN_Dialog *dialog, int item);

// Shows the typed names as they will be saved, since "night/lamp" isn't a lamp in a folder. To be called after each
// event of the dialog
void vn_showNamesAsSaved(__VN_Dialog *dialog, int prefixItem, int nameItem);

// To be called first by commands that need a database. True: *current is a database for scenes. If it wasn't one, it
// becomes the first in the list, or one that the user creates now
bool vn_dbProvideDatabase(VN_ElemDict *dict, VN_DbInfo **current);
// Lets the user choose a database. create 0: links an existing one. 1: the list of databases has changed
int VN_dialogSetDatabase(VN_ElemDict *dict, VN_DbDir *databases, VN_DbInfo **current, VN_ChapIds *chapters,
                         int create);

// Shows the scenes that use the first of the picked files, and returns a VN_DbMessage
int VN_dbMWhoUses(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list, VN_Textlist *picked, int unused = 0);

// Shows elements, below a sentence that names the chapter. sentence: VN_DBM_ALL_STILL_USED, VN_DBM_LIST_UNUSED or
// VN_DBM_LIST_USERS
void VN_dbMListElems(VN_ElemDict *dict, VN_ElemList *list, int sentence, const char *chapter,
                     const char *title);

// Asks for a name: frees both texts and replaces them by the user's. 0: cancelled, and both texts stay
int vn_dialogGetName(const char *title, char **prefix, char **name);

// Questions of the core (core/system/user.h) with a name to be typed, and notices with a list
int vn_askForName(const vn_Question &question);
int vn_showList(const vn_Question &notice);

// ---- Texts

// The lists still belong to the caller. `title` may be null
void VN_scrollingMsgBox(VN_Textlist *list, const char *label, const char *title);
void VN_scrollingMsgBoxId(VN_Textlist *list, int dialog, const char *label, const char *title);
int VN_dialogShowStatus(const char *path); // shows a text file; 1: it can't be opened
void vn_dialogShowMessages();              // shows the messages of this run, scrolled to the last ones
