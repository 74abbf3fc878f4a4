/*
 * Finds the weight curves of a key series and writes a client handle for each. A wrong count is
 * reported at once, but the handles that fit are still filled, so a caller may get both an error
 * and usable handles.
 */
#include "sceneapi/key_weights.h"

#include <algorithm>
#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/deform/key_series.h"
#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "sceneapi/scene.h"
#include "sceneapi/types.h"

void qln_fcurveHandle(const QLN_Scene *scene, fcurve *curve, QLN_Elem *handle)
{
    const int index = curve ? vn_indexOf(vn_elementOf(curve)) : -1;
    QLN_elemInit(handle, scene->dictIndex, scene->chapIds.id[VN_CHAP_ANIMATION], index, /*groupid=*/-1);
}

int qln_weightFcurves(const char *function, const QLN_Scene *scene, const vn_KeySeries &series, int nbKeys,
                      int count, QLN_Elem *handles)
{
    const auto complain = [=](int code, const char *text) {
        return VN_error(code, (std::string(function) + text).c_str());
    };
    const int mismatch = count == nbKeys ? 0 : complain(QLN_ERR_COUNT, " Incorrect weight count given");
    // With 3 keys and a count of 5, handles 0 to 2 are dealt with, 3 and 4 stay untouched and the
    // result is the mismatch.
    count = std::min(count, nbKeys);

    int nbFilled = 0;
    for (fcurve *curve = series ? vn_seriesFirstWeightCurve(series) : nullptr; curve && nbFilled < count;
         curve = vn_seriesNextWeightCurve(series))
        qln_fcurveHandle(scene, curve, &handles[nbFilled++]);
    if (nbFilled >= count)
        return mismatch;

    // A missing curve outranks a mismatch in the result.
    for (int i = nbFilled; i < count; ++i)
        QLN_elemInit(&handles[i], /*ed=*/-1, /*wantedChapter=*/-1, /*elemid=*/-1, /*groupid=*/-1);
    return complain(VN_ERR_ERROR, " Error getting fcurve element id");
}
