#pragma once

#include <span>

struct __VN_Dialog;

// Text fields that show numbers of a record.
struct vn_NumberField {
    int item; // from 1
    float *value;
    const char *format = "%4.3f";
    float unit = 1; // value in the record for one shown unit, such as pi/180 for degrees
};

void vn_numberFieldsShow(__VN_Dialog *dialog, std::span<const vn_NumberField> fields);

// A number is stored only if the user has typed another one, so that unchanged numbers keep all their digits.
void vn_numberFieldsStore(__VN_Dialog *dialog, std::span<const vn_NumberField> fields);
