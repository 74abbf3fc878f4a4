#pragma once

#include <stddef.h>
#include <stdint.h>

struct __VN_Dialog;
struct __VN_Elem;
struct VN_DbChap;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Textlist;

// file name of an element, taken apart. VN_dbListNodeAllocate, VN_dbListNodeFree
struct VN_DbListNode {
    char *origin; // borrowed: path of the database it came from; null when that is removed
    char *found;  // entry under which a scene names it
    // = ""; relative, ends in "/"; outside the database when it begins with "/", "~" or "$"; for a
    // PICTURES element of a scene the whole path without ".pic"
    char *subdir;
    char *extra;
    char *prefix; // null or "" none
    char *name;
    char *vers; // = "1"
    char *prec; // = "0"
    int64_t time;
    char *fullName;    // prefix-name.vers-prec; rebuilt with VN_dbFormatFullName after each change
    int32_t shown;     // of the browser
    int32_t collapsed; // of the browser
    int32_t mode;      // file's mode bits: 0x80 owner may write, 0x100 read, 0xF000 = 0x4000 directory
    int64_t size;
    int32_t slot; // = -1; private: place of the element that holds it
};

constexpr size_t vn_dbNameLimit = 99; // characters of a name, and of a prefix

// path last built or chosen, without and with suffix; written by nearly every database operation
// and dialog: copy at once. Write them bounded
extern char VN_dBWorkFname[1024], VN_dBWorkFnameExt[1024];
extern int32_t VN_dbtStandalone;                       // database tools ask nothing
extern char vn_dbMLine[1024], vn_dbMText[512];         // line and message buffer of the database manager

VN_DbListNode *VN_dbListNodeAllocate(); // stamped now, version 1-0

// The same with names, which are copied; prefix null or "" none. The name may need characters replaced
VN_DbListNode *vn_dbListNodeNamed(const char *prefix, const char *name);
void vn_dbListNodeSetName(VN_DbListNode *node, const char *name); // with its full name; null does nothing
void VN_dbListNodeFree(VN_DbListNode *node);                      // null is fine
void VN_dbListNodeCopyInfo(VN_DbListNode *source, VN_DbListNode *node); // rebuilds fullName; source first

// new node from a file name; extra may be null
VN_DbListNode *VN_dbScnGetListNode(const char *file, const char *extra, int cutSuffix);

// five buffers of 1024
void dbfilenameExpand(const char *file, char *prefix, char *name, char *vers, char *prec, char *suffix);
char *VN_dbFormatFullName(VN_DbListNode *node); // also frees node->fullName: assign the result to it

// prefix null or "" = name alone
void VN_dbFormatPrefixName(char *out, const char *prefix, const char *name);
void VN_dbfilenameSetPrefix(char *out, VN_DbListNode *node); // makes the node's names safe first

// heap text, changed in place and returned; an empty one is freed: null
char *VN_dbnameCheckValidity(char *name, int isPrefix);
int VN_dbCheckVersionString(const char *text, int *major, int *minor); // 1 exactly "3-0"
int VN_dbfilenameChangePrecision(__VN_Elem *elem, int down);  // a DIRECTION, no precision; 0 at the lowest
void VN_dbfilenameSetPrjName(char *out, VN_DbListNode *node); // the names as they are
const char *VN_dbfilenameRemovePath(const char *path);        // last component, as a rule in path itself

// points into path, or fallback without "/"
const char *VN_dbfileGetNameFromPath(const char *path, const char *fallback);
char *VN_dbfilenameAddSuffix(const char *name, const char *suffix); // not added twice from four letters on
void VN_dbPathExpandShortCuts(const char *path, char *out);         // $NAME, ~ and ..
int VN_dbPathExpandEnvVars(const char *path, char *out);            // 1 when there was a variable
int VN_dbPathExpandUserString(const char *path, char *out);         // 0 no "~", out untouched
void VN_dbPathSimplify(char *path);                                 // takes ".." out

int VN_dbCheckFileExistence(const char *path);    // 1 readable
int VN_dbGetFileAccess(const char *path);         // mode bits 0 to 0xFFFF, never negative; 0 no status
void VN_dbFileAccessDump(int mode);               // the bits, on standard output
int VN_dbSetFileLock(const char *path, int lock); // takes write permission away, 0 gives it back

// 1 done; copy 0 moves. A directory as dest takes the file under its name; a locked one is never overwritten.
// checkWrite refuses to move a locked source
int VN_dbFileMove(const char *source, const char *dest, int copy, int remote, int checkWrite);

// of the element files "car-wheel.3-0.hrc": their "car-wheel.icn"; 1 also when there is none
int VN_dbFileMoveIcon(const char *source, const char *dest, int copy, int remote);

// what is listed: 1 removed, 0 failed, -1 locked. allFrames: with the other frames for which its row stands
int VN_dbfileDelete(VN_DbInfo *db, VN_ElemList *list, __VN_Elem *elem, int addSuffix, int allFrames);

// 1 found, and replaced when a replacement is given; whole: a text that ends there
int VN_dbfileSeekEditString(const char *path, const char *text, const char *replacement, int whole);

// the first absolute path in a file, until the next call; or null
const char *VN_dbfileSeekPath(const char *path);

// args without the program, then null; no shell reads them. Exit status, -1 not started; background: 0 at once
int VN_dbSystemCommand(const char *program, const char *const *args, int background);

// full name; hand in the name WITHOUT suffix
char *VN_dbfileFindLatestVersion(VN_DbInfo *db, const char *name);

// highest, -1 none; a node, not its address
int VN_dbfileFindElemLatestVersion(VN_DbInfo *db, VN_DbListNode *node, int update, int *lowest, int *count);

char *VN_dbGetLatestScene(VN_DbInfo *db); // full name of the one last modified, heap text, or null

// highest version with its precision, below 0 none
int vn_dbfileFindSubstitutionFile(VN_DbInfo *db, __VN_Elem *elem);

// path in the work names; *subdir of the list, or null; retry 0
int VN_dbFileFindInChapter(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list, int chapter, __VN_Elem *elem,
                           const char **subdir, int retry);

// the current chapter directory into the dictionary's chapter; parse also cuts the suffix of the full names
void VN_dbChapterListElements(VN_DbInfo *db, VN_ElemDict *dict, const char *suffix, int chapter, int parse,
                              int recurse);
void VN_dbListScenes(VN_DbInfo *db, VN_ElemList *list, int cutSuffix); // all scene files of a database
int VN_dbChapterGetNbFiles(VN_DbInfo *db, VN_DbChap *chapter); // and directories; changes the current chapter
int VN_dbChapterGetSubDirs(VN_DbInfo *db, VN_ElemList *list, int recurse); // fills list->subDirs; count

// directory ends in "/"; 3 suffix, 4 executable, 5 program
void VN_dbDirectoryListElements(const char *directory, VN_ElemList *list, const char *suffix, int mode);

// Scenes that name an element. They are listed into `scenes`: hierLevel 0 uses it, under the name in
// listNode->found, 1 doesn't. exact 0 compares names without versions
int VN_dbfileCheckElement(VN_DbInfo *db, VN_ElemList *list, VN_ElemList *scenes, const char *elemName,
                          int exact, int progress);

// clears workFlag of the selected elements that some scene names; of all when a scene can't be read
int VN_dbfileCheckElements(VN_DbInfo *db, VN_ElemList *list, VN_ElemList *scenes, int progress);

// clears workFlag of elements of all chapters that some scene names; the dictionary's own scenes don't count
int VN_dbfileCheckDictElements(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *scenes, int progress);

// new list, the caller's; 0 not opened, *lines untouched
int VN_dbfileGetContents(const char *path, int stopAtEnd, VN_Textlist **lines);

// dialog null = status line; texts may be null
void VN_dbMMessage(int code, int item, __VN_Dialog *dialog, const char *first, const char *second);

// button from 0; the harmless one when the box cannot open, never -1
int VN_dbMRequest2(int code, int number1, int number2, int unused);
void vn_dbMRequest(int code, int number1, int number2, const char *text); // one button
void VN_dbMGetInputLine(char *line, int capacity);                        // from standard input, cut to fit

// lists the files into the chapter
void VN_dbMElemHeadersGet(VN_DbInfo *db, VN_ElemDict *dict, int chapter, int recurse);

// path without and with suffix
void vn_dbMElemBuildName(VN_DbInfo *db, VN_ElemList *list, int chapter, __VN_Elem *elem, char *name,
                         char *nameExt);

// scenes that use some; leaves `workFlag` and `selected` 1 on unused ones only
int VN_dbMFlagUnused(VN_DbInfo *db, VN_ElemList *list, int progress);

// VN_DbMessage
int VN_dbMWhoUses(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list, VN_Textlist *picked, int unused);

// lists that one file, reads no description; 0 not found
int VN_dbMBuildElemDictFromName(const char *name, VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list,
                                int chapter, int trySuffix);
VN_Textlist *VN_dbMBuildTextlistFromName(const char *name); // new, one selected entry

// They answer with a VN_DbMessage (core/database/dbdir/manager_messages.h). Records come as source, destination.
int VN_dbMFilesDelete(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list, int chapter, VN_Textlist *picked,
                      int sceneOnly);
int VN_dbMFilesMove(VN_DbInfo *src, VN_DbInfo *dst, VN_ElemDict *sd, VN_ElemDict *dd, VN_ElemList *sl,
                    VN_ElemList *dl, int sc, int dc, VN_Textlist *picked, int copy, int remote, int ask,
                    int keep, int rename, const char *name);
int VN_dbMSceneFilesMoveDel(VN_DbInfo *, VN_DbInfo *, VN_ElemDict *, VN_ElemDict *, VN_ElemList *,
                            VN_ElemList *, VN_Textlist *, int copy, int del, int pics, int scn, int remote,
                            int ask, int force, int rename, const char *name);

// 0 ASCII already; changes path
int VN_dbMFileBinary2Ascii(int chapter, char *path, char *converted, char *temporary, const char **converter);
