// Tests of the editor have its user, as the editor itself from the moment when it opens its screen. All that is told to the
// user is compared with the accepted messages.

#include "core/system/process.h"
#include "core/system/user.h"
#include "editor/ui/user.h"
#include "tests/accepted.h"
#include "tests/editor/transcript.h"

namespace
{

class ToldUser : public vn_User
{
    int ask(const vn_Question &question) override { return editor->ask(question); }
    void tell(const vn_Message &message) override
    {
        transcriptTell(message.text);
        editor->tell(message);
    }
    void showProgress(const char *work, const char *part, float percent) override
    {
        editor->showProgress(work, part, percent);
    }
    void showActivity() override { editor->showActivity(); }
    bool wantsToStop(std::initializer_list<int> buttons) override { return editor->wantsToStop(buttons); }
    void showScene(float seconds) override { editor->showScene(seconds); }
    void openPicture(int width, int height, const char *title) override
    {
        editor->openPicture(width, height, title);
    }
    void showPart(const VN_Irect &part, const uint32_t *pixels) override { editor->showPart(part, pixels); }
    void closePicture(bool waits) override { editor->closePicture(waits); }

    vn_User *const editor = vn_editorUser();
};

ToldUser user;
[[maybe_unused]] vn_User *const former = vn_setUser(&user);

} // namespace
