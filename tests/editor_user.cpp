// Tests of the editor have its user, as the editor itself from the moment when it opens its screen. All that is told to the
// user is compared with the accepted messages.

#include "core/system/user.h"
#include "editor/ui/user.h"
#include "tests/editor/transcript.h"
#include "tests/heard.h"

namespace
{

class ToldUser : public PassingUser
{
    using PassingUser::PassingUser;
    void tell(const vn_Message &message) override
    {
        transcriptTell(message.text);
        next->tell(message);
    }
};

ToldUser user(vn_editorUser());
[[maybe_unused]] vn_User *const former = vn_setUser(&user);

} // namespace
