#pragma once

struct __VN_UDF;
struct VN_CustomDialog;

// Opens the dialog of an effect or shader. 1: OK, -1: cancelled, 0 and -2: an effect failed, so test for > 0. `shader`
// and `description` may be null
int vn_cusDialogHandle(VN_CustomDialog *dialog, int edit, __VN_UDF *shader, const char *description);
