#pragma once

struct VN_RenControl;

// Renders of a part of the picture. The settings store its margins as fractions of the picture; VN_doSubregion and the
// fields of dialogs (editor/render/subregion_fields.h) change them.

// Converts the margins of a render's working copy into pixels. Call it ONCE, since it overwrites the fractions. Also
// sets `sfoxres` and `sfoyres`
void VN_updateSubregionValues(VN_RenControl *control);

// Limit a value to 0 to 100, or to 0 to `limit`, with a message; 1: it was outside
int vn_testSubregionPctValue(float *value);
int vn_testSubregionPixValue(int *value, int limit);
