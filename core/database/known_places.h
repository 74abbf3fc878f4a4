#pragma once

#include <stdint.h>

#include <array>
#include <utility>
#include <vector>

struct __VN_Elem;
struct VN_ElemDict;

// Whose is it that an object stands elsewhere than its file says? Nobody lists what may move it. Where evaluating the scene at
// another time has brought it, it comes again, and no file has to keep that. All else is the user's, also where something moves
// the object at other times, or moves only a part of its place.

// Of a model, camera, light or wave. Bits: one for each number of its place, in the order of the source
struct vn_KnownPlace {
    const void *object = nullptr;
    std::array<float, 20> saved = {}, left = {}; // left: by the last evaluation that changed it
    std::array<float, 20> before = {};           // the evaluation that runs
    uint32_t moved = 0;                          // by time since the scene was saved
    uint32_t movedNow = 0;                       // since the last command began
};

class vn_KnownPlaces
{
  public:
    void noteSaved(const VN_ElemDict &dict);
    void noteSaved(int chapter, const __VN_Elem *elem); // others have files that say what they said
    void beginCommand(const VN_ElemDict &dict);
    bool isInUse() const { return !all[0].empty() || !all[1].empty(); }

    struct Given {
        uint32_t numbers = 0; // that are as time has left them
        uint32_t now = 0;     // that it has moved since the last command began
    };
    Given given(int chapter, const __VN_Elem *elem) const;

  private:
    friend class vn_PassingTime;
    friend class vn_PlacesAsSaved;
    std::array<std::vector<vn_KnownPlace>, 4> all; // by kind and index
    float time = -1;                               // of the last evaluation
};

// While it lives, what time has moved stands where it stood when the scene was saved. Nothing may be evaluated meanwhile
class vn_PlacesAsSaved
{
  public:
    explicit vn_PlacesAsSaved(const VN_ElemDict *dict);
    ~vn_PlacesAsSaved();
    vn_PlacesAsSaved(const vn_PlacesAsSaved &) = delete;

  private:
    std::vector<std::pair<float *, float>> now;
};

// Around each evaluation
class vn_PassingTime
{
  public:
    explicit vn_PassingTime(float time);
    ~vn_PassingTime();
    vn_PassingTime(const vn_PassingTime &) = delete;

  private:
    vn_KnownPlaces *places = nullptr; // null: nobody asks
    VN_ElemDict *dict = nullptr;
    bool isOther = false; // than that of the evaluation before
};
