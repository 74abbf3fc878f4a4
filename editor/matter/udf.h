#pragma once

struct __VN_Dialog;
struct VN_UdfUiControls;

// ---- Shader rows of dialogs

// 1 when the item was theirs; item -1 shows the rows
int VN_udfUiHandleAction(__VN_Dialog *dialog, VN_UdfUiControls *controls, int count, int item);

// takes the typed names; 0 refused: keep the dialog open
int VN_udfUiChangeName(__VN_Dialog *dialog, VN_UdfUiControls *controls, int count);
