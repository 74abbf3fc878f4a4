#pragma once

#include "core/model/history.h"

// All that is done while it lives becomes one step of the undo history, as for each action of a user
class OneCommand
{
  public:
    OneCommand() : opened(vn_historyBeginCommand("Test")) {}
    ~OneCommand()
    {
        if (opened)
            vn_historyEndCommand();
    }
    OneCommand(const OneCommand &) = delete;

  private:
    const int opened;
};

template <class Act>
auto inOneCommand(Act act)
{
    const OneCommand command;
    return act();
}
