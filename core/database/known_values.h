#pragma once

#include <stdint.h>

#include <array>
#include <functional>
#include <vector>

#include "core/anim/attribute_value/parameter.h"

struct __VN_Elem;
struct vn_CurveTarget;
struct VN_ElemDict;

// Tells whether an object differs from its file because the user changed it, or only because the scene was evaluated at
// another time. Values that come from time are computed again by the next evaluation, so no file has to store them. All
// other changes are the user's, even if a curve moves the object at other times, or moves only some of its coordinates.
//
// Therefore each number of an object's place is tracked separately, and so is each setting with a curve or an
// expression.

// The bits of `timedSinceSave`, `timedInCommand` and `timedAtStart` stand for one number each
template <class Number, size_t count>
struct vn_KnownNumbers {
    const void *record = nullptr;         // the object that has these numbers
    uint32_t timedSinceSave = 0;          // changed by time since the scene was saved
    uint32_t timedInCommand = 0;          // changed by time within `command`
    uint32_t timedAtStart = 0;            // which numbers in `commandStart` also came from time
    int32_t command = 0;                  // the last command in which time changed any number
    uint32_t marks = 0;                   // VN_ModelChange of a model, before the running evaluation
    std::array<Number, count> saved = {}; // the values in the files
    // The user's values, before time changed them within the command
    std::array<Number, count> commandStart = {};
    std::array<Number, count> lastResults = {}; // the results of the last evaluation that changed them
    std::array<Number, count> before = {};      // the values before the running evaluation
};

// The position, rotation and scaling of a model, camera, light or wave
using vn_KnownTransformation = vn_KnownNumbers<float, 21>;

struct vn_KnownSetting : vn_KnownNumbers<double, 1> {
    int32_t chapter, element;
    const vn_CurveTarget *target;
};

// For undo: which numbers of a record hold a value from time, before and after a command. Bits as above
struct vn_MovedNumbers {
    const void *record;
    const vn_CurveTarget *setting; // null: the numbers are the record's place
    uint32_t before, after;
};

using vn_ElemChoice = std::function<bool(int chapter, const __VN_Elem *elem)>; // null: all elements

class vn_KnownValues
{
  public:
    // All files now contain the current values, or only those of the elements for which `written` is true
    void noteSaved(const VN_ElemDict &dict);
    void noteSaved(const VN_ElemDict &dict, const vn_ElemChoice &written);
    // Like noteSaved, but numbers that time has changed keep the old value in these files
    void noteUsersSaved(const VN_ElemDict &dict, const vn_ElemChoice &written);

    // A device has moved the element for the user, perhaps while the frame changed, so its values are the user's
    void noteSetByUser(const VN_ElemDict &dict, const __VN_Elem *elem);

    void beginCommand(const VN_ElemDict &dict);

    // Undo restores values from time as well as those of the user, and has to tell which are which
    std::vector<vn_MovedNumbers> movedInCommand(const VN_ElemDict &dict) const;
    void noteRestored(const VN_ElemDict &dict, const std::vector<vn_MovedNumbers> &moved, bool redo);
    bool isInUse() const { return changes >= 0; }

  private:
    friend class vn_PassingTime;
    friend class vn_WithoutTime;
    template <class Values, class Visit>
    static void eachKnown(Values &values, const VN_ElemDict &dict, Visit visit);
    void updateLists(const VN_ElemDict &dict);

    std::array<std::vector<vn_KnownTransformation>, 4> transformations; // by kind of object and index
    std::vector<vn_KnownSetting> settings; // sorted by chapter, element and target
    int32_t changes = -1;                  // the dictionary's count when they were listed
    int32_t command = 0, lastMoving = -1;  // numbers of this command and of the last one with changes by time
    float time = -1;                       // time of the last evaluation
};

// While an object of this class exists, the values that time has changed have their former value. Don't evaluate the
// scene meanwhile
class vn_WithoutTime
{
  public:
    enum Since { SAVE, COMMAND };
    vn_WithoutTime(const VN_ElemDict *dict, Since since, const vn_ElemChoice &choice = nullptr);
    ~vn_WithoutTime();
    vn_WithoutTime(const vn_WithoutTime &) = delete;

    bool changesAny() const { return !currentValues.empty(); }

    struct Value {
        void *record;
        vn_Field field;
        double number;
    };

  private:
    std::vector<Value> currentValues;
};

// Create one around each evaluation, or around several that belong together. Those inside of another one do nothing
class vn_PassingTime
{
  public:
    explicit vn_PassingTime(float time);
    ~vn_PassingTime();
    vn_PassingTime(const vn_PassingTime &) = delete;

  private:
    static bool isUnderWay;
    const bool isOutermost;
    vn_KnownValues *values = nullptr; // null: the scene's values aren't tracked
    VN_ElemDict *dict = nullptr;
    bool isOther = false; // the time differs from that of the last evaluation
};
