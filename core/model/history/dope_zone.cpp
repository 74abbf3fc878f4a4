// The zone of the dope sheet is where its keys are: one that was dragged along with them comes back with them.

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

    // By now the user may work on another row, or with other frames.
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
    int movedStart = 0, movedEnd = 0; // where this has left it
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
        given.keepThoseInDopeZone(); // the others were given at another frame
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
