#pragma once

#include <map>
#include <set>
#include <string>

struct __VN_Elem;
struct __VN_Model;
struct wave_list_struct;

// Makes a small scene with one object of each kind, on which the walk runs its commands.
void makeWalkedScene(const std::string &pictures);
// Makes another scene with bodies, constraints, live surfaces, effects, devices, and objects with keys for all their
// values.
void makeTiedScene(const std::string &pictures);
void addAnimatedObjects(const std::string &pictures);
// Gives all values of these objects formulas such as "crate.etrnx += 0.0625". No names: of all objects
void addToValues(const std::set<std::string> &names);
wave_list_struct *addWave(__VN_Model *track, __VN_Model *model, int branch); // with the profile of the track
void keyAll(wave_list_struct *wave);                                         // keys everything but its path

// Sets the values of effects from their curves, as their dialogs do when they are open.
void followCurvesOfEffects();

__VN_Model *findModel(const char *name); // in the current scene

// Returns what is visible of the models of the current scene after its evaluation: positions and deformed geometry.
std::map<std::string, std::string> shownScene();

// Returns what a save would write of the current scene, by chapter and name; "SCENES" is the description. Changes
// nothing.
std::map<std::string, std::string> writtenScene();
std::map<std::string, std::string> writtenAnywhere(); // without versions
std::string nameInScene(const __VN_Elem *elem);
