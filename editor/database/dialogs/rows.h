#pragma once

#include <stdint.h>
#include <string>
#include <vector>

struct __VN_Elem;
struct __VN_Textnode;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_ListSettings;
struct VN_Textlist;

// The rows of the database dialogs. Each level that the user walks through has its list: all databases, the chapters of
// one, the elements of a chapter, the files of a directory elsewhere. All of them replace *list.

enum VN_DbLevel : int32_t {
    VN_DBLEVEL_DATABASES,
    VN_DBLEVEL_CHAPTERS,
    VN_DBLEVEL_ELEMENTS,
    VN_DBLEVEL_FILES,
    VN_DBLEVEL_EFFECTS, // executables of custom effects
    VN_DBLEVEL_DRIVERS  // of channels
};

// What the browser is opened for
enum VN_DbMode : int32_t {
    VN_DBMODE_PLACE, // to save in, or the name of an element there
    VN_DBMODE_LOAD,
    VN_DBMODE_SAVE,
    VN_DBMODE_INFORMATION = 4, // on the elements of a scene
    VN_DBMODE_MANAGER,
    VN_DBMODE_EXCHANGE = 9,
    VN_DBMODE_LOAD_ELEMENT = 11,
    VN_DBMODE_LOAD_LATEST,        // version of a scene
    VN_DBMODE_LOAD_FILTERED = 14, // animation: only the tracks that the user wants
    VN_DBMODE_INSERT = 15,        // one element of a scene
    VN_DBMODE_SAVE_PICTURE = 17,
    VN_DBMODE_LOAD_PICTURE,
    VN_DBMODE_LOAD_FILE, // these three know no databases
    VN_DBMODE_SAVE_FILE,
    VN_DBMODE_SELECT_FILE
};

// Values of rows that lead elsewhere; from 0 on it is the index of a database, chapter or element
enum VN_DbRow : int32_t {
    VN_DBROW_PARENT = -1,
    VN_DBROW_DATABASES = -2, // this one and those down to the root stand in lists of directories
    VN_DBROW_HOME = -3,
    VN_DBROW_ROOT = -4,
    VN_DBROW_START = -5,
    VN_DBROW_NO_ACCESS = -2,       // of databases
    VN_DBROW_INVALID = -3,         // of databases: less the index
    VN_DBROW_FOLDER = -2,          // of elements: less the index in subDirs
    VN_DBROW_UNKNOWN_CHAPTER = -99 // that the dictionary doesn't have
};

struct VN_DbRowText {
    std::string text;
    int value;
    bool isGreyed = false, isSelected = false;
    void (*drawMark)(__VN_Textnode *entries, int index, int x, int y) = nullptr;
};
void vn_dbSetRows(VN_Textlist **list, const std::vector<VN_DbRowText> &rows);

void vn_dbListDatabases(VN_Textlist **list, bool withOwner, int mode, bool withParent = true);

// db null: the chapters of a scene that have elements
void vn_dbListChapters(VN_DbInfo *db, VN_ElemDict *dict, bool withParent, int mode, VN_Textlist **list);
bool vn_dbIsOffered(int chapter, int mode);
void vn_dbListDirectory(VN_ElemDict *dict, VN_ElemList *files, bool withShortcuts, int mode,
                        VN_Textlist **list);

// ---- Of elements and files

VN_ListSettings *vn_dbListSettings(VN_ElemDict *dict, int chapter); // databases list pictures in another way
bool vn_dbIsPictureChapter(int chapter);
bool vn_dbIsDirectory(const VN_ElemList *list, int index); // among the files of a directory

// What stands for an element or file: 57 characters
enum class VN_DbLine { element, flat, file };
std::string vn_dbLine(const VN_ListSettings &settings, bool isScene, const __VN_Elem *elem, bool isPicture,
                      VN_DbLine kind);

// Numbered pictures of one name become one: the first stands for them, with their range; the others aren't shown. Each
// one's inSequence is the next one's index + 1, as vn_dbElementsOfRow wants it
void vn_dbFoldSequences(VN_ElemDict *dict, VN_ElemList *list, int chapter);

void vn_dbDrawLock(__VN_Textnode *entries, int index, int x, int y); // a __VN_Textnode::drawMark
