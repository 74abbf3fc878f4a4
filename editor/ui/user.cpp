// What the core needs from the user (core/system/user.h), by the means of the editor. While VN_standaloneRenderer is
// set, as for scenes that the user doesn't see, the screen stays as it is.

#include "editor/ui/user.h"

#include "core/model/view.h"
#include "core/system/process.h"
#include "core/system/user.h"
#include "editor/database/dialogs.h"
#include "editor/render/render_window.h"
#include "editor/ui/event.h"
#include "editor/ui/message_field.h"
#include "editor/ui/progress_dialog.h"
#include "editor/ui/request.h"
#include "editor/ui/status.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

namespace
{
// Routes each request by the values it carries. A request made while VN_standaloneRenderer is set
// goes to the base class or does nothing, except for questions, the activity sign, the stop check
// and the picture calls, which do not test it.
class EditorUser : public vn_User
{
    int ask(const vn_Question &question) override
    {
        // The order matters: a question with a name goes to the name dialog even if it also has a
        // list. Only one with neither is judged by its lines, and without lines it counts as asked
        // during a render.
        return question.name                ? vn_askForName(question)
               : question.list              ? vn_showList(question)
               : question.lines.size() == 0 ? vn_askDuringRender(question)
                                            : vn_askInDialog(question);
    }

    void tell(const vn_Message &message) override
    {
        if (VN_standaloneRenderer)
            vn_User::tell(message);
        else if (message.seconds > 0)
            vn_tellOverPicture(message);
        else
            vn_statusShow(message);
    }

    void showProgress(const char *work, const char *part, float percent) override
    {
        // A negative percentage means that the progress is unknown, so only the work is named in
        // the status and `part` is not used.
        if (VN_standaloneRenderer)
            vn_User::showProgress(work, part, percent);
        else if (percent >= 0)
            vn_progressShow(work, part, percent);
        else
            vn_statusShowWork(work);
    }

    void showActivity() override { vn_cursorTurn(); }
    bool wantsToStop(std::initializer_list<int> buttons) override { return vn_takeStopPress(buttons); }

    void showScene(float seconds) override
    {
        if (VN_standaloneRenderer)
            return;
        if (seconds <= 0)
            return vn_showEvaluated(VN_REFRESH_ALL);
        // GL buffers its commands, so they are flushed before the pause. Otherwise the wait could
        // pass with the old picture still on the screen.
        vn_refreshNow();
        gl::gflush();
        irix::pause(seconds);
    }

    void openPicture(int width, int height, const char *title) override
    {
        vn_openPicture(width, height, title);
    }
    void showPart(const VN_Irect &part, const uint32_t *pixels) override { vn_showPicture(part, pixels); }
    void closePicture(bool waits) override { vn_closePicture(waits); }
};
} // namespace

vn_User *vn_editorUser()
{
    // Built at the first call and kept until the program ends. Callers borrow the pointer and must
    // not delete it.
    static EditorUser user;
    return &user;
}
