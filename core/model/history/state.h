#pragma once

#include <memory>
#include <stddef.h>
#include <vector>

#include "core/database/file_name.h"
#include "core/model/graflist.h"

struct __VN_Model;

// The undo history consists of saved states, in the order in which they were saved.

namespace history
{

struct Changes {
    bool placement = false, geometry = false;
    bool hasRemovedObjects = false; // removed objects, so that animation files may be empty now
};

class State
{
  public:
    State() = default;
    State(const State &) = delete;
    State &operator=(const State &) = delete;
    virtual ~State() = default;

    // Exchanges the saved state with the present one; an object that was deleted is skipped. Returns false if the step
    // can't be replayed any further
    virtual bool exchange(Changes &changes) = 0;

    virtual void shrink() {} // called at the end of the command: frees what the command didn't change
    // Whether nothing has changed since the state was saved. Such states are dropped at the end of the command, and so
    // is a step without states
    virtual bool isIdle() const { return false; }

    // The objects whose values this state holds. If a later state has one of the same objects, this state neither
    // shrinks nor counts as idle, since the object had other values in between. Empty: any object
    virtual std::vector<const void *> subjects() const { return {}; }

    virtual size_t bytes() const { return 0; }                    // size in memory, if it may be large
    virtual const void *newObject() const { return nullptr; }     // the new object, if the state saves one
    virtual const void *parentedModel() const { return nullptr; } // the model that got or lost its father
    virtual const void *materialOwner() const { return nullptr; } // the object whose materials it holds
    virtual const void *textureOwner() const { return nullptr; }  // the object whose textures it holds
    virtual const void *shapeOwner() const { return nullptr; }    // the model whose shapes it holds
    virtual const void *geometryOwner() const { return nullptr; } // the model whose geometry it holds
};

bool records(); // false while the history is off or replays a step
void save(std::unique_ptr<State> state);

// For new objects: undo removes them last and redo brings them back first, since other states of the step refer to them
void saveFirst(std::unique_ptr<State> state);

// Whether the present step already holds such a state
bool stepHoldsNew(const void *object);
bool stepHoldsParenting(const void *model);
bool stepHoldsMaterials(const void *model);
bool stepHoldsTextures(const void *owner);
bool stepHoldsShapes(const void *model);
bool stepHoldsGeometry(const void *model);
void keepSchematicLayout(); // keeps the places of the schematic's boxes, for commands that save later
__VN_GrafNode *nodeToSave(__VN_Model *model); // null: no open command, or it has made the model itself
std::unique_ptr<State> copyGeometry(const __VN_GrafNode *node);
std::unique_ptr<State> copyClusters(const __VN_GrafNode *node);
size_t geometryBytes(const __VN_Model *model); // approximate
int saveClusters(const __VN_GrafNode *node);   // with the user data of points and polygons; 0: no geometry

// An object of the scene. Its node is looked up at each use, since undo gives deleted objects a new one
class Object
{
  public:
    explicit Object(const __VN_GrafNode *node);
    __VN_GrafNode *node() const; // null: the object isn't in the scene now
    __VN_Model *model() const;   // null: not in the scene, or no model
    const void *record() const { return data; }
    // Whether undo brings the object back at another address
    bool isRecreatedByUndo() const { return names != nullptr; }
    bool operator==(const Object &other) const;

  private:
    void *data;
    VN_GrafType type;
    int serial = 0; // of a model: tells it from a later model at the same address
    std::shared_ptr<const vn_FileName> names; // of an animation file or named selection, which undo recreates
};

} // namespace history
