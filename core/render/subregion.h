#pragma once

struct VN_RenControl;

// A render of a part of the picture. The settings hold its margins as fractions of the picture; VN_doSubregion and the
// fields of dialogs (editor/render/subregion_fields.h) change them.

// Margins into pixels, for a render's working copy. ONCE: the fractions are gone. Also sets `sfoxres` and `sfoyres`
void VN_updateSubregionValues(VN_RenControl *control);

// Into 0 to 100, or 0 to the limit, with a message; 1: it was outside
int vn_testSubregionPctValue(float *value);
int vn_testSubregionPixValue(int *value, int limit);
