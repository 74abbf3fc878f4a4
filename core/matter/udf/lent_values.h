#pragma once

#include <utility>

#include "core/matter/udf.h"
#include "core/opensyst/custom_dialog.h"

// A shader has one dialog for all its instances. This lends the values of an instance to the dialog, and afterwards
// gives them back with the user's changes.
class vn_LentValues
{
  public:
    vn_LentValues(VN_CustomDialog *dialog, __VN_UDF *instance) : dialog(dialog), instance(instance)
    {
        std::swap(dialog->values.next, instance->values);
    }
    ~vn_LentValues() { std::swap(dialog->values.next, instance->values); }
    vn_LentValues(const vn_LentValues &) = delete;
    vn_LentValues &operator=(const vn_LentValues &) = delete;

  private:
    VN_CustomDialog *dialog;
    __VN_UDF *instance;
};

// Returns the shader's dialog if the instance has parameters to show in it, else null.
VN_CustomDialog *vn_udfDialogOf(__VN_UDF *instance);
