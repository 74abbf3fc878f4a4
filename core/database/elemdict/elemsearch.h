#pragma once

#include <stddef.h>

#include <string_view>

struct VN_ElemList;

// Searches of a chapter that don't look at every element. Objects and names are written from all over the
// system: whoever writes one leaves the element's place with VN_elemlistNoteChange, each search reads the
// notes that it has not seen yet, and every hit is compared with the element itself.

int vn_elemsearchFreeSlot(VN_ElemList *list); // the lowest free slot, or -1

constexpr size_t vn_elemsearchMostDigits = 9; // longer numbers are nobody's counter

// the greatest number that follows the stem in a name, or prefix, of the chapter; 0 none
int vn_elemsearchGreatestNumber(VN_ElemList *list, std::string_view stem, bool inPrefixes);
void vn_elemsearchDispose(VN_ElemList *list);
