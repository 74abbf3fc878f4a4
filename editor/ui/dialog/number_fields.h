#pragma once

#include <span>

struct __VN_Dialog;

// Text edits that show numbers of a record.
struct vn_NumberField {
    int item; // from 1
    float *value;
    const char *format = "%4.3f";
    float unit = 1; // what one of the shown units is in the record: pi/180 for degrees
};

void vn_numberFieldsShow(__VN_Dialog *dialog, std::span<const vn_NumberField> fields);

// A number stays as exact as it was unless somebody typed another one.
void vn_numberFieldsStore(__VN_Dialog *dialog, std::span<const vn_NumberField> fields);
