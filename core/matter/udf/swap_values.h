#pragma once

#include <utility>

#include "core/dialog/value_dialog.h"
#include "core/matter/udf.h"

// A shader has one dialog for all its instances. While an object of this class lives, the dialog has the values of
// one instance; then they return to the instance, with the user's changes.
class vn_SwapValues
{
  public:
    vn_SwapValues(VN_CustomDialog *dialog, __VN_UDF *instance) : dialog(dialog), instance(instance)
    {
        std::swap(dialog->values.next, instance->values);
    }
    ~vn_SwapValues() { std::swap(dialog->values.next, instance->values); }
    vn_SwapValues(const vn_SwapValues &) = delete;
    vn_SwapValues &operator=(const vn_SwapValues &) = delete;

  private:
    VN_CustomDialog *dialog;
    __VN_UDF *instance;
};

// Returns the shader's dialog if the instance has parameters to show in it, else null.
VN_CustomDialog *vn_udfDialogOf(__VN_UDF *instance);
