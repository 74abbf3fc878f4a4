#pragma once

#include <vector>

#include "core/model/history/state.h"

struct __VN_GrafNode;

// What a command made becomes part of its step (command.cpp). Each kind of object comes and goes in its own way.

namespace history
{

bool commandIsOpen();
void saveMade(); // what was noted since the last time
void forgetMade();

void saveExistence(__VN_GrafNode *node); // of a model with all below it, or a light
void saveFirstParenting(__VN_GrafNode *child, __VN_GrafNode *father);
void saveMadeMaterial(__VN_GrafNode *node);
void saveMadeWave(__VN_GrafNode *node);
void saveMadeTexture(__VN_GrafNode *node);
void saveMadeSelection(__VN_GrafNode *node); // a named one
bool isNoted(const void *object);            // it is new

// It is new, too, below one that is
bool cameWithNoted(const void *model);

// Of materials, textures, lights and the camera, and the colours of all nodes, as they are: those that a command changes go into its step
struct Setting {
    std::unique_ptr<State> state;
    bool isOfEffect; // at another frame it may have other values without any command, and nobody knows which
};
std::vector<Setting> copySettings();
std::unique_ptr<State> copyLight(const __VN_GrafNode *node);
std::unique_ptr<State> copyCamera(const __VN_GrafNode *node);
std::unique_ptr<State> copyColours(); // of all nodes
std::unique_ptr<State> copyRenderSettings();

} // namespace history
