/*
 * Lets a test listen to what the program tells its user. PassingUser forwards each call to the
 * next user, and Heard puts itself in front of the current one while it lives, giving messages to
 * a function if VN_standaloneRenderer is set. Neither owns the next user, which must outlive them.
 */
#pragma once

#include <functional>
#include <utility>

#include "core/system/process.h"
#include "core/system/user.h"

// Hands everything on to another user. Tests derive from it to notice some of it
class PassingUser : public vn_User
{
  public:
    explicit PassingUser(vn_User *next) : next(next) {}

  protected:
    int ask(const vn_Question &question) override { return next->ask(question); }
    void tell(const vn_Message &message) override { next->tell(message); }
    void showProgress(const char *work, const char *part, float percent) override
    {
        next->showProgress(work, part, percent);
    }
    void showActivity() override { next->showActivity(); }
    bool wantsToStop(std::initializer_list<int> buttons) override { return next->wantsToStop(buttons); }
    void showScene(float seconds) override { next->showScene(seconds); }
    void openPicture(int width, int height, const char *title) override
    {
        next->openPicture(width, height, title);
    }
    void showPart(const VN_Irect &part, const uint32_t *pixels) override { next->showPart(part, pixels); }
    void closePicture(bool waits) override { next->closePicture(waits); }

    vn_User *const next;
};

// Hears what programs without a screen tell their user, while this object lives. All else goes on to the former user.
class Heard : public PassingUser
{
  public:
    using Hear = std::function<void(const vn_Message &)>;
    // The former user is fetched before this object takes its place; otherwise it would forward to
    // itself without end. Since the destructor puts that user back, nested objects must end in the
    // reverse order of their creation.
    explicit Heard(Hear hear) : PassingUser(&vn_user()), hear(std::move(hear)) { vn_setUser(this); }
    ~Heard() override { vn_setUser(next); }
    Heard(const Heard &) = delete;

  private:
    void tell(const vn_Message &message) override
    {
        if (VN_standaloneRenderer)
            hear(message);
        else
            next->tell(message);
    }
    void showProgress(const char *work, const char *part, float percent) override
    {
        // The qualified name calls the base class's own version, so the former user doesn't see
        // this progress.
        if (VN_standaloneRenderer)
            vn_User::showProgress(work, part, percent);
        else
            next->showProgress(work, part, percent);
    }

    const Hear hear;
};
