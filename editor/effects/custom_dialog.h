#pragma once

struct __VN_UDF;
struct VN_CustomDialog;

// Returned by vn_cusDialogHandle. Only ACCEPTED is above 0
enum vn_CusDialogResult : int {
    VN_CUSDIALOG_STOPPED = -2, // the effect has ended the dialog
    VN_CUSDIALOG_CANCELLED = -1,
    VN_CUSDIALOG_FAILED = 0, // the effect has reported an error
    VN_CUSDIALOG_ACCEPTED = 1
};

// Opens the dialog of an effect or shader. `shader` and `description` may be null
int vn_cusDialogHandle(VN_CustomDialog *dialog, int edit, __VN_UDF *shader, const char *description);
