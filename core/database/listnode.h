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

// The file name of an element, in parts. Use VN_dbListNodeAllocate and VN_dbListNodeFree
struct VN_DbListNode {
    char *origin;     // path of the database it came from, not owned; null once that database is removed
    char *listedName; // the name under which a scene lists the element
    // = ""; relative to the chapter and ends in "/"; outside of the database if it begins with "/", "~" or "$". For
    // PICTURES elements of a scene it is the whole path without ".pic"
    char *subdir;
    char *extra;  // alias of the element in the scene's description, or null
    char *prefix; // null or "": no prefix
    char *name;
    char *vers; // = "1"
    char *prec; // = "0"
    int64_t time;
    char *fullName;    // prefix-name.vers-prec; call VN_dbFormatFullName after each change of a part
    int32_t shown;     // used by the browser
    int32_t collapsed; // used by the browser
    int32_t mode;      // the file's mode, as stat() returns it
    int64_t size;
    int32_t slot; // = -1; private: slot of the element that owns the node
};

constexpr size_t vn_dbNameLimit = 99; // longest name, and longest prefix, in characters

// The path that was last built or chosen, without and with suffix. Nearly every database operation and dialog
// overwrites them, so copy them at once. When writing them, mind their size
extern char VN_dBWorkFname[1024], VN_dBWorkFnameExt[1024];
extern int32_t VN_dbtStandalone;               // 1: database tools, which ask the user nothing
extern char vn_dbMLine[1024], vn_dbMText[512]; // line and message buffer of the database manager

VN_DbListNode *VN_dbListNodeAllocate(); // has the current time and version 1-0

// Like VN_dbListNodeAllocate, but with names, which are copied. prefix null or "": none. Characters that file names
// can't have are replaced
VN_DbListNode *vn_dbListNodeNamed(const char *prefix, const char *name);
void vn_dbListNodeSetName(VN_DbListNode *node, const char *name); // and the full name; null: does nothing
void VN_dbListNodeFree(VN_DbListNode *node);                      // `node` may be null
void VN_dbListNodeCopyInfo(VN_DbListNode *source, VN_DbListNode *node); // source first; updates fullName

// A new node from the name of a file; extra may be null
VN_DbListNode *VN_dbScnGetListNode(const char *file, const char *extra, int cutSuffix);

// Splits a file name into parts; each is a buffer of 1024 bytes
void dbfilenameExpand(const char *file, char *prefix, char *name, char *vers, char *prec, char *suffix);
char *VN_dbFormatFullName(VN_DbListNode *node); // also frees node->fullName, so assign the result to it

// prefix null or "": only the name
void VN_dbFormatPrefixName(char *out, const char *prefix, const char *name);
// Writes "prefix-name" to `out`. Characters that aren't allowed are replaced, in the node too
void VN_dbfilenameSetPrefix(char *out, VN_DbListNode *node);

// Changes the name in place and returns it. It must be on the heap: an empty name is freed, and null is returned
char *VN_dbnameCheckValidity(char *name, int isPrefix);
int VN_dbCheckVersionString(const char *text, int *major, int *minor); // 1: exactly two numbers, as in "3-0"
int VN_dbfilenameChangePrecision(
    __VN_Elem *elem,
    int down); // down 1: to the next lower number, else to the next higher one; returns 0 below 0
void VN_dbfilenameSetPrjName(char *out, VN_DbListNode *node); // leaves the node's names unchanged
const char *VN_dbfilenameRemovePath(const char *path);        // last component, usually within `path`

// Returns a pointer into path, or `fallback` if path contains no "/"
const char *VN_dbfileGetNameFromPath(const char *path, const char *fallback);

// Joins both with a "."; a suffix of four or more letters isn't added twice
char *VN_dbfilenameAddSuffix(const char *name, const char *suffix);
void VN_dbPathExpandShortCuts(const char *path, char *out); // expands $NAME, ~ and ..
int VN_dbPathExpandEnvVars(const char *path, char *out);    // 1: the path had a variable
int VN_dbPathExpandUserString(const char *path, char *out); // 0: no "~", and `out` isn't written
void VN_dbPathSimplify(char *path);                         // resolves ".."

int VN_dbCheckFileExistence(const char *path);    // 1: readable
int VN_dbGetFileAccess(const char *path);         // mode bits, 0 to 0xFFFF; 0: the file can't be examined
void VN_dbFileAccessDump(int mode);               // prints the mode bits on standard output
int VN_dbSetFileLock(const char *path, int lock); // 1: removes write permission, 0: restores it

// Moves or copies a file; 1: done. If dest is a directory, the file keeps its name there. Locked files are never
// overwritten. checkWrite: a locked source isn't moved. remote: a path may be on another machine, "host:path"; only
// copies can be
int VN_dbFileMove(const char *source, const char *dest, int copy, int remote, int checkWrite);

// Moves or copies the icon that belongs to an element's files: "car-wheel.icn" for "car-wheel.3-0.hrc". Also returns 1
// if there is no icon
int VN_dbFileMoveIcon(const char *source, const char *dest, int copy, int remote);

// Deletes the file of a listed element. 1: deleted, 0: failed, -1: locked. allFrames: also the other frames of the
// picture sequence that the row stands for
int VN_dbfileDelete(VN_DbInfo *db, VN_ElemList *list, __VN_Elem *elem, int addSuffix, int allFrames);

// 1: the file contains the text, which is replaced if `replacement` isn't null. whole: the stored text must end there
int VN_dbfileSeekEditString(const char *path, const char *text, const char *replacement, int whole);

// The first absolute path in a file, or null. Valid until the next call
const char *VN_dbfileSeekPath(const char *path);

// args ends with null and doesn't include the program; no shell is used. Returns the exit status, or -1 if the program
// didn't start. background: returns 0 without waiting
int VN_dbSystemCommand(const char *program, const char *const *args, int background);

// Returns the full name; `name` has no suffix
char *VN_dbfileFindLatestVersion(VN_DbInfo *db, const char *name);

// The highest version of an element's files, or -1. update: also sets it in the node
int VN_dbfileFindElemLatestVersion(VN_DbInfo *db, VN_DbListNode *node, int update, int *lowest, int *count);

char *VN_dbGetLatestScene(VN_DbInfo *db); // full name of the one modified last, or null; free it

// The highest version that has a file of the element's precision; below 0: none
int vn_dbfileFindSubstitutionFile(VN_DbInfo *db, __VN_Elem *elem);

// Builds the path of an element's file in VN_dBWorkFname and VN_dBWorkFnameExt. *subdir becomes the folder in which the
// file was found, or null. retry 1: searches only the element's own folder and the top of the chapter
int VN_dbFileFindInChapter(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list, int chapter, __VN_Elem *elem,
                           const char **subdir, int retry);

// Lists the current chapter's directory into a chapter of the dictionary. parse: cuts the suffix from full names
void VN_dbChapterListElements(VN_DbInfo *db, VN_ElemDict *dict, const char *suffix, int chapter, int parse,
                              int recurse);
void VN_dbListScenes(VN_DbInfo *db, VN_ElemList *list, int cutSuffix); // all scene files of the database
int VN_dbChapterGetNbFiles(VN_DbInfo *db, VN_DbChap *chapter); // and directories; changes the current chapter

// Fills list->subDirs and returns their number
int VN_dbChapterGetSubDirs(VN_DbInfo *db, VN_ElemList *list, int recurse);

// What VN_dbDirectoryListElements lists
enum VN_FilesToList : int32_t { VN_FILES_WITH_SUFFIX = 3, VN_FILES_EXECUTABLE, VN_FILES_PROGRAMS };

// directory ends in "/"; mode: a VN_FilesToList
void VN_dbDirectoryListElements(const char *directory, VN_ElemList *list, const char *suffix, int mode);

// Counts the scenes that use an element. All scenes are listed into `scenes`, with hierLevel 0 if they use it (under
// the name in listNode->listedName), otherwise 1. exact 0: versions may differ
int VN_dbfileCheckElement(VN_DbInfo *db, VN_ElemList *list, VN_ElemList *scenes, const char *elemName,
                          int exact, int progress);

// Clears workFlag of those selected elements that a scene uses. If a scene can't be read, it is cleared for all
int VN_dbfileCheckElements(VN_DbInfo *db, VN_ElemList *list, VN_ElemList *scenes, int progress);

// The same for elements of all chapters; scenes that are in the dictionary itself don't count
int VN_dbfileCheckDictElements(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *scenes, int progress);

// *lines becomes a new list that the caller frees; 0: the file can't be opened, and *lines isn't written
int VN_dbfileGetContents(const char *path, int stopAtEnd, VN_Textlist **lines);

// Shows the message in an item of the dialog; dialog null: in the status line. The texts may be null
void VN_dbMMessage(int code, int item, __VN_Dialog *dialog, const char *first, const char *second);

// Asks the user, and returns the number of the button, from 0. If the box can't open, it returns the harmless one
int VN_dbMRequest2(int code, int number1 = 0, int number2 = 0, int unused = 0);
void vn_dbMRequest(int code, int number1 = 0, int number2 = 0,
                   const char *text = nullptr);    // has only one button
void VN_dbMGetInputLine(char *line, int capacity); // from standard input, cut to fit

// Lists the files of a chapter into the dictionary
void VN_dbMElemHeadersGet(VN_DbInfo *db, VN_ElemDict *dict, int chapter, int recurse);

// `name` gets the path without suffix
void vn_dbMElemBuildName(VN_DbInfo *db, VN_ElemList *list, int chapter, __VN_Elem *elem, char *name,
                         char *nameExt);

// How many scenes use any of the elements. Afterwards `workFlag` and `selected` are 1 for unused elements only
int VN_dbMFlagUnused(VN_DbInfo *db, VN_ElemList *list, int progress);

// Lists only the file with this name, without reading its description; 0: no such file
int VN_dbMBuildElemDictFromName(const char *name, VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list,
                                int chapter, int trySuffix);
VN_Textlist *VN_dbMBuildTextlistFromName(const char *name); // a new list with one entry, which is selected

// These return a VN_DbMessage (core/database/dbdir/manager_messages.h). Records come in the order source, destination.
// users: an empty list, which gets the scenes that use the files if nothing was done because all are in use
int VN_dbMFilesDelete(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list, int chapter, VN_Textlist *picked,
                      int sceneOnly, VN_ElemList *users = nullptr);
int VN_dbMFilesMove(VN_DbInfo *src, VN_DbInfo *dst, VN_ElemDict *srcDict, VN_ElemDict *dstDict,
                    VN_ElemList *srcList, VN_ElemList *dstList, int srcChapter, int dstChapter,
                    VN_Textlist *picked, int copy, int remote, int ask, int keep, int rename,
                    const char *name, VN_ElemList *users = nullptr);
// pics 1: also the pictures; scn 1: only the description of the scene
int VN_dbMSceneFilesMoveDel(VN_DbInfo *src, VN_DbInfo *dst, VN_ElemDict *unusedDict, VN_ElemDict *dstDict,
                            VN_ElemList *sceneList, VN_ElemList *unusedList, VN_Textlist *picked, int copy,
                            int del, int pics, int scn, int remote, int ask, int force, int rename,
                            const char *name);

// Converts a file to text by an external program, *converter. `path` and `converted` get the path of the result,
// `temporary` the same without its suffix. 0: it is a text file already. If the program fails, there is no result
int VN_dbMFileBinary2Ascii(int chapter, char *path, char *converted, char *temporary, const char **converter);
