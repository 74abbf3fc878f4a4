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
    VN_DbInfo **dbs;  // entries keep their address; their places change when one is removed
    int32_t modified; // differs from the user's file
};

extern VN_DbDir VN_dbdir;

enum VN_DbType : int32_t { VN_DB_SCENES = 1, VN_DB_SHADER_LIBRARY };

// the name of those that were opened by their path alone
inline constexpr char vn_unnamedDatabase[] = "NO_NAME";

struct VN_DbInfo {
    int32_t nbChaps;
    VN_DbChap *chaps; // by name
    char *name;
    char *path;
    char *curChap;     // chapter that file operations act on: VN_dbSetChapter, then VN_dbfilepathBuild
    char *curChapPath; // its directory, ends in "/"
    int32_t valid;     // = 1; 0 no chapter was found there
    int32_t system;    // of the installation, or marked MASTER
    int32_t ownList;   // stands in the user's file, so it is written back even when `system` is set
    int32_t listed;    // = 1; shown in lists
    int32_t type;      // VN_DbType, = VN_DB_SCENES
};

struct VN_DbChap {
    char *name;
    char *suffix;       // of its files, or null
    char *browser;      // program that shows them, or null
    int32_t nbVersions; // = 4; kept of each element
};

// Where scenes are read, written, and where the last library was. Entries of VN_dbdir or null; one that leaves the
// list leaves these too.
extern VN_DbInfo *VN_pDbiin, *VN_pDbiout, *VN_pDbLib;
extern char *VN_cusShaderDbRoot;      // the environment's VN_CUSTOM_SHADER, or null
extern char *VN_cusShaderDbRoot_name; // name of the database at that path, or null

// The list ------------------------------------------------------------------------------------------------------

void VN_dbDatabaseDirPrepare(VN_DbDir *dir); // empty, frees nothing

// readAll 0 stops at the first valid database, in both
void VN_databaseDirectoryLoad(VN_DbDir *dir, const char *resourceDir, int readAll);
int VN_dbDatabaseDirRead(VN_DbDir *dir, const char *file, int system, int readAll); // 0 not read

// 91 written, 92 not all of it. file null: DatabaseDir.rsrc of VN_DBDIR, else of directory. append 1 adds the last
// entry alone. The path is in VN_dBWorkFnameExt afterwards
int VN_dbDatabaseDirWrite(VN_DbDir *dir, const char *directory, const char *file, int append);
bool vn_dbCanBeListed(const char *name, const char *path); // there: it has no word with a blank

// One entry of that DatabaseDir.rsrc; the others stay as they stand there, whatever this process knows of them. 91 done,
// 92 not written. Nothing is written when there is none to remove; name null: all with this path
int VN_dbDatabaseDirRemove(const char *directory, const char *name, const char *path);
int VN_dbDatabaseDirPutFirst(const char *directory, const VN_DbInfo *db); // enters it when it isn't there

int VN_dbInfoInit(VN_DbInfo *db); // an entry outside any list; always 1

// takes both heap texts over
VN_DbInfo *VN_dbDirAddDatabase(VN_DbDir *dir, char *name, char *path);

// Searches answer what came out; *db is null unless it was found, *count how many fit. An equal name or path decides, else
// the only one that begins with the name, or fits the path as the mode says.
enum VN_DbtFound : int32_t { VN_DBT_FOUND = 100, VN_DBT_NONE, VN_DBT_SEVERAL };
enum VN_DbtSearch : int32_t {
    VN_DBTSEARCH_EXACT = 1,
    VN_DBTSEARCH_CONTAINS, // the database's path contains the given one
    VN_DBTSEARCH_INSIDE    // the given path lies inside the database
};
int VN_dbDirSearchDatabaseFromName(VN_DbDir *dir, const char *name, VN_DbInfo **db, int *count);
int VN_dbDirSearchDatabaseFromPath(VN_DbDir *dir, const char *path, VN_DbtSearch mode, VN_DbInfo **db,
                                   int *count);

int VN_dbDirDbExistInList(VN_DbDir *dir, const char *name, const char *path, int *index); // 1 both equal
VN_DbInfo *VN_dbDirGetDatabaseFromName(VN_DbDir *dir, const char *name); // exact name, or null
VN_DbInfo *VN_dbDirGetBackupDatabase(VN_DbDir *dir);                     // named "BACKUP", or null
int VN_dbDirGetDatabaseIndex(VN_DbDir *dir, VN_DbInfo *db);              // -1 not in the list
void VN_dbSetDatabase(VN_DbDir *dir, VN_DbInfo **db, int index);         // null for a bad index
VN_DbInfo *VN_dbSetCurrentDatabase(VN_DbDir *dir); // first valid one for scenes, or null; stores nothing
int VN_dbCheckLocalDatabase(VN_DbDir *dir);        // 1 some valid one isn't the installation's

// "loc:" or "sys:" and the owner's login name, up to 64 characters
void VN_dbOwnerString(VN_DbInfo *db, char *out);

// on standard output; db null: all listed ones
void VN_dbDirDump(VN_DbDir *dir, VN_DbInfo *db, int withChapters);

// Chapters ------------------------------------------------------------------------------------------------------

// Adds the directories found. How many are described by a Chapter.rsrc; quiet doesn't read it
int VN_dbDatabaseListChapters(VN_ElemDict *dict, VN_DbInfo *db, int quiet);
void VN_dbSetChapter(VN_DbInfo *db, const char *chapter);
void VN_dbfilepathBuild(VN_DbInfo *db);
int VN_dbInfoGetChapterIndex(VN_DbInfo *db, const char *chapter);             // -1 none
const char *VN_dbInfoGetSuffix(VN_DbInfo *db, const char *chapter);           // or null
int VN_dbInfoGetNbVersions(VN_DbInfo *db, const char *chapter, int reread);   // 4 when unknown
int VN_dbChapterSetNbVersions(VN_DbInfo *db, const char *chapter, int count); // writes Chapter.rsrc

// 1 a database; a path that ends in one of its chapters is CUT in place
int VN_dbCheckDatabaseExistence(char *path, VN_ElemDict *dict);

// Access --------------------------------------------------------------------------------------------------------

// mode as for access(): F_OK, or a sum of X_OK, W_OK and R_OK
int VN_dbDatabaseCheckAccess(VN_DbInfo *db, int mode);
int VN_dbChapterCheckAccess(VN_DbInfo *db, int mode); // of the current chapter

// Held while a scene is written
enum VN_DbLock : int32_t {
    VN_DBLOCK_GIVE_BACK,
    VN_DBLOCK_TAKE, // when it is free: 0 tells its holder in VN_dBWorkFnameExt
    VN_DBLOCK_FORCE // whoever holds it
};
int VN_dbSetDbWriteLock(VN_DbInfo *db, int mode);

// Creating and deleting. VN_dbMMessage shows the codes ------------------------------------------------------------

// 67 made, and only then *db is set; 61 inside a database, 62 listed already, 63 path exists, 64 no directory, or a
// blank or ";" in name or path, 65 a chapter failed, 66 the list isn't written. It appears whole, but in a folder that was there,
// which is filled: an empty one, or one that has nothing but some chapters
int VN_dbCreateDatabase(VN_ElemDict *dict, VN_DbDir *dir, VN_DbInfo **db, const VN_ChapIds *ids,
                        const char *name, const char *path, const char *listDir, int writeList);

// With deleteFiles its chapters go, and the directory if nothing else is in it. 83 deleted, 84 only taken out of the
// list; 81 no access, 82 not empty, 92 the list isn't written. The entry must not be used after it
int VN_dbDatabaseDelete(VN_DbDir *dir, VN_DbInfo *db, int deleteFiles, int onlyIfEmpty, int writeList,
                        const char *listDir);
int VN_dbDatabaseIsEmpty(VN_DbInfo *db); // 1 no files; changes the current chapter

// 1 it is there now, or has no files; 0 failed. One whose making was cut short is completed
int VN_dbDatabaseCreateAChapter(VN_ElemDict *dict, VN_DbInfo *db, int chapter, int noRecord);

// all of them; 0 at the first failure
int vn_dbCreateChapters(VN_ElemDict *dict, VN_DbInfo *db, int noRecord);

// 87 deleted, the record stays; 85 no access, 86 not empty
int VN_dbChapterDelete(VN_DbInfo *db, VN_DbChap *chapter, int onlyIfEmpty);

// the subdirectory "SHARE": 1 there, 0 made, -1 not made, -2 not writable: test below 0
int VN_dbCheckCreateShareSubdir(VN_DbInfo *db, VN_ElemList *list);

// Directories without a look at the list, as the automatic save needs them
int VN_dbCreateExtDatabase(VN_DbInfo *db);                   // with all chapters; 0 failed
int VN_dbRenameExtDatabase(VN_DbInfo *db, const char *name); // 0 DONE, -1 failed; new path in VN_dBWorkFname
int VN_dbDeleteExtDatabase(const char *path);                // with all files; 1 only when it is gone
