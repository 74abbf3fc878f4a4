#pragma once

#include "core/system/fileheader.h"

struct QLN_Elem;
struct VN_DbInfo;
struct VN_DbListNode;

// Databases, and the files of scenes and elements in them.
//
//     int shots;
//     QLN_databaseLoad("/projects/shots", &shots);
//     QLN_sceneLoad(&shots, "opening", &scene);
//
// A database is known by a number from 1, its place in the list of databases; 0 is none. When a database leaves the
// list, the numbers of those behind it go down by one. A path without "/" is the name of a listed database, or else a
// folder of the working directory.

// ---- The list

// Lists it if it isn't listed yet; VN_ERR_NOT_A_DATABASE: no database there
int QLN_databaseLoad(const char *path, int *dbase);
// Makes the folder path/name
int QLN_databaseNew(const char *path, const char *name, int writeList, int *dbase);
int QLN_databaseDelete(const char *name); // with all its files
// Looks for a folder, not in the list
int QLN_databaseIsExistent(const char *name, int *exists);
int QLN_databaseIsEmpty(const char *name, int *isEmpty);

// Texts go into the caller's buffer of `size` bytes: their length and one more. VN_ERR_ERROR: the buffer is too
// small, and gets an empty text
int QLN_databaseGetNameLength(int dbase, int *length);
int QLN_databaseGetName(int dbase, int size, char *name);
int QLN_databaseGetPathLength(int dbase, int *length);
int QLN_databaseGetPath(int dbase, int size, char *path);

// The database that the core reads from, for input 1, or writes to, for input 0
int QLN_databaseGetCurrent(int *dbase, int input);

// Makes another database current, or none for 0. `old` gets the former one, and *swapped tells whether it has to be put
// back; without `old` the former one isn't known any more
int QLN_databaseSwap(int input, const int *dbase, int *old, int *swapped);

// Gives the core's record of a database, borrowed. VN_ERR_DATABASE: no such number, with a message if
// databases are checked
int QLN_databaseQLN2VANT(int dbase, VN_DbInfo **db);
// The same, but VN_ERR_DATABASE always comes with a message
int qln_databaseGetInfo(int dbase, VN_DbInfo **db, const char *caller);

// Older functions for the same; they return the database's number, and 0 for a failure
int QLN_dbGet(const char *name);
int QLN_dbOpen(const char *path);
int QLN_dbCreate(const char *path, const char *name, int writeList);
int QLN_dbDelete(int dbase, int force); // returns a status; without `force` only an empty database is deleted

// ---- Names of files: [prefix-]name[.version-precision][.suffix]

// Each buffer takes strlen(file) + 2 bytes. A suffix counts only behind a version: "lib-cube.hrc" is lib, cube.hrc, 1,
// 0 and no suffix
void QLN_dbfilenameExpand(const char *file, char *prefix, char *name, char *vers, char *prec, char *suffix);

// Fills the node with new texts for prefix, name, version and precision. Whatever follows the last dot is a suffix
int QLN_filenameExpand(const char *file, VN_DbListNode *node);

// "3-1" gives two new texts, "3" and "1"
int QLN_filenameCheckVersionString(const char *text, char **vers, char **prec, int *found);
// Returns a new text with a valid name, "my_scene.1-0" for "my.scene"; or null
char *QLN_dbFilenameVerify(const char *file);
char *QLN_extractPathSeparator(const char *path); // the last "/" in the text, or null

// ---- Files

// These work with file names and the index of a dictionary; QLN_sceneLoad, QLN_elementLoad and their like work with
// handles. mode 2 writes geometry as it is deformed now
int QLN_dbSceneRead(int dbase, int dict, const char *scene);
// force 1: also over a file of that name
int QLN_dbSceneWrite(int dbase, int dict, const char *scene, int force, int mode);
int QLN_dbSceneDelete(int dbase, const char *scene, int mode); // mode: not 0
// elem null: returns a new handle
QLN_Elem *QLN_dbElemRead(int dbase, int dict, int chapter, const char *element, QLN_Elem *elem);
int QLN_dbElemWrite(int dbase, const QLN_Elem *elem, int mode);

int QLN_dbElemGetVersionInfo(int dbase, const char *chapter, const char *element, int *oldest, int *latest,
                             int *count);
char *QLN_dbElemGetVersionName(const char *element, int version); // new text

bool qln_hasVersion(const char *name); // whether it ends like "shot.3-0"
// *latest gets a new text, which the caller frees
int qln_elementGetLatestVersion(const char *element, VN_DbInfo *db, const char *chapter, char **latest);
void QLN_dbNoOldVersionsFlag(int on); // 1: a save KEEPS older versions

// A locked file can't be written by anybody. element: with its version, without suffix
int QLN_dbElemIsLocked(int dbase, const char *chapter, const char *element); // also 1 without such a file
int QLN_dbElemSetLock(int dbase, const char *chapter, const char *element, int lock);

int QLN_dbChapGetKeepVersions(int dbase, int chapter); // not available: -1, with VN_ERR_NOT_IMPLEMENTED
int QLN_dbChapSetKeepVersions(int dbase, int chapter, int count);

// The hook decides whether scenes of a newer version are read. Without a hook all are, without a warning
void QLN_sceneVersionCheckInstall(VN_VersionCheckHook hook);
void QLN_sceneVersionCheckIgnore();
