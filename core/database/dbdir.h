#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_DbtSearch : int32_t;
struct VN_ChapIds;
struct VN_DbChap;
struct VN_DbDir;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;

struct VN_DbDir {
    int32_t count;
    VN_DbInfo **dbs;  // one block each; later entries move down when one is removed
    int32_t modified; // differs from the list file
};

extern VN_DbDir VN_dbdir;

// a database. VN_dbDirAddDatabase, VN_dbDatabaseDelete; the emergency save has a free-standing one
// (VN_dbInfoInit)
struct VN_DbInfo {
    int32_t nbChaps;
    VN_DbChap *chaps; // by name
    char *name;
    char *path;
    char *curChap;     // chapter that file operations act on
    char *curChapPath; // built, ends in "/"
    int32_t valid;     // = 1
    int32_t system;    // from the system list, or marked MASTER
    int32_t ownList;   // stands in the user's own list, so it is written back even when `system` is set
    int32_t listed;    // = 1
    int32_t type;      // = 1; 1 scene database, 2 shader library
};

struct VN_DbChap {
    char *name;
    char *suffix;       // or null
    char *browser;      // or null
    int32_t nbVersions; // = 4
};

// Of VN_dbdir, or null. A database that leaves the list is replaced here.
extern VN_DbInfo *VN_pDbiin, *VN_pDbiout, *VN_pDbLib; // read, write, shader library
extern char *VN_cusShaderDbRoot;                      // value of VN_CUSTOM_SHADER
extern char *VN_cusShaderDbRoot_name;

// exact path, path contains the text, the text lies inside the database
enum VN_DbtSearch : int32_t { VN_DBTSEARCH_EXACT = 1, VN_DBTSEARCH_CONTAINS, VN_DBTSEARCH_INSIDE };
// Results of both searches: 100 found, 101 none, 102 several
// Result codes, which VN_dbMMessage shows. Creating: 61 inside a database, 62 listed already, 63 path exists,
// 64 no directory, 65 no chapter, 66 list not written, 67 created. Deleting a database: 81 no access, 82 not
// empty, 83 deleted, 84 taken out of the list, 92 list not written; a chapter: 85, 86, 87
// Browse levels: 0 databases, 1 chapters, 2 elements, 3 outside files, 4 effect programs, 5 channel
// drivers

void VN_dbDatabaseDirPrepare(VN_DbDir *dir); // empty, frees nothing

// readAll 0 stops at the first valid database
void VN_databaseDirectoryLoad(VN_DbDir *dir, const char *resourceDir, int readAll);

int VN_dbDatabaseDirRead(VN_DbDir *dir, const char *file, int system,
                         int readAll); // one list file; 0 not read

// 91 written, 92 not all of it; the file's path in VN_dBWorkFnameExt; append 1 adds the last entry only
int VN_dbDatabaseDirWrite(VN_DbDir *dir, const char *directory, const char *file, int append);
int VN_dbInfoInit(VN_DbInfo *db); // start values of a free-standing entry; always 1

// takes both heap texts over; entries keep their address
VN_DbInfo *VN_dbDirAddDatabase(VN_DbDir *dir, char *name, char *path);
int VN_dbDirDbExistInList(VN_DbDir *dir, const char *name, const char *path, int *index); // 1 both equal

// 100, 101, 102; *db null but at 100; gives a COUNT
int VN_dbDirSearchDatabaseFromName(VN_DbDir *dir, const char *name, VN_DbInfo **db, int *count);

// likewise
int VN_dbDirSearchDatabaseFromPath(VN_DbDir *dir, const char *path, VN_DbtSearch mode, VN_DbInfo **db,
                                   int *count);
VN_DbInfo *VN_dbDirGetDatabaseFromName(VN_DbDir *dir, const char *name); // exact name, or null
VN_DbInfo *VN_dbDirGetBackupDatabase(VN_DbDir *dir);                     // named "BACKUP", or null
int VN_dbDirGetDatabaseIndex(VN_DbDir *dir, VN_DbInfo *db);              // -1 not in the list
void VN_dbSetDatabase(VN_DbDir *dir, VN_DbInfo **db, int index);         // null for a bad index

// first valid scene database or null; the caller stores it
VN_DbInfo *VN_dbSetCurrentDatabase(VN_DbDir *dir);
int VN_dbCheckLocalDatabase(VN_DbDir *dir);      // 1 some valid local entry
void VN_dbOwnerString(VN_DbInfo *db, char *out); // "loc:" or "sys:" and the owner's login name; 64 characters
void VN_dbDirDump(VN_DbDir *dir, VN_DbInfo *db,
                  int withChapters); // standard output; db null: all listed ones

// chapters found; quiet does not read Chapter.rsrc
int VN_dbDatabaseListChapters(VN_ElemDict *dict, VN_DbInfo *db, int quiet);
void VN_dbSetChapter(VN_DbInfo *db, const char *chapter);                   // copied; then call the next one
void VN_dbfilepathBuild(VN_DbInfo *db);                                     // fills curChapPath
const char *VN_dbInfoGetSuffix(VN_DbInfo *db, const char *chapter);         // or null
int VN_dbInfoGetChapterIndex(VN_DbInfo *db, const char *chapter);           // -1 none
int VN_dbInfoGetNbVersions(VN_DbInfo *db, const char *chapter, int reread); // 4 when unknown
int VN_dbChapterSetNbVersions(VN_DbInfo *db, const char *chapter, int count); // writes Chapter.rsrc

// 1 a database; a path that ends in one of its chapters is CUT in place
int VN_dbCheckDatabaseExistence(char *path, VN_ElemDict *dict);
int VN_dbDatabaseCheckAccess(VN_DbInfo *db, int mode); // 0 exists, 1 search, 2 write, 4 read
int VN_dbChapterCheckAccess(VN_DbInfo *db, int mode);  // of curChapPath

// 1 lock, 2 by force, 0 release; 0 held by the user named in VN_dBWorkFnameExt
int VN_dbSetDbWriteLock(VN_DbInfo *db, int mode);

// 67 made, 61 to 66; sets *db only at 67. A list file can't hold a name or path with a blank or ";": 64
int VN_dbCreateDatabase(VN_ElemDict *dict, VN_DbDir *dir, VN_DbInfo **db, const VN_ChapIds *ids,
                        const char *name, const char *path, const char *listDir, int writeList);

// 81 to 84, 92. An entry that leaves the list must not be used again
int VN_dbDatabaseDelete(VN_DbDir *dir, VN_DbInfo *db, int deleteFiles, int onlyIfEmpty, int writeList,
                        const char *listDir);
int VN_dbDatabaseIsEmpty(VN_DbInfo *db); // 1 no files; changes the current chapter

// 0 exists or failed
int VN_dbDatabaseCreateAChapter(VN_ElemDict *dict, VN_DbInfo *db, int chapter, int noRecord);
int vn_dbCreateChapters(VN_ElemDict *dict, VN_DbInfo *db,
                        int noRecord); // all of them; 0 at the first failure

int VN_dbChapterDelete(VN_DbInfo *db, VN_DbChap *chapter, int onlyIfEmpty); // 85 to 87; keeps the record

// 1 there, 0 made, -1 not made, -2 not writable: test below 0
int VN_dbCheckCreateShareSubdir(VN_DbInfo *db, VN_ElemList *list);
int VN_dbCreateExtDatabase(VN_DbInfo *db); // directory and chapters of an entry outside the list

// 0 DONE, -1 failed; new path in VN_dBWorkFname
int VN_dbRenameExtDatabase(VN_DbInfo *db, const char *name);

// removes the whole directory; 0 no write access; 1 only when it is gone
int VN_dbDeleteExtDatabase(const char *path);
