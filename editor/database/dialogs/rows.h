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

// The rows of the database dialogs. Each level has its own list: all databases, the chapters of a database, the
// elements of a chapter, or the files of another directory. The functions replace *list.

enum VN_DbLevel : int32_t {
    VN_DBLEVEL_DATABASES,
    VN_DBLEVEL_CHAPTERS,
    VN_DBLEVEL_ELEMENTS,
    VN_DBLEVEL_FILES,
    VN_DBLEVEL_EFFECTS, // executables of custom effects
    VN_DBLEVEL_DRIVERS  // channel drivers
};

// The purpose for which the browser is opened
enum VN_DbMode : int32_t {
    VN_DBMODE_PLACE, // to choose a place to save in, or the name of an element there
    VN_DBMODE_LOAD,
    VN_DBMODE_SAVE,
    VN_DBMODE_INFORMATION = 4, // on the elements of a scene
    VN_DBMODE_MANAGER,
    VN_DBMODE_EXCHANGE = 9,
    VN_DBMODE_LOAD_ELEMENT = 11,
    VN_DBMODE_LOAD_LATEST,        // latest version of a scene
    VN_DBMODE_LOAD_FILTERED = 14, // animation, with the track filter
    VN_DBMODE_INSERT = 15,        // one element of a scene
    VN_DBMODE_SAVE_PICTURE = 17,
    VN_DBMODE_LOAD_PICTURE,
    VN_DBMODE_LOAD_FILE, // this mode and the next two show no databases
    VN_DBMODE_SAVE_FILE,
    VN_DBMODE_SELECT_FILE
};

// Values of rows that lead to another place. Values from 0 on are the index of a database, chapter or element
enum VN_DbRow : int32_t {
    VN_DBROW_PARENT = -1,
    VN_DBROW_DATABASES = -2, // DATABASES, HOME, ROOT and START are used in lists of directories
    VN_DBROW_HOME = -3,
    VN_DBROW_ROOT = -4,
    VN_DBROW_START = -5,
    VN_DBROW_NO_ACCESS = -2,       // for databases
    VN_DBROW_INVALID = -3,         // in lists of databases: this value minus the index
    VN_DBROW_FOLDER = -2,          // in lists of elements: this value minus the index in subDirs
    VN_DBROW_UNKNOWN_CHAPTER = -99 // a chapter that isn't in the dictionary
};

struct VN_DbRowText {
    std::string text;
    int value;
    bool isGreyed = false, isSelected = false;
    void (*drawMark)(__VN_Textnode *entries, int index, int x, int y) = nullptr;
};
void vn_dbSetRows(VN_Textlist **list, const std::vector<VN_DbRowText> &rows);

void vn_dbListDatabases(VN_Textlist **list, bool withOwner, int mode, bool withParent = true);

// db null: lists the chapters of the scene that have elements
void vn_dbListChapters(VN_DbInfo *db, VN_ElemDict *dict, bool withParent, int mode, VN_Textlist **list);
bool vn_dbIsOffered(int chapter, int mode);
void vn_dbListDirectory(VN_ElemDict *dict, VN_ElemList *files, bool withShortcuts, int mode,
                        VN_Textlist **list);

// ---- Elements and files

VN_ListSettings *vn_dbListSettings(VN_ElemDict *dict, int chapter); // pictures have their own
bool vn_dbIsPictureChapter(int chapter);
bool vn_dbIsDirectory(const VN_ElemList *list, int index); // index: of a file in the list

// Returns the text of the row for an element or file, 57 characters long
enum class VN_DbLine { element, flat, file };
std::string vn_dbLine(const VN_ListSettings &settings, bool isScene, const __VN_Elem *elem, bool isPicture,
                      VN_DbLine kind);

// Shows numbered pictures with the same name as one row: the first one with the range of frames; the others are hidden.
// The nextInSequence of each picture becomes the index of the next one + 1, for vn_dbElementsOfRow()
void vn_dbFoldSequences(VN_ElemDict *dict, VN_ElemList *list, int chapter);

// For __VN_Textnode::drawMark. The box marks unsaved elements, and files that a running command has finished with
void vn_dbDrawLock(__VN_Textnode *entries, int index, int x, int y);
void vn_dbDrawDirty(__VN_Textnode *entries, int index, int x, int y);
