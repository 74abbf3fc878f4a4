#pragma once

#include <stdint.h>

#include <vector>

enum VN_GrafType : int32_t;
struct __VN_Dialog;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Textlist;

// The database browser, in which the user goes through databases, their chapters and elements, and dialogs that show a
// list of texts

// Opens the browser and returns 1 if accepted. mode: VN_DbMode, its purpose; level: VN_DbLevel, where it starts.
// *lastLevel,
// *directory and *suffix, which can be null, get the place where the user ended.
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

// ---- Texts

// `title` may be null
void VN_scrollingMsgBoxId(VN_Textlist *list, int dialog, const char *label, const char *title);
int VN_dialogShowStatus(const char *path); // shows a text file; 1: it can't be opened
void vn_dialogShowMessages();              // shows the messages of this run, scrolled to the last ones
