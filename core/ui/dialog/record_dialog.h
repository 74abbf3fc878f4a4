#pragma once

#include <stdint.h>

#include <span>
#include <variant>

struct __VN_Dialog;

// Dialogs whose items each show one value of a record. It changes only when the user accepts.
//
//     const vn_RecordField fields[] = {{3, &control.dither},                   // a check box
//                                      {6, &control.noiseamt},                 // a text
//                                      {8, &control.antalias, VN_CHOICE, 1}};  // a radio button: this one is 1
//     vn_runRecordDialog(9230, fields);

enum vn_FieldKind { VN_VALUE, VN_CHOICE };

struct vn_RecordField {
    int item; // from 1
    std::variant<int16_t *, int32_t *, float *> value;
    vn_FieldKind kind = VN_VALUE;
    int choice = 0;
};

void vn_recordShow(__VN_Dialog *dialog, std::span<const vn_RecordField> fields);
int vn_recordClick(__VN_Dialog *dialog, std::span<const vn_RecordField> fields, int item); // 1: it was theirs
void vn_recordStore(__VN_Dialog *dialog, std::span<const vn_RecordField> fields);

// 1 accepted. changed(dialog): before it is shown and after each click, to grey what doesn't count
int vn_runRecordDialog(int number, std::span<const vn_RecordField> fields,
                       void (*changed)(__VN_Dialog *dialog) = nullptr);
