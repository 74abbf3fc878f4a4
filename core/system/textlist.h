#pragma once

#include <stdint.h>
#include <string>
#include <vector>

struct __VN_Textnode;
struct VN_DbIcon;

// Lists of texts, as dialogs show them: names of files, elements or curves, each with a mark whether it is selected.

struct VN_Textlist {
    int32_t count; // -1 after a failed read
    // owned with their texts, one zero record more than count. VN_textListDispose. A text view only
    // borrows the entries: its dialog must not free them
    __VN_Textnode *entries;
};

// rest from its users
struct __VN_Textnode {
    int32_t selected;
    int32_t kind;   // not 0 = greyed: subdirectory, heading, hidden f-curve; 0x10 work bit of VN_suffixMatch
    char *text;     // owned
    intptr_t value; // element, database or relation index, f-curve type, leaf kind, or a __VN_GrafNode*
    void *user;     // shader instance, model, access record, owned record
    void (*drawMark)(__VN_Textnode *entries, int index, int x, int y); // after the text
    VN_DbIcon *icon; // keeps it in the slot of drawMark: a field of its own
};

// 0 .hrc, 1 .mdl, 2 .scn, 3 .spl, 4 .pic, 5 .lin, 6 .txt, 7 .t3D, 8 .shp, 9 .mtr, 10 .pal, 11
// .path, 12 .col, 13 "all" = no filter, 14 .rsrc
extern const char *VN_suffix[15];

const char *vn_directoryObstacle(const char *path); // why it can't be listed, in words; null: it can
VN_Textlist *vn_textListOf(const std::vector<std::string> &texts); // new, all marked
VN_Textlist *vn_textListOfEntries(const std::vector<__VN_Textnode> &entries);   // new, with their texts
VN_Textlist *VN_directoryGet(const char *directory); // new list, never null; count -1 unreadable

// new list: directories and matching names, suffix cut
VN_Textlist *VN_suffixMatch(VN_Textlist *list, const char *suffix);
void VN_removeDirItem(VN_Textlist *list);           // keeps the plain files
void VN_textListSort(VN_Textlist *list);            // by strcmp
void VN_textListDispose(VN_Textlist **list);        // with its texts; nulls the pointer; a null list is fine
char *VN_pathNameNew(char *directory, char *entry); // new path; FREES both arguments: pass copies
