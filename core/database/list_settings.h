#pragma once

#include <stdint.h>

struct VN_ElemDict;
struct VN_ElemList;

// How the lists of databases show their elements, and in which order

enum VN_ListColumn : int32_t { VN_LIST_DATE = 3, VN_LIST_SIZE };
enum VN_ListLayout : int32_t { VN_LIST_FULL, VN_LIST_WIDE, VN_LIST_NARROW };

struct VN_ListSettings {
    int32_t listSortKey;    // = VN_ELM_TIME; VN_ElmPart
    int32_t listInfoColumn; // = VN_LIST_DATE; VN_ListColumn
    int32_t listAllCollapsed;
    int32_t listLayout; // = VN_LIST_WIDE; VN_ListLayout
    int32_t listSortAscending;
    int32_t listLastChapter; // = -1; chapter of the last browse
    int32_t listShowIcons;
    int32_t listLastVersionsOnly;
    int32_t listGroupSequences; // = 1
};

// Sort keys. For any other value all elements count as equal
enum VN_ElmPart : int32_t {
    VN_ELM_SUBDIR = 1,
    VN_ELM_EXTRA,
    VN_ELM_NAME = 4,
    VN_ELM_MAJOR_VERSION,
    VN_ELM_TIME,
    VN_ELM_FULL_NAME = 9,
    VN_ELM_PREFIX_NAME,
    VN_ELM_DIRS_LAST,
    VN_ELM_SEQUENCE, // by suffix, name without number, and number: keeps picture sequences together
    VN_ELM_SIZE,
    VN_ELM_BOX_HEIGHT,
    VN_ELM_BOX_WIDTH, // by width, then height of the box; VN_ELM_BOX_HEIGHT the other way round
    VN_ELM_SCHEM_X,
    VN_ELM_SCHEM_Y
};

void VN_elemdictSortChapNames(VN_ElemDict *dict); // fills chapterOrder

// Fills list->order; `sortKey` is a VN_ElmPart
void VN_elemlistSortChapterElements(VN_ElemList *list, int chapter, int sortKey, int ascending,
                                    int hierarchical);
