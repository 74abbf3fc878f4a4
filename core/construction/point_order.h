#pragma once

#include <stdint.h>

enum VN_ModelType : int32_t;
struct __VN_Model;

// Change the start of a curve or surface, and the order of its points. VN_modelShift rotates the points of the current
// shape; the other shapes follow by a table of the new numbers.

// Shifts the start of any geometry. table: receives the new number of each point; may be null.
void vn_shiftStart(VN_ModelType type, void *geometry, int countU, int countV, int *table);

// A copy of the current shape, from which VN_modelShift starts if `fromCurrent` is 0, so that the shifts of a preview
// don't add up. The code that sets it frees it.
extern void *vn_shiftSource;

// Gives point i of all shapes but the current one the number table[i]. Does nothing unless the table has each number
// exactly once.
void vn_shapesRenumberPoints(__VN_Model *model, const int32_t *table);

// Moves the start of a curve or surface by a number of points, for bezier patches of segments.
void VN_modelShift(__VN_Model *model, int fromCurrent, int countU, int countV);
