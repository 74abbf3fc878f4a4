#pragma once

#include <map>
#include <string>

struct __VN_Elem;
struct __VN_Model;
struct wave_list_struct;

// A small scene that has one of everything, in which the walk runs its commands.
void makeWalkedScene(const std::string &pictures);
// Another one, of bodies, constraints, live surfaces, effects and devices, and of objects with keys of all they can have
void makeTiedScene(const std::string &pictures);
void addAnimatedObjects(const std::string &pictures);
wave_list_struct *addWave(__VN_Model *track, __VN_Model *model, int branch); // with the profile of the track
void keyAll(wave_list_struct *wave); // all that can be animated but its path

// Numbers of effects that have curves stand where their dialog would show them, whether it was opened or not.
void followCurvesOfEffects();

__VN_Model *findModel(const char *name); // of the current scene

// What is seen of the models of the current scene once it is evaluated: where they stand, and their deformed geometry
std::map<std::string, std::string> shownScene();

// What a save would write of the current scene, by chapter and name; "SCENES" has the description. It changes nothing
std::map<std::string, std::string> writtenScene();
std::map<std::string, std::string> writtenAnywhere(); // without the versions of files
std::string nameInScene(const __VN_Elem *elem);
