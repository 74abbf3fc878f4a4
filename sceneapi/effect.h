#pragma once

// All that a custom effect in a shared object needs. The effect is compiled against this header and linked with
// nothing: it finds the functions in the system that loads it. The effect's own functions are `extern "C"` and named in
// its description, NAME.cus; samples/effects has an effect with both.
//
//     extern "C" int update(const __VN_CustomContext *context)
//     {
//         ...
//         return QLN_EFFECT_FINE;
//     }

#include "core/database/reldict.h"
#include "core/dialog/dialog.h"
#include "core/dialog/on_screen.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/opensyst/call_state.h"
#include "core/opensyst/custom_dialog.h"
#include "core/system/manipulation.h"
#include "core/system/progress.h"
#include "core/system/question.h"
#include "sceneapi/context.h"
#include "sceneapi/element.h"
#include "sceneapi/model.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/redraw.h"
#include "sceneapi/scene.h"
#include "sceneapi/types.h"
#include "sceneapi/vertices.h"

// What the functions of an effect return. After FATAL and STOP the effect isn't called any more; FATAL also tells the
// user
enum QLN_EffectAnswer { QLN_EFFECT_FINE = 0, QLN_EFFECT_FATAL = 95, QLN_EFFECT_STOP = 124 };
