#pragma once

#include <span>
#include <stdint.h>
#include <variant>

struct __VN_Dialog;

// Dialogs whose items each show one value of a record. It changes only when the user accepts.
//
//     const vn_RecordField fields[] = {{3, &control.dither},                   // a check box
//                                      {6, &control.noiseamt},                 // a text
//                                      {8, &control.antalias, VN_CHOICE, 1}};  // a radio button: this one is 1
//     vn_runRecordDialog(9230, fields);

// VN_ENTRY: a pop-up shows the entry with that number, from 1; `choice` is the id of its menu
enum vn_FieldKind { VN_VALUE, VN_CHOICE, VN_ENTRY };

struct vn_RecordField {
    int item; // from 1
    std::variant<int16_t *, int32_t *, float *> value;
    vn_FieldKind kind = VN_VALUE;
    int choice = 0;
    float unit = 1; // what one of the shown units is in the record: pi/180 for degrees
};

// Whoever follows the items (`refresh`) hears only of what the user does
void vn_recordShow(__VN_Dialog *dialog, std::span<const vn_RecordField> fields);

// 1 a choice of theirs was made
int vn_recordClick(__VN_Dialog *dialog, std::span<const vn_RecordField> fields, int item);

// Greyed numbers stay as they are
void vn_recordStore(__VN_Dialog *dialog, std::span<const vn_RecordField> fields);

// A number that doesn't count now is greyed with its label and sliders, items `first` to `last`, and shows 0
void vn_recordGrey(__VN_Dialog *dialog, const vn_RecordField &number, int first, int last, bool isGreyed);

// 1 accepted. changed(dialog): before it is shown and after each click, to grey what doesn't count
int vn_runRecordDialog(int number, std::span<const vn_RecordField> fields,
                       void (*changed)(__VN_Dialog *dialog) = nullptr);
