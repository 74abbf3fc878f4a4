#pragma once

struct __VN_Dialog;
struct VN_UdfUiControls;

// Rows of a dialog in which shaders are chosen, named and edited

// 1 when the item was theirs; item -1 shows the rows
int VN_udfUiHandleAction(__VN_Dialog *dialog, VN_UdfUiControls *controls, int count, int item);

// Takes the typed names; 0 refused: keep the dialog open
int VN_udfUiChangeName(__VN_Dialog *dialog, VN_UdfUiControls *controls, int count);
