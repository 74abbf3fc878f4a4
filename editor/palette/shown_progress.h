/*
 * Keeps a progress window open for as long as an object lives, and connects it with a task through
 * a callback whose result tells the task whether to go on.
 */
#pragma once

#include <string>
#include <utility>

#include "core/picture/reduce_colours.h"
#include "core/system/progress.h"
#include "editor/ui/keymode.h"

// Shows the progress of a task until the user presses the escape key
class vn_ShownProgress
{
  public:
    explicit vn_ShownProgress(const char *title) { VN_dialogInProgressOpen(title); }
    ~vn_ShownProgress() { VN_dialogInProgressClose(); }
    vn_ShownProgress(const vn_ShownProgress &) = delete;

    // The callback refers to this object and must not outlive it.
    vn_Progress callbackFor(const std::string &label)
    {
        return [this, label](int percent) {
            // Updates the window only when the percentage changes.
            if (std::exchange(last, percent) != percent)
                VN_dialogInProgressSet(label.c_str(), float(percent));
            return !VN_isSupraModeValid(VN_KEYMODE_ESCAPEMODE);
        };
    }

  private:
    int last = -1;
};
