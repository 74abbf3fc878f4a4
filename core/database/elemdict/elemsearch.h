#pragma once

#include <stddef.h>

#include <string_view>

struct VN_ElemList;

// Searches of a chapter that don't examine every element. Objects and names are changed in many places of the system.
// Each change calls VN_elemlistNoteChange with the element's slot; a search first handles the changes since the last
// search, and compares every hit with the element itself.

int vn_elemsearchFreeSlot(VN_ElemList *list); // the lowest free slot, or -1

constexpr size_t vn_elemsearchMostDigits = 9; // longer numbers don't count as the number of a name

// The greatest number after the stem in a name or prefix of the chapter; 0: none
int vn_elemsearchGreatestNumber(VN_ElemList *list, std::string_view stem, bool inPrefixes);
void vn_elemsearchDispose(VN_ElemList *list);
