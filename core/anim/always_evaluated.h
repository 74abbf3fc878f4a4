#pragma once

#include "core/anim/updlist.h"

// As long as one lives, new frames are evaluated though the user has switched that off (vn_getRefreshObj): for work that
// goes by what comes out, and for whoever has left the scene at another frame.
class vn_AlwaysEvaluated
{
  public:
    vn_AlwaysEvaluated() { vn_setRefreshObj(1); }
    ~vn_AlwaysEvaluated() { vn_setRefreshObj(former); }
    vn_AlwaysEvaluated(const vn_AlwaysEvaluated &) = delete;
    vn_AlwaysEvaluated &operator=(const vn_AlwaysEvaluated &) = delete;

  private:
    const int former = vn_getRefreshObj();
};
