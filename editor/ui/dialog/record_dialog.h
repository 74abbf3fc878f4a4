#pragma once

#include <span>
#include <stdint.h>
#include <variant>

struct __VN_Dialog;

// Dialogs in which each item shows a value of a record. The record changes only if the user accepts.
//
//     const vn_RecordField fields[] = {{3, &control.dither},                   // a check box
//                                      {6, &control.noiseamt},                 // a text
//                                      {8, &control.antalias, VN_CHOICE, 1}};  // a radio button for the value 1
//     vn_runRecordDialog(9230, fields);

// VN_ENTRY: the value is the number of a pop-up menu's entry, from 1; `choice` is the id of the menu
enum vn_FieldKind { VN_VALUE, VN_CHOICE, VN_ENTRY };

struct vn_RecordField {
    int item; // from 1
    std::variant<int16_t *, int32_t *, float *> value;
    vn_FieldKind kind = VN_VALUE;
    int choice = 0;
    float unit = 1; // value in the record for one shown unit, such as pi/180 for degrees
};

// Doesn't call the `refresh` functions of the items: these report only changes by the user
void vn_recordShow(__VN_Dialog *dialog, std::span<const vn_RecordField> fields);

// Handles a click on an item; true: it was one of the choices
bool vn_recordClick(__VN_Dialog *dialog, std::span<const vn_RecordField> fields, int item);

// Greyed numbers are not stored
void vn_recordStore(__VN_Dialog *dialog, std::span<const vn_RecordField> fields);

// Greys a number that has no effect at present, with its label and sliders (items `first` to `last`), and shows 0
void vn_recordGrey(__VN_Dialog *dialog, const vn_RecordField &number, int first, int last, bool isGreyed);

// Returns true if accepted. changed(dialog) is called before the dialog is shown and after each click, to grey items
// without effect
bool vn_runRecordDialog(int number, std::span<const vn_RecordField> fields,
                        void (*changed)(__VN_Dialog *dialog) = nullptr);
