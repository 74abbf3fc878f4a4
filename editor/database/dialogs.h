#pragma once

#include <stdint.h>

#include <vector>

enum VN_GrafType : int32_t;
struct __VN_Dialog;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Textlist;

// The database browser, in which the user walks through databases, their chapters and elements, and boxes that show a list
// of texts.

// 1 accepted. mode: VN_DbMode, what the browser is opened for; level: VN_DbLevel, where it begins. *lastLevel, *directory and
// *suffix, which may be null, tell where the user ended.
int VN_dialogDatabases(VN_DbInfo *db, VN_ElemDict *dict, int *chapter, int mode, int level, int nbSuffixes,
                       const char *const *suffixes, int multiple, int canBeViewed, int *lastLevel,
                       char **directory, char **suffix);

void VN_dialogDbExchange(VN_DbInfo *db, VN_ElemDict *dict); // copies from one database to another

// Of a chapter; of lights, those that nodes of these types show. New, also when cancelled
VN_Textlist *vn_shaderSelectDatabaseElements(VN_DbInfo *db, VN_ElemDict *dict, int chapter,
                                             const std::vector<VN_GrafType> &lights, int *cancelled);

// The rows of a chapter, which replace *list
void vn_dbListPrepareElementsList(VN_ElemDict *dict, VN_ElemList *chapter, int chapterId, int withParent,
                                  VN_Textlist **list, int flat);

float vn_dbMShowSpaceLeft(const char *path, __VN_Dialog *dialog,
                          int item); // free megabytes, also shown; -1 unknown

// While the user types, the names stand there as those of files will be: "night/lamp" is no lamp in a folder. After each
// event of the dialog
void vn_showNamesAsSaved(__VN_Dialog *dialog, int prefixItem, int nameItem);

// ---- Texts

void VN_scrollingMsgBoxId(VN_Textlist *list, int dialog, const char *label,
                          const char *title); // title may be null
int VN_dialogShowStatus(const char *path);    // the lines of a text file; 0 shown, 1 it can't be opened
void vn_dialogShowMessages();                 // of this run, the last ones in view
