#pragma once

#include <stdint.h>

enum VN_DbtSearch : int32_t;
struct VN_ChapIds;
struct VN_DbChap;
struct VN_DbDir;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;

// A database is a directory with a subdirectory for each chapter, in which every element has its own file. The
// process knows its databases through a list, read at the start from the user's DatabaseDir.rsrc and the
// installation's DatabaseSys.rsrc.

struct VN_DbDir {
    int32_t count;
    VN_DbInfo **dbs;  // entries keep their address, but their places change when an entry is removed
    int32_t modified; // the list differs from the user's file
};

extern VN_DbDir VN_dbdir;

enum VN_DbType : int32_t { VN_DB_SCENES = 1, VN_DB_SHADER_LIBRARY };

// The name of databases that were opened by their path alone
inline constexpr char vn_unnamedDatabase[] = "NO_NAME";

struct VN_DbInfo {
    int32_t nbChaps;
    VN_DbChap *chaps; // in order of their names
    char *name;
    char *path;
    char *curChap;       // chapter for file operations: call VN_dbSetChapter, then VN_dbfilepathBuild
    char *curChapPath;   // its directory, ends in "/"
    int32_t valid;       // = 1; 0: no chapter was found in the directory
    int32_t system;      // belongs to the installation, or is marked MASTER
    int32_t inUsersList; // stands in the user's file, and so is written back even if `system` is set
    int32_t listed;      // = 1; shown in lists
    int32_t type;        // VN_DbType, = VN_DB_SCENES
};

struct VN_DbChap {
    char *name;
    char *suffix;       // suffix of the chapter's files, or null
    char *browser;      // program that shows the files, or null
    int32_t nbVersions; // = 4; how many versions of each element are kept
};

// The databases for reading scenes, for writing them, and of the last library. Each is an entry of VN_dbdir or null,
// and becomes null when its entry leaves the list.
extern VN_DbInfo *VN_pDbiin, *VN_pDbiout, *VN_pDbLib;
extern char *VN_cusShaderDbRoot;      // the environment variable VN_CUSTOM_SHADER, or null
extern char *VN_cusShaderDbRoot_name; // name of the database at that path, or null

// The list ------------------------------------------------------------------------------------------------------

void VN_dbDatabaseDirPrepare(VN_DbDir *dir); // makes it empty, but frees nothing

// readAll 0: both functions stop at the first valid database
void VN_databaseDirectoryLoad(VN_DbDir *dir, const char *resourceDir, int readAll);
int VN_dbDatabaseDirRead(VN_DbDir *dir, const char *file, int system, int readAll); // 0: not read

// Returns VN_DBM_LIST_SAVED or VN_DBM_LIST_NOT_UPDATED. file null: DatabaseDir.rsrc of VN_DBDIR, else of `directory`.
// append 1: adds only the last entry. Afterwards the path of the file is in VN_dBWorkFnameExt
int VN_dbDatabaseDirWrite(VN_DbDir *dir, const char *directory, const char *file, int append);
bool vn_dbCanBeListed(const char *name, const char *path); // names and paths in the list can't have blanks
bool vn_dbIsInUsersList(const char *directory, const char *path); // whether DatabaseDir.rsrc lists it

// Removes one entry from DatabaseDir.rsrc; the file's other entries stay, whether or not this process knows them.
// name null: removes all entries with this path. Returns VN_DBM_LIST_SAVED, also if there was no such entry, or
// VN_DBM_LIST_NOT_UPDATED
int VN_dbDatabaseDirRemoveEntry(const char *directory, const char *name, const char *path);
int VN_dbDatabaseDirPutFirst(const char *directory, const VN_DbInfo *db); // adds the entry if it is missing

int VN_dbInfoInit(VN_DbInfo *db); // an entry outside of any list; always returns 1

// Takes over both texts, which must be on the heap
VN_DbInfo *VN_dbDirAddDatabase(VN_DbDir *dir, char *name, char *path);

// The searches return a VN_DbtFound. `count` is how many databases fit; `db` is null unless exactly one does. An
// equal name or path decides; else the only one that begins with the name, or fits the path by the given mode.
enum VN_DbtFound : int32_t { VN_DBT_FOUND = 100, VN_DBT_NONE, VN_DBT_SEVERAL };
enum VN_DbtSearch : int32_t {
    VN_DBTSEARCH_EXACT = 1,
    VN_DBTSEARCH_CONTAINS, // the database's path contains the given one
    VN_DBTSEARCH_INSIDE    // the given path lies inside the database
};
int VN_dbDirSearchDatabaseFromName(VN_DbDir *dir, const char *name, VN_DbInfo **db, int *count);
int VN_dbDirSearchDatabaseFromPath(VN_DbDir *dir, const char *path, VN_DbtSearch mode, VN_DbInfo **db,
                                   int *count);

int VN_dbDirDbExistInList(VN_DbDir *dir, const char *name, const char *path, int *index); // 1: listed
VN_DbInfo *VN_dbDirGetDatabaseFromName(VN_DbDir *dir, const char *name); // exact name; null: no such database
VN_DbInfo *VN_dbDirGetBackupDatabase(VN_DbDir *dir);                     // named "BACKUP", or null
int VN_dbDirGetDatabaseIndex(VN_DbDir *dir, VN_DbInfo *db);              // -1: not in the list
void VN_dbSetDatabase(VN_DbDir *dir, VN_DbInfo **db, int index);         // *db becomes null for a bad index
VN_DbInfo *VN_dbSetCurrentDatabase(VN_DbDir *dir); // first valid one for scenes, or null; stores nothing
int VN_dbCheckLocalDatabase(VN_DbDir *dir);        // 1: a valid database doesn't belong to the installation

// Writes "loc:" or "sys:" and the owner's login name, up to 64 characters
void VN_dbOwnerString(VN_DbInfo *db, char *out);

// Prints on standard output; db null: all listed databases
void VN_dbDirDump(VN_DbDir *dir, VN_DbInfo *db, int withChapters);

// Chapters ------------------------------------------------------------------------------------------------------

// Adds the chapters found in the directory. Returns how many have a Chapter.rsrc; quiet: that file isn't read
int VN_dbDatabaseListChapters(VN_ElemDict *dict, VN_DbInfo *db, int quiet);
void VN_dbSetChapter(VN_DbInfo *db, const char *chapter);           // call VN_dbfilepathBuild next
void VN_dbfilepathBuild(VN_DbInfo *db);                             // sets curChapPath for this chapter
int VN_dbInfoGetChapterIndex(VN_DbInfo *db, const char *chapter);   // -1: no such chapter
const char *VN_dbInfoGetSuffix(VN_DbInfo *db, const char *chapter); // or null
// How many versions a save keeps; 4: unknown. reread: reads Chapter.rsrc again
int VN_dbInfoGetNbVersions(VN_DbInfo *db, const char *chapter, int reread);
int VN_dbChapterSetNbVersions(VN_DbInfo *db, const char *chapter, int count); // also writes Chapter.rsrc

// 1: the path is a database. If the path ends in a chapter of a database, the chapter is CUT from `path`
int VN_dbCheckDatabaseExistence(char *path, VN_ElemDict *dict);

// Access --------------------------------------------------------------------------------------------------------

// mode as for access(): F_OK, or a sum of X_OK, W_OK and R_OK
int VN_dbDatabaseCheckAccess(VN_DbInfo *db, int mode);
int VN_dbChapterCheckAccess(VN_DbInfo *db, int mode); // of the current chapter

// The lock that is held while a scene is written
enum VN_DbLock : int32_t {
    VN_DBLOCK_GIVE_BACK,
    VN_DBLOCK_TAKE, // if it is free; 0: another process holds it, which VN_dBWorkFnameExt names
    VN_DBLOCK_FORCE // even if another process holds it
};
int VN_dbSetDbWriteLock(VN_DbInfo *db, int mode);

// Creating and deleting -------------------------------------------------------------------------------------------

// Returns a VN_DbMessage (dbdir/manager_messages.h), and sets *db only for VN_DBM_DATABASE_CREATED.
// VN_DBM_PATH_NOT_CREATED also stands for a blank or ";" in name or path. A new directory appears only once it is
// complete. A directory that exists is filled if it is empty or contains nothing but some chapters
int VN_dbCreateDatabase(VN_ElemDict *dict, VN_DbDir *dir, VN_DbInfo **db, const VN_ChapIds *unused,
                        const char *name, const char *path, const char *listDir, int writeList);

// Returns a VN_DbMessage. deleteFiles: deletes the chapters, and the directory if nothing else is in it. `db` must
// not be used afterwards
int VN_dbDatabaseDelete(VN_DbDir *dir, VN_DbInfo *db, int deleteFiles, int onlyIfEmpty, int writeList,
                        const char *listDir);
int VN_dbDatabaseIsEmpty(VN_DbInfo *db); // 1: contains no files; changes the current chapter

// 1: the chapter exists now, or is of a kind without files; 0: failed. Also completes a chapter that lacks its file.
// noRecord 1: db->chaps doesn't get the chapter
int VN_dbDatabaseCreateAChapter(VN_ElemDict *dict, VN_DbInfo *db, int chapter, int noRecord);

// Creates all chapters; returns 0 at the first failure
int vn_dbCreateChapters(VN_ElemDict *dict, VN_DbInfo *db, int noRecord);

// Returns a VN_DbMessage. After VN_DBM_CHAPTER_DELETED, the record of the chapter stays
int VN_dbChapterDelete(VN_DbInfo *db, VN_DbChap *chapter, int onlyIfEmpty);

// The subdirectory "SHARE" of the chapter `list`, which becomes the current one. 1: exists, 0: created, -1: can't be
// created, -2: not writable. Test for below 0
int VN_dbCheckCreateShareSubdir(VN_DbInfo *db, VN_ElemList *list);

// Directories that don't have to be in the list, as the automatic save needs them
int VN_dbCreateExtDatabase(VN_DbInfo *db);                   // with all chapters; 0: failed
int VN_dbRenameExtDatabase(VN_DbInfo *db, const char *name); // 0: DONE, -1: failed; new path: VN_dBWorkFname
int VN_dbDeleteExtDatabase(const char *path);                // with all files; 1: nothing is left of it
