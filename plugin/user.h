#pragma once

#include <chrono>

#include "core/system/user.h"

// The user in front of the host, while the tool renders a frame. The host shows the progress, and may have no use for the
// frame any more. Messages go on to the former user.
class RenderUser : public vn_User
{
  public:
    RenderUser();
    ~RenderUser() override;
    RenderUser(const RenderUser &) = delete;

  private:
    void tell(const vn_Message &message) override { former->tell(message); }
    bool wantsToStop(std::initializer_list<int>) override;

    vn_User *const former;
    std::chrono::steady_clock::time_point asked; // the host's last answer
};
