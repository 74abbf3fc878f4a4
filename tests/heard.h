#pragma once

#include <functional>
#include <utility>

#include "core/system/process.h"
#include "core/system/user.h"

// Hears what programs without a screen tell their user, while this object lives. All else goes on to the former user.
class Heard : public vn_User
{
  public:
    using Hear = std::function<void(const vn_Message &)>;
    explicit Heard(Hear hear) : hear(std::move(hear)), former(vn_setUser(this)) {}
    ~Heard() override { vn_setUser(former); }
    Heard(const Heard &) = delete;

  private:
    int ask(const vn_Question &question) override { return former->ask(question); }
    void tell(const vn_Message &message) override
    {
        if (VN_standaloneRenderer)
            hear(message);
        else
            former->tell(message);
    }
    void showProgress(const char *work, const char *part, float percent) override
    {
        if (VN_standaloneRenderer)
            vn_User::showProgress(work, part, percent);
        else
            former->showProgress(work, part, percent);
    }
    void showActivity() override { former->showActivity(); }
    bool wantsToStop(std::initializer_list<int> buttons) override { return former->wantsToStop(buttons); }
    void showScene(float seconds) override { former->showScene(seconds); }
    void openPicture(int width, int height, const char *title) override
    {
        former->openPicture(width, height, title);
    }
    void showPart(const VN_Irect &part, const uint32_t *pixels) override { former->showPart(part, pixels); }
    void closePicture(bool waits) override { former->closePicture(waits); }

    const Hear hear;
    vn_User *const former;
};
