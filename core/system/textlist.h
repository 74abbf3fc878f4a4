#pragma once

#include <stdint.h>
#include <string>
#include <vector>

struct __VN_Textnode;
struct VN_DbIcon;

// Lists of texts as dialogs show them: names of files, elements or curves. Each has a mark that tells whether it is
// selected.

struct VN_Textlist {
    int32_t count; // -1 after a failed read
    // The entries with their texts, and one more that is all zero at the end. Free them with VN_textListDispose. A text
    // view only borrows them: its dialog must not free them
    __VN_Textnode *entries;
};

// One text of a list
struct __VN_Textnode {
    int32_t selected;
    int32_t kind;   // not 0: greyed out, as a folder, a heading or a hidden f-curve
    char *text;     // owned
    intptr_t value; // element, database or relation index, f-curve type, leaf kind, or a __VN_GrafNode*
    void *user;     // shader instance, model, access record, owned record
    void (*drawMark)(__VN_Textnode *entries, int index, int x, int y); // after the text
    VN_DbIcon *icon; // of the file, or null
    int32_t isDone;  // a running command has finished with its file
};

// Suffixes of files, such as ".hrc"; "all" stands for any file
extern const char *VN_suffix[15];

const char *vn_directoryObstacle(const char *path); // says why the folder can't be listed; null: it can
VN_Textlist *vn_textListOf(const std::vector<std::string> &texts); // a new list with all texts selected

// A new list that takes over the texts
VN_Textlist *vn_textListOfEntries(const std::vector<__VN_Textnode> &entries);
VN_Textlist *VN_directoryGet(const char *directory); // a new list, never null; count -1: the folder can't be read

// A new list with the folders and with the files that have the suffix, which is cut off
VN_Textlist *VN_suffixMatch(VN_Textlist *list, const char *suffix);
void VN_removeDirItem(VN_Textlist *list);           // leaves only plain files in the list
void VN_textListSort(VN_Textlist *list);            // by strcmp
void VN_textListDispose(VN_Textlist **list);        // frees list and texts and sets *list to null, which it may be
char *VN_pathNameNew(char *directory, char *entry); // a new path. Frees both arguments: pass copies
