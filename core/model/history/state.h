#pragma once

#include <memory>
#include <stddef.h>
#include <vector>

#include "core/database/file_name.h"
#include "core/model/graflist.h"

struct __VN_Model;

// What the undo history holds: one saved state each, in the order in which they were saved.

namespace history
{

struct Changes {
    bool placement = false, geometry = false, values = false;
    bool hasTakenAway = false; // objects, whose animation may have left empty files
};

class State
{
  public:
    State() = default;
    State(const State &) = delete;
    State &operator=(const State &) = delete;
    virtual ~State() = default;

    // What is there goes in, what was saved comes out. An object that has gone is passed over. False: the step can't be
    // replayed any further
    virtual bool exchange(Changes &changes) = 0;

    virtual void settle() {} // the command is over: what it left alone needs no room
    // Whether all is as it was saved. Such states leave the step at the end of the command, and an empty step goes
    virtual bool isIdle() const { return false; }

    // What it holds values of. Where a later state holds others of the same, these are neither settled nor idle: between
    // the two something else was there. None: it may be anything
    virtual std::vector<const void *> subjects() const { return {}; }

    virtual size_t bytes() const { return 0; }           // of memory, where it can be much
    virtual const void *made() const { return nullptr; } // the object that the step made
    virtual const void *joined() const
    {
        return nullptr;
    } // the model that it gave a father, or took one from
    virtual const void *dressed() const { return nullptr; }  // whose materials it holds
    virtual const void *papered() const { return nullptr; }  // whose textures it holds
    virtual const void *shaped() const { return nullptr; }   // whose shapes it holds
    virtual const void *reshaped() const { return nullptr; } // whose geometry it holds
};

bool records(); // neither off nor replaying
void save(std::unique_ptr<State> state);

// Of objects that a command made: undone last and done again first, since the rest of the step speaks of them
void saveFirst(std::unique_ptr<State> state);

// Whether the step under way tells it already
bool stepMade(const void *object);
bool stepJoined(const void *model);
bool stepDressed(const void *model);
bool stepPapered(const void *wearer);
bool stepShaped(const void *model);
bool stepReshaped(const void *model);
void keepPlaces(); // before a command that saves later: where the boxes of the schematic stand
__VN_GrafNode *nodeToSave(__VN_Model *model); // null: no command is open, or it has made the model itself
std::unique_ptr<State> copyGeometry(const __VN_GrafNode *node);
std::unique_ptr<State> copyClusters(const __VN_GrafNode *node);
size_t geometryBytes(const __VN_Model *model); // about
int saveClusters(const __VN_GrafNode *node);   // with the user data of points and polygons; 0 no geometry

// An object of the scene. Its node changes when it is deleted and comes back, so it is looked up each time
class Object
{
  public:
    explicit Object(const __VN_GrafNode *node);
    __VN_GrafNode *node() const; // null: it isn't in the scene now
    __VN_Model *model() const;   // null then, or another kind of object
    const void *record() const { return data; }
    bool comesAsAnother() const { return names != nullptr; } // with another record, when undo brings it back
    bool operator==(const Object &other) const;

  private:
    void *data;
    VN_GrafType type;
    int serial = 0; // of a model: another one may have got its address
    std::shared_ptr<const vn_FileName> names; // of an animation or a named selection, which undo makes anew
};

} // namespace history
