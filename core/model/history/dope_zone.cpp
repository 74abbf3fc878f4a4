// Undo for the zone of the dope sheet, which is moved along with its keys.

#include "core/anim/dopesheet.h"
#include "core/anim/dopesheet_rows.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/saved_state.h"
#include "core/database/scenefile.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/history/hand_values.h"
#include "core/model/history/state.h"
#include "core/model/view.h"
#include "core/system/user.h"

using namespace history;

namespace
{
class DopeZone : public State
{
  public:
    bool isIdle() const override { return start == VN_dopeSh.startFrame && end == VN_dopeSh.endFrame; }

    // Does nothing if the user has selected another row or other frames since.
    bool exchange(Changes &) override
    {
        const int formerStart = VN_dopeSh.startFrame, formerEnd = VN_dopeSh.endFrame;
        if (!VN_dopeSh.zoneShown || !row.isSame(vn_dopeZoneRow) ||
            (isMoved && (formerStart != movedStart || formerEnd != movedEnd)))
            return true;
        vn_dopeShowZone(vn_dopeZoneRow, start, end);
        movedStart = start;
        movedEnd = end;
        start = formerStart;
        end = formerEnd;
        isMoved = true;
        return true;
    }

  private:
    vn_DopeRow row = vn_dopeZoneRow;
    int start = VN_dopeSh.startFrame, end = VN_dopeSh.endFrame;
    int movedStart = 0, movedEnd = 0; // zone after the last undo or redo
    bool isMoved = false;
};
} // namespace

bool vn_dopeEvaluateRest()
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || vn_isLoading())
        return false;

    if (vn_savedState(dict).evaluatedAt != VN_frameToSec(VN_frameCurrent)) // as after playing recorded frames
        VN_sceneFrameUpdate(VN_frameCurrent);
    const HandValues given;
    const vn_IgnoreDopeZone wholeScene;
    given.evaluate();
    return true;
}

void vn_dopeCatchUp()
{
    if (VN_dopeSh.zoneShown && vn_dopeEvaluateRest())
        vn_user().showScene();
}

void vn_historySaveDopeZone()
{
    if (records() && VN_dopeSh.zoneShown)
        save(std::make_unique<DopeZone>());
}
