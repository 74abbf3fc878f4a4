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

void vn_dopeCatchUp()
{
    VN_ElemDict *dict = vn_currentDict();
    if (!VN_dopeSh.zoneShown || !dict || vn_isLoading())
        return;

    HandValues given;
    if (vn_savedState(dict).wholeEvaluatedAt != VN_frameToSec(VN_frameCurrent))
        given.keepThoseInDopeZone(); // the other values were set at another frame
    const vn_DopeZoneAside wholeScene;
    HandValues::Held held(given);
    VN_sceneRefresh();
    if (held.releaseMoved())
        VN_sceneRefresh();
}

void vn_historySaveDopeZone()
{
    if (records() && VN_dopeSh.zoneShown)
        save(std::make_unique<DopeZone>());
}
