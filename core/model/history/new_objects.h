#pragma once

#include <vector>

#include "core/model/history/state.h"

struct __VN_GrafNode;

// Objects that a command made are saved in its step (command.cpp). Each kind of object has its own way to be removed
// and brought back.

namespace history
{

bool commandIsOpen();
void saveNewObjects(); // saves the objects that were noted since the last call
void forgetNewObjects();

// Returns a new node for an object that has its elements already
__VN_GrafNode *newNodeOf(void *object, VN_GrafType type, bool isSelected);

void saveExistence(__VN_GrafNode *node); // of a light, or of a model with all models below it
void saveFirstParenting(__VN_GrafNode *child, __VN_GrafNode *father);
void saveNewMaterial(__VN_GrafNode *node);
void saveNewWave(__VN_GrafNode *node);
void saveNewTexture(__VN_GrafNode *node);
void saveNewSelection(__VN_GrafNode *node); // a named selection
bool isNewObject(const void *object);       // true: the command has made the object

// Whether the command has made the model as a part of a new hierarchy
bool isPartOfNew(const void *model);

// Present settings of a material, texture or light, of the camera, or the colours of all nodes. Those that a command
// changes become part of its step
struct Setting {
    std::unique_ptr<State> state;
    bool isOfEffect; // an effect may change the values at another frame without any command
};
std::vector<Setting> copySettings();
std::unique_ptr<State> copyLight(const __VN_GrafNode *node);
std::unique_ptr<State> copyCamera(const __VN_GrafNode *node);
std::unique_ptr<State> copyColours(); // of all nodes
std::unique_ptr<State> copyRenderSettings();

} // namespace history
