#pragma once

struct __VN_Dialog;
struct VN_UdfUiControls;
struct __VN_UDF;

int VN_udfEditParms(__VN_UDF *instance); // shows the dialog of its parameters; 0: there is none

// Rows of a dialog in which shaders are chosen, named and edited

// Handles a click. Returns 1 if the item belongs to these rows. item -1: only shows the rows
int VN_udfUiHandleAction(__VN_Dialog *dialog, VN_UdfUiControls *controls, int count, int item);

// Stores the typed names. Returns 0 if one is refused; the dialog must then stay open
int VN_udfUiChangeName(__VN_Dialog *dialog, VN_UdfUiControls *controls, int count);
