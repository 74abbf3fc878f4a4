#pragma once

#include "core/opensyst/custom_dso.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "sceneapi/scene_table.h"

// Keeps the core from showing progress and lists until the end of the block.
class ShowNoLists
{
  public:
    explicit ShowNoLists(bool isNeeded = true) : former(VN_cusDsoGetRefreshFlag())
    {
        if (isNeeded)
            VN_cusDsoSetRefreshFlag(former & ~showsLists);
    }
    ~ShowNoLists() { VN_cusDsoSetRefreshFlag(former); }
    ShowNoLists(const ShowNoLists &) = delete;
    ShowNoLists &operator=(const ShowNoLists &) = delete;

  private:
    static constexpr int showsLists = 1;
    const int former;
};

// Whether the user sees another scene than this one. Ask before the scene is made current
inline bool qln_isUnseen(const QLN_Scene *scene)
{
    return qln_sceneOfCore().dictIndex != scene->dictIndex;
}

// Until the end of the block no windows open if the user sees another scene than the one that is worked on.
class UnseenWork
{
  public:
    explicit UnseenWork(const QLN_Scene *scene)
        : unseen(qln_isUnseen(scene)), noLists(unseen),
          standalone(VN_standaloneRenderer, unseen ? 1 : VN_standaloneRenderer)
    {
    }

  private:
    const bool unseen;
    ShowNoLists noLists;
    TemporaryValue<int32_t> standalone;
};
