#pragma once

#include <stdint.h>

#include <array>
#include <functional>
#include <vector>

#include "core/anim/attribute_value/parameter.h"

struct __VN_Elem;
struct vn_CurveTarget;
struct VN_ElemDict;

// Whose is it that an object has another value than its file says? Nobody lists what may change it. What evaluating the scene at
// another time has made of a value comes again, and no file has to keep it. All else is the user's, also where something moves
// the object at other times, or moves only a part of its place.
//
// So the numbers of a place are known one by one, and so is each setting that a curve or a formula drives.

// Bits: one for each number
template <class Number, size_t count>
struct vn_KnownNumbers {
    const void *record = nullptr;          // whose they are
    uint32_t moved = 0;                    // by time since the scene was saved
    uint32_t movedNow = 0;                 // within `command`
    uint32_t givenBegun = 0;               // of `begun`: time had given them, too
    int32_t command = 0;                   // the last one in which time moved any
    uint32_t marks = 0;                    // VN_ModelChange of a model, before the evaluation that runs
    std::array<Number, count> saved = {};  // as files have them
    std::array<Number, count> begun = {};  // before time moved them within the command: as the user had them
    std::array<Number, count> left = {};   // by the last evaluation that moved them
    std::array<Number, count> before = {}; // the evaluation that runs
};

// Of a model, camera, light or wave
using vn_KnownPlace = vn_KnownNumbers<float, 21>;

struct vn_KnownSetting : vn_KnownNumbers<double, 1> {
    int32_t chapter, element;
    const vn_CurveTarget *target;
};

// What time has moved of a record within a command, and whether it had given that before, too. Bits as above
struct vn_MovedNumbers {
    const void *record;
    const vn_CurveTarget *setting; // null: of its place
    uint32_t before, after;
};

using vn_ElemChoice = std::function<bool(int chapter, const __VN_Elem *elem)>; // null: all

class vn_KnownValues
{
  public:
    // Files say all as it is now; or what was written, while others have files that say what they said
    void noteSaved(const VN_ElemDict &dict);
    void noteSaved(const VN_ElemDict &dict, const vn_ElemChoice &written);
    // ... but for what time has moved, which these files still have as it was
    void noteUsersSaved(const VN_ElemDict &dict, const vn_ElemChoice &written);

    // A device has moved it for the user, who may have gone to another frame meanwhile
    void noteUsers(const VN_ElemDict &dict, const __VN_Elem *elem);

    void beginCommand(const VN_ElemDict &dict);

    // For undo, which gives back what time had given as well as what the user had
    std::vector<vn_MovedNumbers> movedInCommand(const VN_ElemDict &dict) const;
    void noteGivenBack(const VN_ElemDict &dict, const std::vector<vn_MovedNumbers> &moved, bool redo);
    bool isInUse() const { return changes >= 0; }

  private:
    friend class vn_PassingTime;
    friend class vn_WithoutTime;
    template <class Values, class Visit>
    static void each(Values &values, const VN_ElemDict &dict, Visit visit);
    void keepUp(const VN_ElemDict &dict);

    std::array<std::vector<vn_KnownPlace>, 4> places; // by kind and index
    std::vector<vn_KnownSetting> settings;            // in order of chapter, element and target
    int32_t changes = -1;                             // of the dictionary, when they were listed
    int32_t command = 0, lastMoving = -1; // its number, and that of the last one in which time moved any
    float time = -1;                      // of the last evaluation
};

// While it lives, what time has moved is as it was before. Nothing may be evaluated meanwhile
class vn_WithoutTime
{
  public:
    enum Since { SAVE, COMMAND };
    vn_WithoutTime(const VN_ElemDict *dict, Since since, const vn_ElemChoice &choice = nullptr);
    ~vn_WithoutTime();
    vn_WithoutTime(const vn_WithoutTime &) = delete;

    bool changesAny() const { return !now.empty(); }

    struct Value {
        void *record;
        vn_Field field;
        double number;
    };

  private:
    std::vector<Value> now;
};

// Around each evaluation, or around several that lead to one. Those within another one belong to it
class vn_PassingTime
{
  public:
    explicit vn_PassingTime(float time);
    ~vn_PassingTime();
    vn_PassingTime(const vn_PassingTime &) = delete;

  private:
    static bool isUnderWay;
    const bool isOutermost;
    vn_KnownValues *values = nullptr; // null: nobody asks
    VN_ElemDict *dict = nullptr;
    bool isOther = false; // than that of the evaluation before
};
