/*
 * Keeps the list of known databases as an array of pointers to separately allocated entries, and
 * answers questions about it. VN_dbDirAddDatabase appends entries; the other functions walk the
 * array from the start, so the order of the list decides wherever several entries would do.
 * Searches by name and by path share one template, which prefers an equal text to a merely similar
 * one. Results point to the entries themselves, not to copies.
 */
#include "core/database/dbdir.h"

#include <pwd.h>
#include <stdio.h>
#include <string.h>
#include <sys/stat.h>

#include "core/system/alloc.h"
#include "core/system/latin.h"
#include "core/system/text.h"

VN_DbDir VN_dbdir;
VN_DbInfo *VN_pDbiin, *VN_pDbiout, *VN_pDbLib;
char *VN_cusShaderDbRoot, *VN_cusShaderDbRoot_name;

void VN_dbDatabaseDirPrepare(VN_DbDir *dir)
{
    *dir = {};
}

int VN_dbInfoInit(VN_DbInfo *db)
{
    if (db) {
        *db = {};
        db->valid = 1;
        db->listed = 1;
        db->type = VN_DB_SCENES;
    }
    return 1;
}

VN_DbInfo *VN_dbDirAddDatabase(VN_DbDir *dir, char *name, char *path)
{
    if (!dir)
        return nullptr;

    // The sum is made in size_t, so neither it nor the product is computed in 32-bit int.
    VN_DbInfo **dbs = (VN_DbInfo **)VN_realloc(dir->dbs, (dir->count + size_t(1)) * sizeof *dbs);
    if (!dbs)
        return nullptr;
    // Stored before the entry is allocated, because the old array may be gone after the
    // reallocation. If the next allocation fails, the count is unchanged and the list stays
    // usable.
    dir->dbs = dbs;

    VN_DbInfo *db = (VN_DbInfo *)VN_malloc(sizeof *db);
    if (!db)
        return nullptr;
    VN_dbInfoInit(db);
    db->name = name;
    db->path = path;
    if (path)
        VN_strSet(&db->path, VN_diskPath(path).c_str());

    dbs[dir->count++] = db;
    dir->modified = 1;

    return db;
}

int VN_dbDirDbExistInList(VN_DbDir *dir, const char *name, const char *path, int *index)
{
    *index = -1;
    // Name and path must both be equal, so the same path under another name counts as a different
    // entry.
    for (int i = 0; i < dir->count; ++i) {
        const VN_DbInfo &db = *dir->dbs[i];
        if (strcmp(db.name, name) == 0 && strcmp(db.path, path) == 0) {
            *index = i;
            return 1;
        }
    }
    return 0;
}

// Finds the entry with an equal text, or else the only one for which resembles() returns true.
template <class Resembles>
static int search(VN_DbDir *dir, char *VN_DbInfo::*text, const char *wanted, Resembles resembles,
                  VN_DbInfo **db, int *count)
{
    *db = nullptr;
    *count = 0;
    for (int i = 0; i < dir->count; ++i) {
        VN_DbInfo *candidate = dir->dbs[i];
        if (strcmp(candidate->*text, wanted) == 0) {
            *db = candidate;
            *count = 1;
            // An equal text ends the search even if similar ones came before. With "PROJ" and
            // "PROJ_A" listed, "PROJ" finds the first and doesn't count as ambiguous.
            return VN_DBT_FOUND;
        }
        if (resembles(candidate->*text)) {
            *db = candidate;
            ++*count;
        }
    }
    if (*count == 1)
        return VN_DBT_FOUND;

    *db = nullptr;
    // Here *db held the last of several similar entries, so it had to be cleared. With "PROJ_A"
    // and "PROJ_B" listed, "PROJ" gives a count of 2 and VN_DBT_SEVERAL.
    return *count == 0 ? VN_DBT_NONE : VN_DBT_SEVERAL;
}

int VN_dbDirSearchDatabaseFromName(VN_DbDir *dir, const char *name, VN_DbInfo **db, int *count)
{
    const auto begins = [&](const char *text) { return strncmp(text, name, strlen(name)) == 0; };
    return search(dir, &VN_DbInfo::name, name, begins, db, count);
}

int VN_dbDirSearchDatabaseFromPath(VN_DbDir *dir, const char *path, VN_DbtSearch mode, VN_DbInfo **db,
                                   int *count)
{
    const auto resembles = [&](const char *text) {
        if (mode == VN_DBTSEARCH_CONTAINS)
            return strstr(text, path) != nullptr;
        // In exact mode nothing is similar, so only the comparison for equality in search() can
        // succeed.
        if (mode != VN_DBTSEARCH_INSIDE)
            return false;

        const char *match = strstr(path, text);
        // The character after the match must end a path component: "/db/one" fits "/db/one/SCENES"
        // but not "/db/one2". If "/db" is listed too, both fit the former, and the result is
        // VN_DBT_SEVERAL.
        return match && (match[strlen(text)] == '/' || match[strlen(text)] == 0);
    };
    return search(dir, &VN_DbInfo::path, path, resembles, db, count);
}

VN_DbInfo *VN_dbDirGetDatabaseFromName(VN_DbDir *dir, const char *name)
{
    for (int i = 0; i < dir->count; ++i)
        if (strcmp(dir->dbs[i]->name, name) == 0)
            return dir->dbs[i];
    return nullptr;
}

VN_DbInfo *VN_dbDirGetBackupDatabase(VN_DbDir *dir)
{
    // The entry may have `valid` 0, since only the name is compared. vn_autosaveWhenDue relies on
    // this to fill a database that was missing at the start.
    return VN_dbDirGetDatabaseFromName(dir, "BACKUP");
}

int VN_dbDirGetDatabaseIndex(VN_DbDir *dir, VN_DbInfo *db)
{
    // Compares addresses, so a copy of an entry, such as the one autosave makes, is not found.
    for (int i = 0; i < dir->count; ++i)
        if (dir->dbs[i] == db)
            return i;
    return -1;
}

void VN_dbSetDatabase(VN_DbDir *dir, VN_DbInfo **db, int index)
{
    *db = index >= 0 && index < dir->count ? dir->dbs[index] : nullptr;
}

VN_DbInfo *VN_dbSetCurrentDatabase(VN_DbDir *dir)
{
    for (int i = 0; i < dir->count; ++i)
        if (dir->dbs[i]->valid && dir->dbs[i]->type == VN_DB_SCENES)
            return dir->dbs[i];
    return nullptr;
}

int VN_dbCheckLocalDatabase(VN_DbDir *dir)
{
    // The type isn't tested, so a shader library counts as well.
    for (int i = 0; i < dir->count; ++i)
        if (dir->dbs[i]->valid && !dir->dbs[i]->system)
            return 1;
    return 0;
}

void VN_dbOwnerString(VN_DbInfo *db, char *out)
{
    struct stat status;
    const char *owner = "unknown";
    if (db->path && stat(db->path, &status) == 0) {
        const passwd *user = getpwuid(status.st_uid);
        // A user id without an account entry leaves `out` as it was, so the caller must put a text
        // there beforehand.
        if (!user)
            return;
        owner = user->pw_name;
    }
    // `out` must have room for 64 bytes. The prefix and the final zero leave 59 characters for the
    // name; a longer one is cut.
    snprintf(out, 64, "%s:%s", db->system ? "sys" : "loc", owner);
}

void VN_dbDirDump(VN_DbDir *dir, VN_DbInfo *only, int withChapters)
{
    for (int i = 0; i < dir->count; ++i) {
        VN_DbInfo *db = dir->dbs[i];
        // A database that is asked for is printed even if `listed` is 0, but it must be an entry
        // of this list.
        if (only ? db != only : !db->listed)
            continue;

        char owner[64] = "";
        VN_dbOwnerString(db, owner);
        printf(" Database : %s ------ [%s] \n", db->name, owner);
        printf(" Path     : %s\n", db->path);
        if (!withChapters)
            continue;

        printf(" CHAPTERS:\n");
        for (int c = 0; c < db->nbChaps; ++c) {
            const VN_DbChap &chapter = db->chaps[c];
            // Suffix and browser may be null, which %s must not be given.
            printf(" %d -> %s (.%s) %s vers=%d\n", c, chapter.name, chapter.suffix ? chapter.suffix : "",
                   chapter.browser ? chapter.browser : "", chapter.nbVersions);
        }
    }
}
