#pragma once

#include <stdint.h>

enum VN_ModelType : int32_t;
struct __VN_Model;

// Where a curve or surface starts, and in which order its points come. VN_modelShift turns the points of
// the current shape; the other shapes follow by the table of the new numbers.

// Any geometry; into `table`, when there is one, go the new numbers
void vn_shiftPoints(VN_ModelType type, void *geometry, int countU, int countV, int *table);

// A copy of the current shape that VN_modelShift begins from when `fresh` is 0: so shifts for a preview don't add up. Who
// fills it frees it
extern void *vn_shiftSource;

// Point i of all shapes but the current one becomes point table[i]. The table has an entry for each point, each number
// once; else nothing happens
void vn_shapesRenumberPoints(__VN_Model *model, const int32_t *table);

// Moves the start of a curve or surface by so many points
void VN_modelShift(__VN_Model *model, int fresh, int countU, int countV);
