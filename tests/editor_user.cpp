// Tests of the editor have its user, as the editor itself from the moment when it opens its screen.

#include "core/system/user.h"
#include "editor/ui/user.h"

[[maybe_unused]] static vn_User *const former = vn_setUser(vn_editorUser());
