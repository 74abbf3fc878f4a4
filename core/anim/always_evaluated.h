#pragma once

#include "core/anim/updlist.h"

// While an object of this class lives, new frames are evaluated even if the user has switched that off
// (vn_evaluationIsEnabled). For code that needs the results, and for code that has left the scene at another frame.
class vn_AlwaysEvaluated
{
  public:
    vn_AlwaysEvaluated() { vn_enableEvaluation(1); }
    ~vn_AlwaysEvaluated() { vn_enableEvaluation(former); }
    vn_AlwaysEvaluated(const vn_AlwaysEvaluated &) = delete;
    vn_AlwaysEvaluated &operator=(const vn_AlwaysEvaluated &) = delete;

  private:
    const int former = vn_evaluationIsEnabled();
};
